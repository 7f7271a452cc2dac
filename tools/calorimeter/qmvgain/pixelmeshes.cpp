/*
 * Prepares, for each pixel, the channels in which to look for the calibration feature and the
 * profile expected there. buildMeshes turns the energy range into a mesh of whole channel steps
 * per pixel and finds the mesh that covers them all. In a second pass buildProfile computes the
 * line shape on the energies of those channels, and the broadening is converted into channels.
 * PixelGain does the conversions both ways, at the one gain temperature that tempidx selects.
 */
#include "pixelmeshes.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;
using qorlog::logInfo;

namespace engain = qorqmv::engain;

namespace {

constexpr int minPoints = 5, maxPoints = 5000;
constexpr double lookupTolerance = 1e-8;  // channels

/// The gain of one pixel at the temperature for which the meshes are made.
struct PixelGain {
    // Refers to an entry of the gain data, which must outlive this object.
    const engain::EnergyGainData& table;
    int pixel, grade;

    double energyOf(double pha) const {
        double energy = 0;
        char null = 0;
        engain::applyGain(pha, pixel, grade, table, energy, null);
        return energy;
    }
    double phaOf(double energy) const {
        return engain::reverseLookup(energy, pixel, grade, table, lookupTolerance);
    }
};

/// The ends may have a fraction, which their difference doesn't keep to the last digit.
int countChannels(double first, double last) {
    // Rounding matters: 8400.3 - 8000.3 may come out a hair below 400, which a plain cast would
    // cut to 399. The added one counts both ends, which gives 401 points.
    return static_cast<int>(std::round(last - first)) + 1;
}

std::vector<double> buildMesh(int pixel, double first, double last) {
    const int count = countChannels(first, last);
    const std::string points = "number of binning points for pixel " + std::to_string(pixel);
    if (count <= minPoints)
        fail(points + " smaller than minimum: " + std::to_string(count) + " < " +
             std::to_string(minPoints));
    if (count > maxPoints)
        fail(points + " exceeds maximum: " + std::to_string(count) + " > " +
             std::to_string(maxPoints));
    logInfo(3) << "                          pixel " << pixel << " mesh [" << first << " : " << last
               << "] in channel units" << std::endl;
    logInfo(2) << "Profile and binning mesh for pixel " << pixel << " covering search range has "
               << count << " points " << std::endl;
    std::vector<double> mesh(count);
    // Each point is computed from the first rather than from its neighbour, so that rounding
    // errors don't add up.
    for (int i = 0; i < count; ++i) mesh[i] = first + i;
    return mesh;
}

/// The profile is made on the energies of its mesh, then read in channels.
void buildProfile(const PixelGain& gain, const callines::CalLines& lines, bool rangeGiven,
                  double broadeningSigma, qorgain::CalProfile& profile) {
    // A copy, because profile is handed over for filling together with energies; the channels are
    // put back afterwards.
    const std::vector<double> mesh = profile.mesh;
    const int count = static_cast<int>(mesh.size());
    std::vector<double> energies(count);
    std::transform(mesh.begin(), mesh.end(), energies.begin(),
                   [&](double pha) { return gain.energyOf(pha); });
    qorgain::constructCalibrationProfile(energies.data(), count, 1.0, lines, rangeGiven,
                                         broadeningSigma, profile);
    profile.mesh = mesh;
    // Needs the mesh in channels, since the average is next subtracted from a pulse height.
    qorgain::calcAverageAndVariance(mesh.data(), profile.amplitude.data(), count, profile.average,
                                    profile.variance);
    // Also when the range follows from the line: the wings that it cuts off move the average.
    profile.referenceOffset = gain.phaOf(lines.reference) - profile.average;
    logInfo(3) << "Average of calibration profile on mesh " << gain.pixel
               << " is: " << profile.average << std::endl;
    logInfo(3) << "Variance of calibration profile on mesh " << gain.pixel
               << " is: " << profile.variance << std::endl;
}

}  // namespace

qmvgain::PixelMeshes qmvgain::buildMeshes(const Par& par, const callines::CalLines& lines,
                                          const engain::AllEnergyGainData& gain) {
    const double low = par.range.low(lines), high = par.range.high(lines);
    logInfo(2) << "Search range for calibration feature is [" << low << " : " << high << "] in eV"
               << std::endl;
    logInfo(3) << "Determine PHA mesh for each pixel" << std::endl;

    PixelMeshes meshes;
    const auto gainOf = [&](int pixel) {
        return PixelGain{gain.entries[par.tempidx - 1], pixel, par.gaincoeffidx};
    };
    // Start values that the first pixel replaces, whatever its mesh.
    double first = INFINITY, last = -INFINITY;
    for (int pixel = 0; pixel < qorqmv::pixelCount; ++pixel) {
        std::vector<double>& mesh = meshes.profiles[pixel].mesh;
        // The offset is added after the truncation, so that the meshes of all pixels have the same
        // fraction: 11800.7 with an offset of 0.3 becomes 11800.3. Each pixel's points then fall
        // on points of the common mesh, which also goes in steps of one channel.
        mesh = buildMesh(pixel, par.pxphaoffset + std::trunc(gainOf(pixel).phaOf(low)),
                         par.pxphaoffset + std::trunc(gainOf(pixel).phaOf(high)));
        meshes.longest = std::max(meshes.longest, static_cast<int>(mesh.size()));
        first = std::min(first, mesh.front());
        last = std::max(last, mesh.back());
    }
    meshes.first = first;
    // Covers the extremes of all pixels and can exceed the longest single mesh: 11800 to 12200 and
    // 11900 to 12300 have 401 points each, but 501 together.
    meshes.count = countChannels(first, last);
    logInfo(3) << "                             total mesh [" << first << " : " << last
               << "] in channel units" << std::endl;
    logInfo(2) << "Profile and binning mesh covering search range has " << meshes.count << " points"
               << std::endl;

    const double sigma = qormath::convertFWHM2sigma(par.broadening);
    // A separate pass, so that every mesh has passed its size check before the first profile is
    // computed.
    for (int pixel = 0; pixel < qorqmv::pixelCount; ++pixel) {
        qorgain::CalProfile& profile = meshes.profiles[pixel];
        buildProfile(gainOf(pixel), lines, par.range.isGiven(), sigma, profile);
        // Depends on the finished profile, so it must follow buildProfile. A broadening of 5 eV
        // FWHM is a sigma of 2.12 eV, or 4.25 channels at 0.5 eV per channel.
        meshes.sigmas[pixel] = sigma / qorgain::energyPerMeshUnit(profile);
    }
    return meshes;
}

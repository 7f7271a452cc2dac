/*
 * Turns a calibration feature's lines and a mesh into the profile that fits compare spectra with,
 * and derives the scale, moments and radius that go with it. The profile's mesh, energies and
 * lines are set first, because buildFineProfile reads all three and calls energyPerMeshUnit for
 * the width. The sampled values are then normalised, and their average gives the reference offset.
 */
#include <algorithm>
#include <cmath>
#include <numeric>
#include <stdexcept>

#include "arithmetic/gridplace.h"
#include "groupfit.h"
#include "qorgain.h"

void qorgain::constructCalibrationProfile(const double* mesh, int count, double scale,
                                          const callines::CalLines& lines, bool rangeGiven,
                                          double sigma, CalProfile& profile) {
    if (count < 2) throw std::runtime_error("a calibration profile needs at least two mesh points");
    profile.count = count;
    profile.lines = lines;
    profile.mesh.assign(mesh, mesh + count);
    profile.energy.resize(count);
    std::transform(mesh, mesh + count, profile.energy.begin(), [&](double x) { return x * scale; });

    // Logarithms built for an earlier mesh or other lines would pass for ready in a later fit,
    // which checks just their fineness and margin.
    profile.logarithms.clear();
    const CalProfile::Fine fine = buildFineProfile(profile, sigma, 0);
    profile.amplitude.resize(count);
    // Without a margin, mesh point i is at i * perBin: with 4 values a bin, points 0, 1 and 2 are
    // values 0, 4 and 8.
    for (int i = 0; i < count; ++i) profile.amplitude[i] = fine.values[i * fine.perBin];
    const double sum = std::accumulate(profile.amplitude.begin(), profile.amplitude.end(), 0.0);
    // Put this way round, a NaN sum throws as well.
    if (!(sum > 0)) throw std::runtime_error(lines.name + " lies outside the mesh");
    for (double& amplitude : profile.amplitude) amplitude /= sum;

    calcAverageAndVariance(mesh, profile.amplitude.data(), count, profile.average,
                           profile.variance);
    profile.referenceOffset = rangeGiven && scale == 1 ? lines.reference - profile.average : 0;
}

// The slope between two neighbouring points near the reference; the upper index stops at the last
// point.
double qorgain::energyPerMeshUnit(const CalProfile& profile) {
    const size_t below = gridplace::placeIn(profile.energy, profile.lines.reference).low;
    const size_t i = std::min(below + 1, profile.energy.size() - 1);
    return (profile.energy[i] - profile.energy[i - 1]) / (profile.mesh[i] - profile.mesh[i - 1]);
}

// The weights needn't add up to 1, since both results are divided by their sum; a sum of 0 gives
// NaN.
void qorgain::calcAverageAndVariance(const double* x, const double* weights, int count,
                                     double& average, double& variance) {
    const double sum = std::accumulate(weights, weights + count, 0.0);
    average = std::inner_product(x, x + count, weights, 0.0) / sum;
    variance = 0;
    for (int i = 0; i < count; ++i) variance += weights[i] * std::pow(x[i] - average, 2);
    variance /= sum;
}

double qorgain::computeAverageWindowRadius(const callines::CalLines& lines, double broadening,
                                           double factor) {
    const double farthest = std::max(callines::getMaxEnergy(lines) - lines.reference,
                                     lines.reference - callines::getMinEnergy(lines));
    return farthest + factor * broadening;
}

#include <algorithm>
#include <cmath>

#include "focalimage.h"
#include "historyheader.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "mirrortools/fitscheck.h"
#include "model/utilities.h"
#include "photonsource.h"
#include "resultfiles.h"
#include "run.h"

using engine::PhotonPath;
using model::Photons, model::toString;
using qorlog::fail;
using qorlog::logOut;

namespace {

/// Says how far the run is.
class Progress {
public:
    explicit Progress(const Photons& photons)
        : total_(photons.m_totalPhotons),
          interval_(photons.m_reportInterval ? photons.m_reportInterval : total_ / 10) {}

    void countPhoton() {
        ++count_;
        if (interval_ > 0 && count_ % interval_ == 0)
            logOut() << "Completed " << long(100.0 * count_ / total_) << "% (" << count_
                     << " photons)" << std::endl;
    }
    long count() const { return count_; }

private:
    const long total_, interval_;
    long count_ = 0;
};

/// The row of the scattering tables nearest to the energy.
int scatteringRow(const model::Scattering& scattering, double energy) {
    int nearest = 0;
    for (size_t row = 1; row < scattering.m_energies.size(); ++row)
        if (std::fabs(scattering.m_energies[row] - energy) <
            std::fabs(scattering.m_energies[nearest] - energy))
            nearest = row;
    return nearest;
}

/// Traces photons, one energy at a time, and keeps the run's books.
class Tracing {
public:
    explicit Tracing(Run& run)
        : run_(run),
          tracer_(run.telescope, run.scattering, run.param.m_resultsplanez),
          progress_(run.photons) {}

    void setEnergy(double energy) {
        if (surfaces_ && energy == energy_) return;
        energy_ = energy;
        model::remapReflectTrans(run_.grids, {energy}, run_.param.m_doPcolRefl,
                                 run_.surfaces.m_doThickTransmission, tables_);
        surfaces_ = std::make_unique<engine::SurfacesAtEnergy>(
            run_.grids, tables_, 0, scatteringRow(run_.scattering, energy));
    }

    /// Returns whether both mirrors reflected the photon to the results plane.
    bool trace(const SourcePhoton& source) {
        progress_.countPhoton();
        if (run_.param.m_superFastMode)
            tracer_.raytracePhotonFast(source.photon, *surfaces_, path_);
        else
            tracer_.raytraceOnePhoton(source.photon, *surfaces_, path_);
        if (run_.history) run_.history->write(source.origin, path_, progress_.count());
        return accumulatePathStatistics(path_, run_.statistics);
    }
    /// Of the last photon.
    const PhotonPath& path() const { return path_; }

private:
    Run& run_;
    engine::RayTracer tracer_;
    Progress progress_;
    double energy_ = 0;
    model::RemappedReflectTransGrids tables_;
    std::unique_ptr<engine::SurfacesAtEnergy> surfaces_;
    PhotonPath path_;
};

/// The photons of one source position in the focal plane, and the file that they are for.
class FocalPlane {
public:
    explicit FocalPlane(const Run& run)
        : run_(run),
          arcsecPermm_(1 / (run.telescope.m_general.m_focalLength * model::singleRadiansPerArcsec)),
          image_(run.param.m_psf.m_numRadii, run.param.m_psf.m_stepArcsec,
                 run.param.m_psf.m_hasImages) {}

    void add(const PhotonOrigin& origin, const PhotonPath& path) {
        if (!run_.psfFile || !path.resultsPlaneImpact || errorSum(path) != 0) return;
        const model::CartesianCoord& place = path.finalPhotonPos;
        image_.add((place.x + origin.toCentreX) * arcsecPermm_,
                   (place.y + origin.toCentreY) * arcsecPermm_, origin.energy);
    }

    /// Writes the extension and starts anew.
    void write(const ResultLabel& label, const PhotonOrigin& origin) {
        if (!run_.psfFile) return;
        const model::GenTelescope& telescope = run_.telescope.m_general;
        (run_.param.m_psf.m_hasImages ? writePSFImage : writeEEFExtension)(
            run_.psfFile, run_.param, telescope, label,
            {telescope.m_focalLength * model::singleRadiansPerArcmin, origin.toCentreX,
             origin.toCentreY},
            image_);
        image_.reset();
    }

private:
    const Run& run_;
    const double arcsecPermm_;
    FocalImage image_;
};

/// Above so many energies there is one image for all of them.
constexpr long maxImages = 10;

std::string energyRange(const Photons& photons) {
    return toString(photons.m_minPhotonEnergy) + " to " + toString(photons.m_maxPhotonEnergy);
}

/// index is the position's number in the effective-area file.
void tracePosition(Run& run, const PhotonSource& source, int index, Tracing& tracing,
                   FocalPlane& focalPlane) {
    const Photons& photons = run.photons;
    const PhotonOrigin& centre = source.centre();
    const bool isSummed = photons.m_numPhotonEnergies > maxImages;
    model::vector1Ddbl areas;
    ResultLabel label{centre.theta, centre.azimuth, ""};
    for (const double energy : photons.m_photonEnergies) {
        tracing.setEnergy(energy);
        long focused = 0;
        for (long i = 0; i < photons.m_nphotons; ++i) {
            const SourcePhoton photon = source.next(energy);
            focused += tracing.trace(photon);
            focalPlane.add(photon.origin, tracing.path());
        }
        areas.push_back(focused * run.aperture.m_geometricAreaSqcm / photons.m_nphotons);
        label.energy = toString(energy);
        if (!isSummed) focalPlane.write(label, centre);
    }
    label.energy = energyRange(photons);
    if (isSummed) focalPlane.write(label, centre);
    if (run.eaFile)
        writeEAExtension(run.eaFile, run.param, run.telescope.m_general, index, label,
                         photons.m_photonEnergies, areas);
}

void traceSource(Run& run) {
    const Photons& photons = run.photons;
    Tracing tracing(run);
    FocalPlane focalPlane(run);
    PhotonSource source(run.param, photons, run.telescope, run.aperture);
    for (const SourcePosition& position : sourcePositions(photons, run.param.m_pairedOffaxisRoll)) {
        source.moveTo(position);
        const PhotonOrigin& centre = source.centre();
        logOut() << "Starting run for azimuthal angle = " << centre.azimuth
                 << " degrees, off-axis angle = " << centre.theta << " arcmin" << std::endl;
        tracePosition(run, source, position.offaxis + position.roll * photons.m_nthetain + 1,
                      tracing, focalPlane);
    }
    if (run.psfFile) writeSourceGridKeywords(run.psfFile, run.param.m_outpsffile, photons);
    if (run.eaFile) writeSourceGridKeywords(run.eaFile, run.param.m_outeafile, photons);
}

/// The run's energy that a photon's own stands for.
double nearestEnergy(const Run& run, double energy, long row) {
    const model::vector1Ddbl& energies = run.photons.m_photonEnergies;
    const double nearest = *std::min_element(
        energies.begin(), energies.end(),
        [energy](double a, double b) { return std::fabs(a - energy) < std::fabs(b - energy); });
    if (!model::isNearlyEqual(energy, nearest, 0.001))
        fail("The energy in row " + toString(row) + " of " + run.param.m_psrcfile + ", " +
             toString(energy) + " keV, is none of those in the 'energy' parameter");
    return nearest;
}

void setPhotonEnergy(const Run& run, double energy, long row, Tracing& tracing) {
    if (run.photons.m_haveEnergyGrid) return tracing.setEnergy(nearestEnergy(run, energy, row));
    try {
        tracing.setEnergy(energy);
    } catch (const std::runtime_error&) {
        fail("The energy in row " + toString(row) + " of " + run.param.m_psrcfile + ", " +
             toString(energy) +
             " keV, isn't in the surface tables, which were read for MINENERG to MAXENERG");
    }
}

void tracePhotonFile(Run& run) {
    Tracing tracing(run);
    PhotonFile file(run.param, run.aperture);
    SourcePhoton photon;
    for (long row = 1; file.next(photon); ++row) {
        setPhotonEnergy(run, photon.origin.energy, row, tracing);
        tracing.trace(photon);
    }
}

long countPhotons(const Run& run) {
    const Photons& photons = run.photons;
    if (photons.m_photonsFromFile) return photons.m_nphotons;
    const long positions = sourcePositions(photons, run.param.m_pairedOffaxisRoll).size();
    return positions * photons.m_numPhotonEnergies * photons.m_nphotons;
}

}  // namespace

void doWork(Run& run) {
    logOut() << "Beginning raytracing" << std::endl;
    run.photons.m_totalPhotons = countPhotons(run);
    if (run.photons.m_photonsFromFile)
        tracePhotonFile(run);
    else
        traceSource(run);
    if (run.history) {
        writeHistoryFileHeader(run.history->header(), run.param, run.statistics, run.photons,
                               run.telescope, run.aperture);
        if (!run.photons.m_photonsFromFile)
            run.history->writeInputPhotons(run.param, run.photons, run.telescope.m_general);
    }
    for (const char* line :
         {"************************************", "          END VMQRAYTRACE           ",
          "************************************"})
        logOut() << line << std::endl;
}

void finalize(Run& run) {
    qorgen::freeRandom();
    std::string failure;
    const auto close = [&failure](const std::string& name, const auto& closeFile) {
        try {
            closeFile();
        } catch (const std::exception& error) {
            failure += (failure.empty() ? "" : "; ") + ("closing " + name + ": ") + error.what();
        }
    };
    if (run.history) close(run.param.m_outphistfile, [&run] { run.history->close(); });
    if (run.psfFile) close(run.param.m_outpsffile, [&run] { qorfits::close(run.psfFile); });
    if (run.eaFile) close(run.param.m_outeafile, [&run] { qorfits::close(run.eaFile); });
    if (!failure.empty()) fail(failure);
}

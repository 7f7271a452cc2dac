/*
 * Runs the ray trace of one run and closes its output files. doWork first counts the photons, then
 * sends them down one of two paths: photons from a file are read, traced and booked row by row,
 * while photons of a source model are traced position by position and energy by energy, with the
 * tracing shared among threads. On both paths Tracing prepares the surfaces for an energy and
 * Books counts the results; only the source path also fills a focal plane and computes effective
 * areas. The history header comes after the tracing because it contains the statistics, and
 * finalize then closes whatever was opened.
 */
#include <algorithm>
#include <cmath>
#include <thread>

#include "focalimage.h"
#include "historyheader.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "model/utilities.h"
#include "photonsource.h"
#include "resultfiles.h"
#include "run.h"
#include "sharedwork.h"

using engine::PhotonPath;
using model::Photons, model::toString;
using qorlog::fail;
using qorlog::logOut;
using qorlog::logWarning;

namespace {

/// The row of the scattering tables nearest to the energy.
int scatteringRow(const model::Scattering& scattering, double energy) {
    int nearest = 0;
    // The comparison is strict, so of two rows equally near the earlier one stays: with energies
    // 1, 2 and 4, an energy of 3 gives row 1. An empty table gives row 0.
    for (size_t row = 1; row < scattering.m_energies.size(); ++row)
        if (std::fabs(scattering.m_energies[row] - energy) <
            std::fabs(scattering.m_energies[nearest] - energy))
            nearest = row;
    return nearest;
}

/// Traces photons of one energy at a time.
class Tracing {
public:
    explicit Tracing(const Run& run)
        : run_(run), tracer_(run.telescope, run.scattering, run.param.m_resultsplanez) {}

    void setEnergy(double energy) {
        // Remapping is skipped while the energy stays the same. The test of surfaces_ is needed
        // for the first call, as energy_ starts at 0 without any surfaces behind it.
        if (surfaces_ && energy == energy_) return;
        energy_ = energy;
        model::remapReflectTrans(run_.grids, {energy}, run_.param.m_doPcolRefl,
                                 run_.surfaces.m_doThickTransmission, tables_);
        // The scattering tables have energies of their own, so their row is looked up separately
        // from the reflectivities, which were remapped to exactly this energy.
        surfaces_ = std::make_unique<engine::SurfacesAtEnergy>(
            run_.grids, tables_, 0, scatteringRow(run_.scattering, energy));
    }

    /// Many threads may do so at once.
    void trace(const engine::Photon& photon, PhotonPath& path) const {
        // surfaces_ is dereferenced unchecked, so setEnergy must have been called before the first
        // photon.
        if (run_.param.m_superFastMode)
            tracer_.raytracePhotonFast(photon, *surfaces_, path);
        else
            tracer_.raytraceOnePhoton(photon, *surfaces_, path);
    }

private:
    const Run& run_;
    const engine::RayTracer tracer_;
    double energy_ = 0;
    model::RemappedReflectTransGrids tables_;
    std::unique_ptr<engine::SurfacesAtEnergy> surfaces_;
};

/// Keeps the history and the statistics of the traced photons, and says how far the run is.
class Books {
public:
    // The total must already be in run.photons, since it is copied here. Without a report interval
    // there is a report at each tenth of the run; with fewer than 10 photons total_ / 10 is 0,
    // which turns reports off.
    explicit Books(Run& run)
        : run_(run),
          total_(run.photons.m_totalPhotons),
          interval_(run.photons.m_reportInterval ? run.photons.m_reportInterval : total_ / 10) {}

    /// Returns whether both mirrors reflected the photon to the results plane.
    bool add(const PhotonOrigin& origin, const PhotonPath& path) {
        // Counting comes first, so the history numbers the photons from 1.
        ++count_;
        if (interval_ > 0 && count_ % interval_ == 0)
            logOut() << "Completed " << long(100.0 * count_ / total_) << "% (" << count_
                     << " photons)" << std::endl;
        // This only logs: the photon still goes to the history and the statistics, so that their
        // counts agree with the total.
        if (std::ranges::count(path.pathErrorFlag, 1) > 0)
            logOut() << "Impact position is invalid because the photon started inside the mirror! "
                        "** ABORTING this photon **"
                     << std::endl;
        if (run_.history) run_.history->write(origin, path, count_);
        return accumulatePathStatistics(path, run_.statistics);
    }

private:
    Run& run_;
    // total_ has to stay declared before interval_, whose initial value is computed from it.
    const long total_, interval_;
    long count_ = 0;
};

/// The photons of one source position in the focal plane, and the file that they are for.
class FocalPlane {
public:
    // The scale is the inverse of the millimetres that one arcsecond covers: a focal length of
    // 10000 mm gives 0.0485 mm per arcsecond, so about 20.6 arcseconds per mm.
    explicit FocalPlane(const Run& run)
        : run_(run),
          arcsecPermm_(1 / (run.telescope.m_general.m_focalLength * model::singleRadiansPerArcsec)),
          image_(run.param.m_psf.m_numRadii, run.param.m_psf.m_stepArcsec,
                 run.param.m_psf.m_hasImages) {}

    void add(const PhotonOrigin& origin, const PhotonPath& path) {
        // Photons that miss the results plane or carry any error are left out of the image and
        // also out of its total energy, so encircled energies are shares of the clean arrivals
        // alone.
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
        // Without this the next energy or position would be added on top of the photons just
        // written.
        image_.reset();
    }

private:
    const Run& run_;
    const double arcsecPermm_;
    FocalImage image_;
};

// The unit of work passed from tracing to booking. It keeps the origin beside the path, because
// booking needs both after the source has moved on to other photons.
struct TracedPhoton {
    SourcePhoton source;
    PhotonPath path;
};

/// Above so many energies there is one image for all of them.
constexpr long maxImages = 10;

std::string energyRange(const Photons& photons) {
    return toString(photons.m_minPhotonEnergy) + " to " + toString(photons.m_maxPhotonEnergy);
}

/// Traces the photons that a source model draws.
class SourceTracing {
public:
    explicit SourceTracing(Run& run)
        : run_(run),
          source_(run.param, run.photons, run.telescope, run.aperture),
          tracing_(run),
          books_(run),
          focalPlane_(run) {}

    /// index is the position's number in the effective-area file.
    void tracePosition(const SourcePosition& position, int index) {
        // Effective areas are collected for each energy and written once per position, whereas
        // images are written either inside the loop or once after it.
        const Photons& photons = run_.photons;
        source_.moveTo(position);
        const PhotonOrigin& centre = source_.centre();
        logOut() << "Starting run for azimuthal angle = " << centre.azimuth
                 << " degrees, off-axis angle = " << centre.theta << " arcmin" << std::endl;
        // Ten energies still give ten images; with eleven, the photons of all energies pile up in
        // the focal plane until the single write after the loop.
        const bool isSummed = photons.m_numPhotonEnergies > maxImages;
        model::vector1Ddbl areas;
        ResultLabel label{centre.theta, centre.azimuth, ""};
        for (const double energy : photons.m_photonEnergies) {
            // The area is the geometric one times the share of photons focused: 400 of 1000
            // photons with 500 cm^2 give 200 cm^2. The area is a double, so nothing is lost to
            // integer division.
            areas.push_back(traceEnergy(energy) * run_.aperture.m_geometricAreaSqcm /
                            photons.m_nphotons);
            label.energy = toString(energy);
            if (!isSummed) focalPlane_.write(label, centre);
        }
        label.energy = energyRange(photons);
        if (isSummed) focalPlane_.write(label, centre);
        if (run_.eaFile)
            writeEAExtension(run_.eaFile, run_.param, run_.telescope.m_general, index, label,
                             photons.m_photonEnergies, areas);
    }

private:
    /// Returns how many photons of that energy both mirrors reflected to the results plane.
    long traceEnergy(double energy) {
        // This has to come before shareWork, since it replaces the surfaces that the threads read
        // while tracing.
        tracing_.setEnergy(energy);
        long focused = 0;
        const auto trace = [&](TracedPhoton& photon) {
            photon.source = source_.next(energy);
            tracing_.trace(photon.source.photon, photon.path);
        };
        // Booking changes the count, the statistics and the image without a lock here, so two
        // calls must never overlap; tracing writes its path only into the photon it was given.
        const auto book = [&](const TracedPhoton& photon) {
            focused += books_.add(photon.source.origin, photon.path);
            focalPlane_.add(photon.source.origin, photon.path);
        };
        // A seed repeats the run only in one thread, and debug messages want the photons' order.
        const bool isOrdered = run_.param.m_seed != 0 || qorlog::get_debug();
        shareWork<TracedPhoton>(run_.photons.m_nphotons,
                                isOrdered ? 1 : std::thread::hardware_concurrency(), trace, book);
        return focused;
    }

    Run& run_;
    PhotonSource source_;
    Tracing tracing_;
    Books books_;
    FocalPlane focalPlane_;
};

void traceSource(Run& run) {
    const Photons& photons = run.photons;
    SourceTracing tracing(run);
    // The extension's number counts off-axis angles fastest: with 3 of them, off-axis index 2 and
    // roll index 1 give 2 + 1 * 3 + 1 = 6.
    for (const SourcePosition& position : sourcePositions(photons, run.param.m_pairedOffaxisRoll))
        tracing.tracePosition(position, position.offaxis + position.roll * photons.m_nthetain + 1);
    if (run.psfFile) writeSourceGridKeywords(run.psfFile, run.param.m_outpsffile, photons);
    if (run.eaFile) writeSourceGridKeywords(run.eaFile, run.param.m_outeafile, photons);
}

/// The run's energy that a photon's own stands for.
double nearestEnergy(const Run& run, double energy, long row) {
    const model::vector1Ddbl& energies = run.photons.m_photonEnergies;
    // The list of energies must not be empty, as the result of the search is dereferenced at once.
    const double nearest = *std::min_element(
        energies.begin(), energies.end(),
        [energy](double a, double b) { return std::fabs(a - energy) < std::fabs(b - energy); });
    if (!model::isNearlyEqual(energy, nearest, 0.001))
        fail("The energy in row " + toString(row) + " of " + run.param.m_psrcfile + ", " +
             toString(energy) + " keV, is none of those in the 'energy' parameter");
    // The grid's value is returned rather than the photon's, so rows that differ by rounding alone
    // share one set of surfaces: setEnergy compares energies exactly.
    return nearest;
}

void setPhotonEnergy(const Run& run, double energy, long row, Tracing& tracing) {
    if (run.photons.m_haveEnergyGrid) return tracing.setEnergy(nearestEnergy(run, energy, row));
    // With no energy grid the photon's own energy is used, and a failure to remap it is reported
    // again with the row and the file's name.
    try {
        tracing.setEnergy(energy);
    } catch (const std::runtime_error&) {
        fail("The energy in row " + toString(row) + " of " + run.param.m_psrcfile + ", " +
             toString(energy) +
             " keV, isn't in the surface tables, which were read for MINENERG to MAXENERG");
    }
}

// One thread takes the rows in order, changing the surfaces whenever the energy differs from the
// row before. A file sorted by energy therefore remaps least.
void tracePhotonFile(Run& run) {
    Tracing tracing(run);
    Books books(run);
    PhotonFile file(run.param, run.aperture);
    TracedPhoton traced;
    for (long row = 1; file.next(traced.source); ++row) {
        setPhotonEnergy(run, traced.source.origin.energy, row, tracing);
        tracing.trace(traced.source.photon, traced.path);
        books.add(traced.source.origin, traced.path);
    }
}

// For a file m_nphotons is already the total; for a source model it holds for each energy at each
// position, so 3 positions, 5 energies and 1000 photons make 15000.
long countPhotons(const Run& run) {
    const Photons& photons = run.photons;
    if (photons.m_photonsFromFile) return photons.m_nphotons;
    const long positions = sourcePositions(photons, run.param.m_pairedOffaxisRoll).size();
    return positions * photons.m_numPhotonEnergies * photons.m_nphotons;
}

/// Where the table has all angles that the foils need, it's one in 50,000 at most.
void warnOfLostPhotons(const Run& run) {
    const double share = double(run.statistics.outsideSurfaceTable) / run.photons.m_totalPhotons;
    if (share > 0.01)
        logWarning(1) << std::round(100 * share) << " % of the photons are lost, as they met foils "
                      << "at angles for which there are no reflectivities" << std::endl;
}

}  // namespace

void doWork(Run& run) {
    logOut() << "Beginning raytracing" << std::endl;
    // Books copies this total when it is built, and the warning and the header's fractions divide
    // by it, so it has to be set before anything is traced.
    run.photons.m_totalPhotons = countPhotons(run);
    if (run.photons.m_photonsFromFile)
        tracePhotonFile(run);
    else
        traceSource(run);
    warnOfLostPhotons(run);
    if (run.history) {
        writeHistoryFileHeader(run.history->header(), run.param, run.statistics, run.photons,
                               run.telescope, run.aperture);
        // Photons from a file belong to no grid of positions and energies, so there is nothing to
        // list in the second table.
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
    // Each file is closed in its own try block, so one that fails doesn't keep the others open.
    // The messages are joined with semicolons and reported together at the end.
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

/*
 * Follows the drift of the gain by fitting a calibration profile to groups of events.
 * buildCalibration turns the energy range into a mesh in channels and the profile on it, which
 * writeGridProfile stores. fitDrift then sends the events of all files through one EventPass,
 * which drops bad ones and those outside the energy range or the good time intervals, and hands
 * the rest to EventGroups. That calls back with each group, and DriftRows fits it and writes a
 * row. The same groups serve all files, so endData must wait for the last one.
 */
#include "driftfit.h"

#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"
#include "qormission.h"

using gaingroups::EventGroups;
using missiontimes::GoodTimes;
using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace {

struct Event {
    qorgain::EventData data;
    // Stays 0 without a split column, so isGood then skips nothing for it.
    char splitNull = 0;
    qormission::ProcStatus procStatus;

    void connect(const qorgainfit::Par& par, qorfits::Router& row) {
        row.connectScalar(qorfits::readOnly, "TIME", data.time, &data.timeNull);
        row.connectScalar(qorfits::readOnly, par.energycol, data.energy, &data.energyNull);
        procStatus.connect(row, qorfits::readOnly);
        if (!par.splitcol.empty())
            row.connectScalar(qorfits::readOnly, par.splitcol, data.splitValue, &splitNull);
    }
};

// The counts narrow from stage to stage: read, less the skipped ones, less those outside the
// energy range gives inRange, and less those outside the good time intervals gives used.
struct Counts {
    long long read = 0, badStatus = 0, nullEnergy = 0, nullTime = 0, nullSplit = 0, inRange = 0,
              used = 0;

    void log() const {
        const auto line = [](const char* label, long long count) {
            logInfo(2) << label << count << std::endl;
        };
        logInfo(2) << std::endl;
        logInfo(2) << "Counters: " << std::endl;
        line("  Total number of events read:           ", read);
        line("  Number skipped due to bad PROC_STATUS: ", badStatus);
        line("  Number skipped due to NULL energy:     ", nullEnergy);
        line("  Number skipped due to NULL TIME:       ", nullTime);
        if (nullSplit > 0) line("  Number skipped due to NULL split value:", nullSplit);
        line("  Number in bin range:                   ", inRange);
        line("  Number used in fitting:                ", used);
    }
};

// Counts an event under the first fault found, so the skip counts don't overlap.
bool isGood(const Event& event, long long rowNumber, Counts& counts) {
    const auto skip = [&](long long& count, const char* reason) {
        ++count;
        if (qorlog::get_debug())
            logDebug() << "Row " << rowNumber << ": " << reason << ", skipping event" << std::endl;
        return false;
    };
    if (!event.procStatus.isGood()) return skip(counts.badStatus, "bad PROC_STATUS");
    if (event.data.energyNull) return skip(counts.nullEnergy, "null energy");
    if (event.data.timeNull) return skip(counts.nullTime, "TIME=NULL");
    if (event.splitNull) return skip(counts.nullSplit, "null split value");
    return true;
}

void reportFailure(const qorgain::FitResults& results, int points) {
    logInfo(2) << " *** Failure fitting group with splitval = " << results.splitValue << std::endl;
    logInfo(2) << "Binned data printed below." << std::endl;
    logInfo(2) << " Mesh (channel)    Counts" << std::endl;
    for (int i = 0; i < points; ++i)
        logInfo(2) << results.mesh[i] << "   " << results.spectrum[i] << std::endl;
}

/// Fits groups into the rows of Drift_energy.
class DriftRows {
public:
    // row_ is connected to results_, so add has only to refill results_ and write the row.
    // results_ is declared before row_ and so outlives it.
    DriftRows(const qorgainfit::Par& par, const std::optional<GoodTimes>& gti,
              qorgainfit::Calibration& calibration, qorfits::FilePtr output)
        : par_(par), gti_(gti), calibration_(calibration), output_(output), row_(output) {
        const qorgain::CalProfile& profile = calibration.profile;
        qorgain::initializeFitResults(profile.mesh.data(), profile.count, par.fit.shiftTrials,
                                      par.fit.widthTrials, results_);
        qorgain::connectResults(row_, par.splitcol, par.fit.uncertainties, par.fit.functions,
                                results_);
        qorfits::firstRow(output);
    }

    // Takes the first count entries of events as the group, and count must be at least 1. A row is
    // written whether or not the fit succeeds, so each group has one.
    void add(const std::vector<qorgain::EventData>& events, int count) {
        if (!gaingroups::fitGroup(par_.fit, events, count, calibration_.profile, calibration_.sigma,
                                  results_)) {
            reportFailure(results_, calibration_.profile.count);
            // results_ is reused from group to group, so without this a failed fit could show
            // averages that aren't its own.
            results_.averageRatio = results_.averageUnbinned = results_.averageBinned = NAN;
        }
        // Time between the first and the last event that lies outside the good intervals is no
        // exposure: 1000 s elapsed with 200 s of pauses give 800 s.
        const double pauses =
            gti_ ? gti_->pausesBetween(events[0].time, events[count - 1].time) : 0;
        results_.exposure = results_.elapsedTime - pauses;
        qorfits::writeRow(output_);
        qorfits::nextRow(output_);
    }

private:
    const qorgainfit::Par& par_;
    const std::optional<GoodTimes>& gti_;
    qorgainfit::Calibration& calibration_;
    qorfits::FilePtr output_;
    qorgain::FitResults results_;
    qorfits::Router row_;
};

/// Sorts the events of all files into groups.
class EventPass {
public:
    // span is declared ahead of the private references and so is initialised before them, which is
    // why it is given the parameter gti and not gti_.
    EventPass(const qorgainfit::Par& par, std::optional<GoodTimes>& gti,
              const qorgainfit::Calibration& calibration, EventGroups& groups)
        : span(gti.has_value()), par_(par), gti_(gti), calibration_(calibration), groups_(groups) {}

    void readFile(const std::string& name) {
        const qorfits::OpenFile table(gaingroups::openEvents(name));
        logInfo(2) << "Processing file: " << name << " with " << qorfits::numRows(table) << " rows"
                   << std::endl;
        span.beginFile(name);
        // One Event serves the whole file; the router refills it for each row.
        Event event;
        qorfits::Router row(table);
        event.connect(par_, row);
        qorfits::forEachRow(table, [&] {
            ++counts.read;
            if (!isGood(event, qorfits::currentRow(table), counts)) return;
            const double channel = event.data.energy;
            // Written as a negation so that a NaN, which fails both comparisons, is dropped too.
            // The bounds are in channels, so the energy column has to be as well.
            if (!(channel >= calibration_.first && channel <= calibration_.last)) return;
            ++counts.inRange;
            sort(event.data);
        });
    }

    Counts counts;
    gaingroups::TimeSpan span;

private:
    // The span takes in events outside the good intervals too. The interval is ended before the
    // event is added, so that the event starts afresh behind a boundary unless spangti is set.
    // This happens even if the event itself lies outside and is then dropped.
    void sort(const qorgain::EventData& event) {
        span.include(event);
        // Without good time intervals every event counts as inside and none as crossing a
        // boundary.
        const auto [inside, crossed] =
            gti_ ? gti_->locate(event.time) : GoodTimes::Place{true, false};
        if (crossed && !par_.spangti) groups_.endInterval();
        if (!inside) return;
        ++counts.used;
        groups_.add(event);
    }

    const qorgainfit::Par& par_;
    std::optional<GoodTimes>& gti_;
    const qorgainfit::Calibration& calibration_;
    EventGroups& groups_;
};

}  // namespace

// Converts the range from eV to channels by dividing by evchannel: 5860 to 5920 eV at 0.5 eV a
// channel are channels 11720 to 11840. With a binwidth of 2 that makes 120 / 2 + 1 = 61 mesh
// points.
qorgainfit::Calibration qorgainfit::buildCalibration(const Par& par,
                                                     const callines::CalLines& lines) {
    constexpr int minPoints = 5, maxPoints = 500;
    const double low = par.range.low(lines), high = par.range.high(lines);
    logInfo(3) << "Search range for calibration feature is [" << low << " : " << high << "] in eV"
               << std::endl;
    Calibration calibration;
    calibration.first = low / par.evchannel;
    calibration.last = high / par.evchannel;
    logInfo(3) << "                                     or [" << calibration.first << " : "
               << calibration.last << "] in channel units" << std::endl;

    // Compared as a real number, since a wild range has more points than an int can tell.
    const double points = std::trunc((calibration.last - calibration.first) / par.binwidth) + 1;
    const auto count = [&] { return std::to_string(static_cast<long long>(points)); };
    if (!(points > minPoints))
        fail("number of binning points smaller than minimum: " + count() + " < " +
             std::to_string(minPoints));
    if (points > maxPoints)
        fail("number of binning points exceeds maximum: " + count() + " > " +
             std::to_string(maxPoints));
    logInfo(2) << "Profile and binning mesh covering search range has " << points << " points"
               << std::endl;
    std::vector<double> mesh(static_cast<size_t>(points));
    // The number of points was truncated, so the mesh ends at or just below calibration.last: 120
    // channels at a binwidth of 7 give 18 points, the last one 119 channels up. Multiplying,
    // instead of adding the width again and again, keeps rounding errors from piling up.
    for (size_t i = 0; i < mesh.size(); ++i)
        mesh[i] = static_cast<double>(i) * par.binwidth + calibration.first;

    // The broadening is a full width at half maximum in eV, while sigma is needed in channels: 4
    // eV at 0.5 eV a channel are 8 channels, or a sigma of about 3.4.
    calibration.sigma = qormath::convertFWHM2sigma(par.broadening / par.evchannel);
    qorgain::constructCalibrationProfile(mesh.data(), static_cast<int>(mesh.size()), par.evchannel,
                                         lines, par.range.isGiven(), calibration.sigma,
                                         calibration.profile);
    logInfo(2) << "Average of calibration profile on mesh is: " << calibration.profile.average
               << std::endl;
    return calibration;
}

void qorgainfit::writeGridProfile(const qorgain::CalProfile& profile, qorfits::FilePtr output) {
    qorfits::move(output, "Grid_profile");
    double energy = 0, amplitude = 0;
    // The columns are tied to the two locals, so each writeRow stores what they hold at that
    // moment.
    qorfits::Router row(output);
    row.connectScalar(qorfits::writeOnly, "ENERGY", energy);
    row.connectScalar(qorfits::writeOnly, "AMPLITUDE", amplitude);
    qorfits::firstRow(output);
    for (int i = 0; i < profile.count; ++i) {
        energy = profile.mesh[i];
        amplitude = profile.amplitude[i];
        qorfits::writeRow(output);
        qorfits::nextRow(output);
    }
}

void qorgainfit::fitDrift(const Par& par, const std::vector<gaingroups::EventFile>& files,
                          std::optional<GoodTimes>& gti, Calibration& calibration,
                          qorfits::FilePtr output) {
    logInfo(2) << "Number of points to retain in group after fitting: "
               << par.groups.eventCount - par.groups.eventsLeaving() << std::endl;
    // Must come before DriftRows, which starts at the first row of the table that output stands at
    // and doesn't move there itself.
    gaingroups::copyObservation(files[0].name, {"Grid_profile", "Drift_energy"}, output);
    DriftRows rows(par, gti, calibration, output);
    // The callback refers to rows, so rows is declared first and outlives groups.
    EventGroups groups(par.groups, {"splitval", "points", "queues"},
                       [&](const auto& events, int count) { rows.add(events, count); });
    EventPass pass(par, gti, calibration, groups);
    for (const gaingroups::EventFile& file : files) pass.readFile(file.name);
    groups.endData();
    // The span is complete only now that every file has been read.
    qorfits::writeKeyValDbl(output, "TSTART", pass.span.first, "");
    qorfits::writeKeyValDbl(output, "TSTOP", pass.span.last, "");
    pass.counts.log();
}

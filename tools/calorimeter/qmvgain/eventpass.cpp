/*
 * Runs the events of all input files through selection and grouping, and writes one fitted row for
 * each group. EventPass reads and filters rows and hands the survivors to EventGroups, which calls
 * back into DriftRows with a group to fit. Both sides update the same Counts, and both use the
 * same pixel meshes. Groups are kept across file boundaries, so the data are ended once, after the
 * last file, and the time keywords and count summary follow that.
 */
#include "eventpass.h"

#include <array>
#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"
#include "temperature.h"

using gaingroups::EventGroups;
using qorlog::logDebug;
using qorlog::logInfo;
using qorlog::logRow;
using qorqmv::pixelCount;

namespace {

// With calmethod CAL-PIX, events of other pixels are dropped in isCalibrationEvent.
constexpr int calibrationPixel = 12;
constexpr int longestRise = 127;

/// One row of an event table.
struct Event {
    qorgain::EventData data;  // its split value is the pixel, its energy the pulse height
    // riseTime keeps its 0 when ckrisetime is off, because its column is then not connected.
    int riseTime = 0, type = 0;
    qormission::ProcStatus procStatus;
    char status[qorqmv::statusBits] = {};

    void connect(const qmvgain::Par& par, qorfits::Router& row) {
        row.connectScalar(qorfits::readOnly, "TIME", data.time, &data.timeNull);
        row.connectScalar(qorfits::readOnly, "PHA", data.energy, &data.energyNull);
        // A null rise time is read as 128, one above the limit, so isGood drops it and counts it
        // as a long rise.
        if (par.ckrisetime)
            row.connectScalar(qorfits::readOnly, "RISE_TIME", riseTime,
                              qorfits::ifNull(longestRise + 1));
        procStatus.connect(row, qorfits::readOnly);
        // A null pixel becomes -1, which isOnMesh refuses before the number is used as an index.
        row.connectScalar(qorfits::readOnly, "PIXEL", data.splitValue, qorfits::ifNull(-1));
        row.connectScalar(qorfits::readOnly, par.itypecol, type, qorfits::ifNull(qorqmv::rejected));
        row.connectBits(qorfits::readOnly, "STATUS", status);
    }
};

// The first three counts narrow down: a valid event was in range, and one in GTI was valid. fitted
// instead sums group sizes, so an event that belongs to two overlapping groups counts twice.
struct PixelCounts {
    long long inRange = 0, valid = 0, inGti = 0, fitted = 0, groups = 0, successes = 0;
};

struct Counts {
    // read includes the dropped rows. A row adds to at most one of the other three, since isGood
    // returns at the first failed test.
    long long read = 0, badStatus = 0, nullTime = 0, longRise = 0;
    std::array<PixelCounts, pixelCount> pixels;

    void log() const;
};

void Counts::log() const {
    const auto line = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    logInfo(2) << std::endl;
    logInfo(2) << "EVENT COUNTS: " << std::endl;
    line("  TOTAL NUMBER EVENTS READ:            ", read);
    line("  NUMBER WITH BAD PROC_STATUS:         ", badStatus);
    line("  NUMBER WITH TIME=NULL:               ", nullTime);
    line("  NUMBER WITH RISE_TIME > 127:         ", longRise);
    logInfo(2) << std::endl;
    logInfo(2) << "  COUNTS PER PIXEL" << std::endl;
    for (int pixel = 0; pixel < pixelCount; ++pixel) {
        const PixelCounts& counts = pixels[pixel];
        line("    PIXEL ", pixel);
        line("        TOTAL NUMBER OF EVENTS IN BIN RANGE : ", counts.inRange);
        line("        TOTAL NUMBER OF VALID* EVENTS :       ", counts.valid);
        line("        TOTAL NUMBER IN GTI :                 ", counts.inGti);
        line("        TOTAL NUMBER OF EVENTS FITTED :       ", counts.fitted);
        line("        TOTAL NUMBER OF FITTED GROUPS :       ", counts.groups);
        line("        TOTAL NUMBER OF SUCCESSFUL FITS :     ", counts.successes);
    }
    for (const char* text : {"*Valid events are those that:", "  1. have the correct ITYPE",
                             "  2. are consistent with calmethod (ZDQ or CAL-PIX)",
                             "  3. are not coincident with an antico event (if ckant)",
                             "  4. do not exhibit cross-talk (if ckctrec or ckctel)"})
        logInfo(2) << text << std::endl;
}

void logSkipped(long long rowNumber, const char* reason) {
    // The level is tested first so that the message isn't put together for each dropped row when
    // debugging is off.
    if (qorlog::get_debug())
        logDebug() << "Skipping row " << rowNumber << ": " << reason << std::endl;
}

/// Counts and drops what can't be used for any gain.
bool isGood(const qmvgain::Par& par, const Event& event, long long rowNumber, Counts& counts) {
    // The order of the tests decides which count a row with several faults goes to: one with both
    // a bad PROC_STATUS and a null TIME counts as bad status alone.
    if (!event.procStatus.isGood()) {
        ++counts.badStatus;
        logSkipped(rowNumber, "bad PROC_STATUS");
        return false;
    }
    if (event.data.timeNull) {
        ++counts.nullTime;
        logSkipped(rowNumber, "TIME=NULL");
        return false;
    }
    if (par.ckrisetime && event.riseTime > longestRise) {
        ++counts.longRise;
        logSkipped(rowNumber, "RISE_TIME > 127");
        return false;
    }
    return true;
}

// With usemp, types 0 and 1 pass, without it 0 does. Each status bit rejects an event only when
// its own check is switched on.
bool isCalibrationEvent(const qmvgain::Par& par, const Event& event) {
    return event.type <= (par.usemp ? 1 : 0) &&
           (par.calmethod != "CAL-PIX" || event.data.splitValue == calibrationPixel) &&
           !(par.ckant && qorqmv::has_status_antico(event.status)) &&
           !(par.ckctrec && qorqmv::has_status_recoil_crosstalk(event.status)) &&
           !(par.ckctel && qorqmv::has_status_electrical_crosstalk_residual(event.status));
}

/// Fits groups into the rows of Drift_energy.
class DriftRows {
public:
    DriftRows(const qmvgain::Par& par, qmvgain::GTIFile* gti, const callines::CalLines& lines,
              const qorqmv::engain::AllEnergyGainData& gain, qmvgain::PixelMeshes& meshes,
              Counts& counts, qorfits::FilePtr output)
        : par_(par),
          gti_(gti),
          lines_(lines),
          gain_(gain),
          meshes_(meshes),
          counts_(counts),
          output_(output),
          row_(output) {
        // Gives the result arrays their full length before they are connected. The router is then
        // handed pointers into results_, such as mesh.data(), so these arrays must not be
        // reallocated and this object must not be copied or moved afterwards.
        std::vector<double> mesh(meshes.longest);
        qorgain::initializeFitResults(mesh.data(), meshes.longest, par.fit.shiftTrials,
                                      par.fit.widthTrials, results_);
        qorgain::connectResults(row_, "PIXEL", par.fit.uncertainties, par.fit.functions, results_);
        row_.connectFixedLengthArray(qorfits::writeOnly, "BINMESH", results_.mesh.data(), nullptr,
                                     meshes.longest);
        row_.connectScalar(qorfits::writeOnly, "TEMP_FIT", fittedTemperature_);
        row_.connectScalar(qorfits::writeOnly, "TEMP_AVE", averageTemperature_);
        qorfits::firstRow(output);
    }

    // Needs a group of at least one event, all from one pixel, since the first event decides which
    // profile and counters are used. count is the size of the group and may be less than the
    // length of the vector, so the last event is events[count - 1].
    void add(const std::vector<qorgain::EventData>& events, int count) {
        const int pixel = events[0].splitValue;
        PixelCounts& counts = counts_.pixels[pixel];
        counts.fitted += count;
        ++counts.groups;
        // A failed fit is logged and left out of successes, but its row is still written below.
        // The number of rows therefore follows groups, not successes.
        if (gaingroups::fitGroup(par_.fit, events, count, meshes_.profiles[pixel],
                                 meshes_.sigmas[pixel], results_))
            ++counts.successes;
        else
            logInfo(2) << "Failure fitting group with splitval = " << pixel << std::endl;
        // temperatureOf takes the pixel and group size from results_, so it has to come after the
        // fit.
        fittedTemperature_ = temperatureOf(results_.averageFitted, ": temp from fitted PHA = ");
        averageTemperature_ = temperatureOf(results_.averageBinned, "  temp from average PHA = ");

        const missiontimes::GoodTimes* times = gti_ ? gti_->timesOf(pixel) : nullptr;
        // Takes the gaps between good intervals out of the exposure. A group with an elapsed time
        // of 1000 and pauses of 150 between its first and last event gets 850. Without good times
        // for the pixel, the exposure is the elapsed time.
        const double pauses =
            times ? times->pausesBetween(events[0].time, events[count - 1].time) : 0;
        results_.exposure = results_.elapsedTime - pauses;
        qorfits::writeRow(output_);
        qorfits::nextRow(output_);
    }

private:
    double temperatureOf(double pha, const char* source) const {
        const double temperature =
            qmvgain::computeTemperature(pha, results_.splitValue, par_.gaincoeffidx,
                                        par_.tempfromenergy, gain_, lines_, par_.extrap);
        // NaN means that no temperature was found. It isn't logged, but it is returned and so
        // reaches the row.
        if (!std::isnan(temperature))
            logInfo(3) << "Pixel " << results_.splitValue << ", group size " << results_.eventCount
                       << source << temperature << std::endl;
        return temperature;
    }

    const qmvgain::Par& par_;
    qmvgain::GTIFile* gti_;
    const callines::CalLines& lines_;
    const qorqmv::engain::AllEnergyGainData& gain_;
    qmvgain::PixelMeshes& meshes_;
    Counts& counts_;
    qorfits::FilePtr output_;
    qorgain::FitResults results_;
    double fittedTemperature_ = NAN, averageTemperature_ = NAN;
    // Declared last, so it is destroyed before the members whose addresses it holds.
    qorfits::Router row_;
};

/// Sorts the events of all files into groups.
class EventPass {
public:
    EventPass(const qmvgain::Par& par, qmvgain::GTIFile* gti, const qmvgain::PixelMeshes& meshes,
              Counts& counts, EventGroups& groups)
        : span(gti != nullptr),
          par_(par),
          gti_(gti),
          meshes_(meshes),
          counts_(counts),
          groups_(groups) {}

    void readFile(const std::string& name) {
        logInfo(2) << "Processing file: " << name << std::endl;
        // Closed when it goes out of scope at the end of this call, so one event file is open here
        // at a time. The event and router are also made anew for each file.
        const qorfits::OpenFile table(gaingroups::openEvents(name));
        span.beginFile(name);
        Event event;
        qorfits::Router row(table);
        event.connect(par_, row);
        qorfits::forEachRow(table, [&] {
            ++counts_.read;
            const long long rowNumber = qorfits::currentRow(table);
            // The offset comes before the mesh test, so the limits apply to the shifted pulse
            // height: with an offset of 2, a PHA of 99 is tested as 101. A null energy is shifted
            // too, but isOnMesh drops it by its flag.
            event.data.energy += par_.pxphaoffset;
            // isGood runs first so that bad rows are counted even when they are off the mesh.
            // isOnMesh then guarantees a pixel number that can index the counters below. The
            // return leaves the lambda, so just this row is skipped.
            if (!isGood(par_, event, rowNumber, counts_) || !isOnMesh(event.data)) return;
            PixelCounts& counts = counts_.pixels[event.data.splitValue];
            ++counts.inRange;
            if (!isCalibrationEvent(par_, event)) return;
            ++counts.valid;
            sort(event.data, rowNumber, counts);
        });
    }

    gaingroups::TimeSpan span;

private:
    bool isOnMesh(const qorgain::EventData& event) const {
        // The pixel is checked before it indexes the profiles. Both ends of the mesh count as
        // inside.
        if (event.splitValue < 0 || event.splitValue >= pixelCount || event.energyNull)
            return false;
        const std::vector<double>& mesh = meshes_.profiles[event.splitValue].mesh;
        return event.energy >= mesh.front() && event.energy <= mesh.back();
    }

    void sort(const qorgain::EventData& event, long long rowNumber, PixelCounts& counts) {
        // The span takes in the event before the interval test, so events outside the good times
        // are passed to it as well.
        span.include(event);
        missiontimes::GoodTimes* times = gti_ ? gti_->timesOf(event.splitValue) : nullptr;
        // Without a GTI file, or without times for this pixel, the event counts as inside and no
        // boundary is ever crossed.
        const auto [inside, crossed] =
            times ? times->locate(event.time) : missiontimes::GoodTimes::Place{true, false};
        // Comes before the test of inside, so an event that lies between two intervals still ends
        // the current one. With spangti, groups may run on across the boundary.
        if (crossed && !par_.spangti) groups_.endInterval();
        if (!inside) return;
        ++counts.inGti;
        // Asked before add, while the groups still end with the earlier events.
        if (groups_.gapBefore(event)) {
            logRow() << "Encountered large time gap between event at row #" << rowNumber
                     << " for pixel #" << event.splitValue << '\n';
            logRow() << "Processing current group and starting new group." << '\n';
        }
        groups_.add(event);
    }

    const qmvgain::Par& par_;
    qmvgain::GTIFile* gti_;
    const qmvgain::PixelMeshes& meshes_;
    Counts& counts_;
    EventGroups& groups_;
};

}  // namespace

void qmvgain::fitDrift(const Par& par, const std::vector<gaingroups::EventFile>& files,
                       GTIFile* gti, const callines::CalLines& lines,
                       const qorqmv::engain::AllEnergyGainData& gain, PixelMeshes& meshes,
                       qorfits::FilePtr output) {
    logInfo(3) << "Removing " << par.groups.eventsLeaving()
               << " points, based on the input parameter grpoverlap=" << par.groups.overlap
               << std::endl;
    // The observation's details come from the first file, so the list must not be empty.
    gaingroups::copyObservation(files[0].name, {"Grid_profile", "Drift_energy"}, output);
    Counts counts;
    // rows is declared before groups because the callback refers to it, and counts comes before
    // both because they share it by reference.
    DriftRows rows(par, gti, lines, gain, meshes, counts, output);
    EventGroups groups(par.groups, {"pixel", "npoints", "pixel groups"},
                       [&](const auto& events, int count) { rows.add(events, count); });
    EventPass pass(par, gti, meshes, counts, groups);
    for (const gaingroups::EventFile& file : files) pass.readFile(file.name);
    // Called once after the last file, not after each, so that a group can continue from one file
    // into the next.
    groups.endData();
    qorfits::writeKeyValDbl(output, "TSTART", pass.span.first, "Start time");
    qorfits::writeKeyValDbl(output, "TSTOP", pass.span.last, "Stop time");
    // Comes after endData, since fits made there still add to the fitted, group and success
    // counts.
    counts.log();
}

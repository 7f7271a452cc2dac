/*
 * Produces the output table row by row. RowTimes hands out one time per row, follow relates it to
 * the row before, Housekeeping fills the bound EhkRow, and the FITS calls write it and move on.
 * Everything that can be judged beforehand, such as the range against the attitude file, is
 * settled before the first row. The times of the first and last rows end up in the header, so they
 * are written after the loop.
 */
#include "rowloop.h"

#include <cmath>
#include <optional>

#include "housekeeping.h"
#include "libqorlog_1.0/report.h"
#include "text/numbers.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logError;
using qorlog::logInfo;
using qorlog::logOut;

namespace {

/// The times of the rows: those of the reference file or, without one, evenly spaced.
class RowTimes {
public:
    RowTimes(const Param& par, qorfits::FilePtr reference) : par_(par), reference_(reference) {
        if (reference) {
            logInfo(2) << "Using reference file time column" << std::endl;
            column_.emplace(par, reference);
            qorfits::firstRow(reference);
            count_ = qorfits::numRows(reference);
        } else {
            logInfo(2) << "Using attitude file to calculate time column" << std::endl;
            // The one more is for the row at the start itself. A range of 620 s with a bintime of
            // 250 gives ceil(2.48) + 1 = 4 rows at 0, 250, 500 and 750 s, the last of them behind
            // the end.
            const double steps =
                std::ceil((par.tstop_actual - par.tstart_actual) / par.bintime) + 1;
            // The comparison is also false for a result that isn't a number, which then gives no
            // rows.
            count_ = steps >= 1 ? static_cast<long long>(steps) : 0;
        }
    }

    long long count() const { return count_; }

    double next() {
        const long long row = row_++;
        // Multiplying by the row number, rather than adding bintime up, keeps rounding errors from
        // growing along the table.
        if (!reference_) return static_cast<double>(row) * par_.bintime + par_.tstart_actual;
        // The constructor has already moved to the first row, so only later calls step on.
        // Stepping before the read also avoids moving past the last row.
        if (row > 0) qorfits::nextRow(reference_);
        return column_->read();
    }

private:
    const Param& par_;
    const qorfits::FilePtr reference_;
    // Empty without a reference file; next() reads it only when there is one.
    std::optional<ReferenceTimes> column_;
    long long count_ = 0, row_ = 0;
};

void logEpoch(const qortime::QorDateTime& epoch) {
    logInfo(3) << "Mission epoch (UTC):" << std::endl;
    for (const auto& [label, value] : {std::pair{"   year        = ", epoch.year()},
                                       {"   month       = ", epoch.month()},
                                       {"   day         = ", epoch.day()},
                                       {"   hour        = ", epoch.hour()},
                                       {"   minute      = ", epoch.minute()},
                                       {"   second      = ", epoch.second()},
                                       {"   microsecond = ", epoch.getSubsecondAsInt(6)}})
        logInfo(3) << label << value << std::endl;
}

// Only the two ends are tested, since the extrapolated range has no gaps between its start and
// stop. Both limits are logged before the run ends.
void checkRange(const Param& par, const ATTFILE* attitude) {
    if (isInExtrapolatedAttFile(attitude, par.tstart_actual) &&
        isInExtrapolatedAttFile(attitude, par.tstop_actual))
        return;
    logError() << "effective starting time = " << text::precise(par.tstart_actual) << std::endl;
    logError() << "effective ending time = " << text::precise(par.tstop_actual) << std::endl;
    logError() << "extrapolated attitude file time range = "
               << text::precise(attitude->extrapolated_start) << " - "
               << text::precise(attitude->extrapolated_stop) << std::endl;
    fail("Specified time range outside bounds of attitude file");
}

void logSky(const TELDEF2& teldef) {
    if (qorlog::get_debug()) printTelDef2(&teldef, stdout);
    // The sky is taken to be the last coordinate system of the definition, so the list must not be
    // empty.
    const COORDDEF& sky = teldef.systems.back();
    logInfo(2) << "   SKY (center_x,center_y) = " << sky.x_center << "," << sky.y_center
               << std::endl;
    logInfo(2) << "   SKY increment (pix/deg) (incr_x,incr_y)  = " << -sky.x_scale << ","
               << sky.y_scale << std::endl;
}

/// How a row follows the one before it.
RowTime follow(double time, double previous, long long row) {
    // A gap of exactly 600 s still counts as following; a longer one restarts. In a long gap the
    // satellite could leave a region more than once, and a walk on from the previous row would
    // stop at the first exit instead of the last. The first row restarts too, as its previous time
    // is just the initial 0.
    constexpr double longestGap = 600;
    if (row > 0 && previous > time)
        logOut() << "Time " << time << " at row " << row
                 << " is earlier than time in previous row (" << previous << ")" << std::endl;
    return {time, previous, row == 0 || previous > time || time - previous > longestGap};
}

void logRow(const Param& par, double time, long long row) {
    logDebug() << "main loop irow=" << row << " mission_time=" << time << std::endl;
    logDebug() << "mission_time-tstart=" << time - par.tstart_actual
               << " tstop-mission_time=" << par.tstop_actual - time << std::endl;
}

}  // namespace

void doWork(const Param& par, Inputs& inputs, qorfits::FilePtr output) {
    // The columns are bound to this one row and to the records in inputs.saa, so neither may move
    // until the last row is written.
    EhkRow row;
    qorfits::Router binding(output);
    connectRow(binding, row, inputs.saa);
    // Ends the message about a time that the orbit file lacks. With a reference file the rows set
    // the times, so the advice is left out.
    const char* const remedy =
        usesReference(par) ? "" : "; choose other times with both tstart and tstop";
    // The epoch is read back from the output's header, which therefore has to be complete before
    // this point.
    const Flight flight(inputs.orbit.get(), par.orbfile, remedy, inputs.leapSeconds,
                        static_cast<long>(qorfits::getKeyValLLong(output, "MJDREFI")));
    logEpoch(flight.epoch());
    RowTimes times(par, inputs.reference);
    logInfo(2) << "Actual time range: " << std::endl;
    logInfo(2) << "   tstart_actual   = " << text::precise(par.tstart_actual) << std::endl;
    logInfo(2) << "   tstop_actual    = " << text::precise(par.tstop_actual) << std::endl;
    logInfo(2) << "Number of rows in output EHK file = " << times.count() << std::endl;
    checkRange(par, inputs.attitude->file);
    logSky(*inputs.teldef);

    Housekeeping housekeeping(par, inputs, flight);
    // Without rows both stay 0, and so do the keywords below.
    double first = 0, latest = 0;
    qorfits::firstRow(output);
    for (long long i = 0; i < times.count(); ++i) {
        const double time = times.next();
        if (qorlog::get_debug()) logRow(par, time, i);
        if (i == 0) first = time;
        // follow needs the time of the row before, so latest may change only after this call.
        housekeeping.compute(follow(time, latest, i), row);
        latest = time;
        qorfits::writeRow(output);
        qorfits::nextRow(output);
    }
    logOut() << "Wrote " << times.count() << " rows" << std::endl;
    // These are the times of the first and last rows, not the smallest and largest: reference
    // times of 5, 400 and 100 s give a TSTOP of 100.
    qorfits::writeKeyValDbl(output, "TSTART", first, "Start time");
    qorfits::writeKeyValDbl(output, "TSTOP", latest, "Stop time");
    const auto date = [&](double time) {
        return qortime::calcDateObs(time, flight.epoch(), inputs.leapSeconds);
    };
    qorfits::writeKeyValStr(output, "DATE-OBS", date(first), "Start date");
    qorfits::writeKeyValStr(output, "DATE-END", date(latest), "Stop date");
}

/*
 * Decides for each event whether a pass uses it, and keeps count of why not. Event::connect ties
 * the columns to an Event, turning nulls of PIXEL, the grade and RISE_TIME into values that the
 * tests in findReason refuse. accepts then finds the first reason that applies, counts it, and
 * either checks the time order or reports the row. logCounts gives the totals once the pass is
 * over.
 */
#include "screening.h"

#include "libqorlog_1.0/report.h"

using qorlog::debugLine;
using qorlog::logInfo;
using qorlog::logRow;

namespace {
constexpr int longestRiseTime = 127;
constexpr int noGrade = 255;  // the usual null of a column of bytes, as new grades have
}  // namespace

void qmvsecid::Event::connect(const Par& par, const std::string& gradeColumn,
                              qorfits::Router& row) {
    using qorfits::readOnly;
    row.connectScalar(readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
    row.connectScalar(readOnly, gradeColumn, grade, qorfits::ifNull(noGrade));
    row.connectScalar(readOnly, "TIME", time, &timeNull);
    // A null becomes 128, which counts as too long, but only while ckrisetime is on.
    row.connectScalar(readOnly, "RISE_TIME", riseTime, qorfits::ifNull(longestRiseTime + 1));
    procStatus.connect(row, readOnly);
    // Without these checks the column isn't asked for; status then stays zero and findReason
    // doesn't look at it.
    if (par.needsStatus()) row.connectBits(readOnly, "STATUS", status);
}

// The first reason wins, so an event enters one count only: a bad PROC_STATUS with a null TIME is
// counted as bad PROC_STATUS.
qmvsecid::Screening::Reason qmvsecid::Screening::findReason(const Event& event) const {
    if (!event.procStatus.isGood()) return badStatus;
    if (event.timeNull) return nullTime;
    if (event.grade < 0 || event.grade >= qorqmv::gradeCount) return notAPulse;
    if (par_.ckrisetime && event.riseTime > longestRiseTime) return longRiseTime;
    if (par_.ckctrec && qorqmv::has_status_recoil_crosstalk(event.status)) return recoil;
    if (par_.ckctel && qorqmv::has_status_electrical_crosstalk_residual(event.status))
        return electrical;
    if (par_.ckant && qorqmv::has_status_antico(event.status)) return antico;
    if (event.pixel < 0 || event.pixel >= qorqmv::pixelCount) return noPixel;
    return none;
}

// Only accepted events reach the order check, so the TIME of a skipped row can't make it throw.
bool qmvsecid::Screening::accepts(long long row, const Event& event) {
    ++read_;
    const Reason reason = findReason(event);
    // none equals reasons, so good events are counted in the extra last element of counts_.
    ++counts_[reason];
    if (reason == none)
        order_.check(event.time);
    else
        report(row, reason);
    return reason == none;
}

void qmvsecid::Screening::report(long long row, Reason reason) const {
    // Stands in the order of Reason, which indexes it. whenGrouping falls back to text where only
    // one wording is given.
    static constexpr struct {
        const char *text, *whenGrouping = text;
    } kinds[reasons] = {{"event with bad PROC_STATUS"},
                        {"event with TIME=NULL"},
                        {"baseline, lost, or rejected event", "baseline/lost/rejected event"},
                        {"event with RISE_TIME > 127"},
                        {"event flagged as recoil cross-talk"},
                        {"event flagged as residual electrical cross-talk"},
                        {"event flagged with antico coincidence", "event flagged as antico"},
                        {"event without a valid PIXEL"}};
    // Grouping reports rows as debug lines only; regrading reports slow events at level 2 and the
    // others through logRow.
    if (pass_ == grouping)
        debugLine("Row ", row, ": skipping ", kinds[reason].whenGrouping);
    else
        (reason == longRiseTime ? logInfo(2) : logRow())
            << "Row " << row << ": skipping " << kinds[reason].text << '\n';
}

void qmvsecid::Screening::logCounts() const {
    const auto line = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    line("  Number of events read:                       ", read_);
    line("  Number with bad PROC_STATUS:                 ", counts_[badStatus]);
    line("  Number with TIME=NULL:                       ", counts_[nullTime]);
    line("  Number of baseline/lost/rejected:            ", counts_[notAPulse]);
    line(pass_ == regrading ? "  Number with RISE_TIME > 127:                 "
                            : "  Number of RISE_TIME > 127:                   ",
         counts_[longRiseTime]);
    line("  Number with recoil cross-talk:               ", counts_[recoil]);
    line("  Number with residual electrical cross-talk:  ", counts_[electrical]);
    line("  Number with antico coincidence:              ", counts_[antico]);
    if (counts_[noPixel] > 0)
        line("  Number without a valid PIXEL:                ", counts_[noPixel]);
}

/*
 * Turns the switches of an LED, taken row by row, into periods of light and the pulses within
 * them. follow puts a row's switches in order; switchOn keeps an open start in pending_, and
 * switchOff joins it with an end, checks both against the table and appends the period.
 * periodBetween counts pulses forward from a known start, periodBefore back from a known end. Rows
 * must come in the table's order with the last one marked, because pending_ and lastOn_ carry over
 * between them.
 */
#include "onperiods.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "libqorlog_1.0/report.h"
#include "parametervalues/steplimit.h"
using qorlog::fail;
using qorlog::logInfo;

namespace zdqtime {
namespace {

PulseTrain singlePulse(double start, double stop) { return {start, stop - start, 0, 1}; }

/// How many pulses start between two times. A table that lasts for years, as a damaged TSTART or
/// TSTOP says, would fill the disk with them.
double countPulses(double on, double off, double spacing) {
    constexpr double most = 1e8;  // some gigabytes
    // Throws before a caller casts the count to long long, which is undefined for values beyond
    // that type's range.
    parametervalues::requireSteps("the pulses of an LED", off - on, spacing, most);
    return (off - on) / spacing;
}

}  // namespace

// Equality still leaves the pulses apart: with a spacing of 2 s, an afterglow of 2 gives a train
// and one of 3 a single interval.
bool pulsesMerge(double spacing, double afterglow) { return spacing <= 0 || afterglow > spacing; }

OnPeriod periodBetween(double on, double off, PulseSettings settings, Corrections corrections) {
    OnPeriod period{on + corrections.offset, off + corrections.offset, settings, {}};
    const auto [length, spacing] = settings;
    if (pulsesMerge(spacing, corrections.afterglow)) {
        period.pulses = singlePulse(period.start, period.stop + corrections.afterglow);
    } else {
        // Rounds up because a pulse starts at on itself: from 10 to 17 s with a spacing of 2, 3.5
        // becomes 4 pulses, at 10, 12, 14 and 16. An off before on gives a negative count, which
        // becomes 0.
        const double count = std::ceil(countPulses(on, off, spacing));
        period.pulses = {period.start, length + corrections.afterglow, spacing,
                         static_cast<long long>(std::max(count, 0.0))};
    }
    return period;
}

OnPeriod periodBefore(double off, double on, PulseSettings settings, Corrections corrections) {
    OnPeriod period{on + corrections.offset, off + corrections.offset, settings, {}};
    const auto [length, spacing] = settings;
    if (spacing <= 0) {
        period.pulses = singlePulse(period.start, period.stop + corrections.afterglow);
        return period;
    }
    // From 10 to 17 s with a spacing of 2, 3.5 becomes 3 + 1 = 4, so the first pulse starts at 17
    // - 4 * 2 = 9 and the last at 15, one spacing before the end. One pulse remains even if on
    // lies after off.
    const double count = std::max(std::floor(countPulses(on, off, spacing)) + 1, 1.0);
    const double pulseLength = length + corrections.afterglow;
    period.start = period.stop - count * spacing;
    period.pulses =
        pulsesMerge(spacing, corrections.afterglow)
            ? singlePulse(period.start, period.stop - spacing + pulseLength)
            : PulseTrain{period.start, pulseLength, spacing, static_cast<long long>(count)};
    return period;
}

void LedHistory::follow(const LedRow& row, long long rowNumber, bool isLast) {
    // The last row passes even with missing times, because an open period then ends at the table's
    // stop and not at row.off.
    if (!isLast && (std::isnan(row.on) || std::isnan(row.off))) return;
    // When the LED was switched twice since the row before, the order of the times tells how.
    const bool onCameFirst = row.wentOn && row.wentOff && row.on < row.off;
    // With on at 10 and off at 15 the row holds a whole period. With on at 20 and off at 7 it ends
    // an older one first and leaves the start at 20 open.
    if (onCameFirst) switchOn(row, rowNumber);
    if (row.wentOff || isLast) switchOff(row, rowNumber, isLast);
    if (row.wentOn && !onCameFirst) switchOn(row, rowNumber);
    // Stored last, so that switchOff still sees the on time of the row before.
    lastOn_ = row.on;
}

void LedHistory::switchOn(const LedRow& row, long long rowNumber) {
    ++starts_;
    // The first of two starts wins: on at 10, on at 12 and off at 15 give a period from 10 to 15.
    if (!pending_) {
        pending_ = {row.on, row.settings};
        return;
    }
    ++startDoubles_;
    logInfo(2) << "*** Two start times in a row for LED " << led_
               << "; ignoring 2nd START TIME occurring on row " << rowNumber << std::endl;
}

void LedHistory::switchOff(const LedRow& row, long long rowNumber, bool isLast) {
    if (pending_) {
        const double off = isLast ? tableStop_ : row.off;
        requireWithinTable(pending_->on, off, rowNumber);
        add(periodBetween(pending_->on, off, pending_->settings, corrections_), true);
        pending_.reset();
    } else if (isLast) {
        return;
    } else if (periods_.empty()) {
        // It may have been on for long: the table can be a part of a longer one.
        const double on = std::max(lastOn_, tableStart_);
        requireWithinTable(on, row.off, rowNumber);
        add(periodBefore(row.off, on, row.settings, corrections_), false);
    } else {
        ++stopDoubles_;
        logInfo(2) << "*** Two stop times in a row for LED " << led_
                   << "; ignoring 2nd STOP TIME occurring on row " << rowNumber << std::endl;
        return;
    }
    // Ignored stops and the end of the table are left out of stops_, whereas starts_ includes the
    // ignored starts.
    if (!isLast) ++stops_;
}

/// A wrong time makes a period of years, whose pulses fill the disk.
void LedHistory::requireWithinTable(double on, double off, long long rowNumber) const {
    // An LED that shone before the table has its last pulse up to a spacing before it.
    const double before = std::max(reportDelay, pending_ ? pending_->settings.spacing : 0);
    // Compares the smaller and the larger time because off can lie before on. For a table from 0
    // to 100 s an end at 160 passes and one at 161 doesn't; a pending start at -70 passes only if
    // its spacing is at least 70.
    if (std::min(on, off) >= tableStart_ - before && std::max(on, off) <= tableStop_ + reportDelay)
        return;
    std::ostringstream text;
    // The default of six digits would show 123456789 as 1.23457e+08 and hide which time is wrong.
    text.precision(15);
    text << "row " << rowNumber << ": LED " << led_ << " can't have shone from " << on << " to "
         << off << " s; the table lasts from " << tableStart_ << " to " << tableStop_ << " s";
    fail(text.str());
}

void LedHistory::add(const OnPeriod& period, bool startIsKnown) {
    periods_.push_back(period);
    pulses_ += period.pulses.count;
    const auto [length, spacing] = period.settings;
    if (pulsesMerge(spacing, corrections_.afterglow))
        logInfo(3) << "fine GTI overlap; writing single GTI instead" << std::endl;
    logInfo(2) << "ZDQ interval written for LED " << led_ << std::endl;
    if (startIsKnown) {
        logInfo(2) << "  START, STOP = " << period.start << ", " << period.stop << std::endl;
    } else {
        logInfo(2) << "  interval starts before beginning of file" << std::endl;
        logInfo(2) << "  STOP = " << period.stop << std::endl;
    }
    logInfo(2) << "  Pulse length, spacing (s) = " << length << ", " << spacing << std::endl;
    logInfo(2) << "  Number of fine GTI = " << period.pulses.count << std::endl;
}

void LedHistory::logCounts() const {
    logInfo(2) << "LED " << led_ << std::endl;
    if (periods_.empty()) {
        logInfo(2) << "  LED never active" << std::endl;
        return;
    }
    logInfo(2) << "  Number of LED starts:    " << starts_ << std::endl;
    logInfo(2) << "  Number of LED stops:     " << stops_ << std::endl;
    logInfo(2) << "  Number of start doubles: " << startDoubles_ << std::endl;
    logInfo(2) << "  Number of stop doubles:  " << stopDoubles_ << std::endl;
    logInfo(2) << "  Number of coarse GTI:    " << periods_.size() << std::endl;
    logInfo(2) << "  Number of fine GTI:      " << pulses_ << std::endl;
}

}  // namespace zdqtime

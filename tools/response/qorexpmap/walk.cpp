/*
 * Goes through attitude rows (EHK) and good time intervals (GTI) side by side. Preview finds the
 * smallest and largest off-axis angle in good time; Walk cuts good time into stays within one
 * wedge and sums up time and pointing for each wedge. Both move a GoodTimePointer forward only, so
 * rows and intervals must come in order of time. Their add() returns false once no good time is
 * left; if the rows run out first, end() closes what is still open.
 */
#include "walk.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>

#include "libqorlog_1.0/report.h"

using qorlog::debugLine;
using qorlog::logDebug;
using qorlog::logInfo;
using qorlog::logOut;

namespace qorexpmap {
namespace {

/// The branches of the walk. The preview has the first three too.
enum Path {
    skippedInterval,
    noInterval,
    foundInterval,
    beforeStart,
    firstInInterval,
    closedByEnd,
    afterStop,
    changedWedge,
    withinInterval,
    stayed,
    // Not counted during the walk: report() copies the number of closed stays here if pixel times
    // were used.
    pixelTimes,
    closedStay,
    restarted,
    leftInterval,
    endDone,
    endsInInterval,
    ordinaryRow
};

// Indexed by Path, so the order must be the same. A new path needs a text here and a larger
// counter array as well, or report() and the counting would go out of range or mislabel.
const char* const pathNames[] = {
    "previous EHK time not in GTI; GTI pointer advanced past EHK time gap",
    "previous EHK time not in GTI; GTI pointer has gone out of range",
    "previous EHK time not in GTI; GTI pointer is in range",
    "current EHK time is before current GTI start:  go read next EHK row",
    "current EHK time is first one after current GTI start",
    "fake EHK row used to terminate final GTI",
    "current EHK time is first one after current GTI stop",
    "current EHK attitude is in different phi, theta bin from previous",
    "current EHK time is within current GTI",
    "current EHK time is in current GTI and attitude is in current phi, theta bin",
    "pixel GTI file processed",
    "current EHK time is in new GTI or attitude is in new phi, theta bin",
    "current EHK time is in current GTI and attitude is in new phi, theta bin",
    "current EHK time is outside current GTI",
    "fake EHK time terminating final GTI has been processed",
    "final EHK time is within a GTI",
    "current EHK row is a normal EHK row, not the fake terminating one"};

void reportPath(int path, long long count, const char* name) {
    if (!qorlog::get_debug()) return;
    char text[160];
    std::snprintf(text, sizeof text, "   path %2d: %10lld  %s", path, count, name);
    logDebug() << text << std::endl;
}

std::string rowCount(long long rows) {
    return std::to_string(rows) + (rows > 1 ? " rows" : " row") + " of EHK file";
}

}  // namespace

// Passes the intervals that stop before time and says where time lies relative to the next one.
// The callback runs before the pointer moves on, so it can still use current(); empty intervals
// are passed without it. A time equal to a stop does not pass the interval. With 20-25, 30-35 and
// 40-50, time 45 calls back twice and returns within.
GoodTimePointer::Place GoodTimePointer::advanceTo(double time,
                                                  const std::function<void()>& passOver) {
    for (; passed_ < intervals_->size() && time > current().stop; ++passed_) {
        ++skipped;
        if (current().start < current().stop) passOver();
    }
    // Must come before the test of the start, as there is no current interval any more.
    if (passed_ == intervals_->size()) {
        ++ended;
        return behindAll;
    }
    ++found;
    if (time >= current().start) return within;
    ++early;
    return before;
}

bool Preview::add(const EHKrow& row) {
    const std::optional<EHKrow> previous = std::exchange(previous_, row);
    ++rows_;
    // The pointer stays put here, so advanceTo passes this interval and includes the previous row
    // again, which changes neither minimum nor maximum.
    if (inGoodTime_ && row.m_time > goodTime_.current().stop) {
        ++steps_;
        ++after_;
        inGoodTime_ = false;
    }
    ++steps_;
    if (!inGoodTime_) {
        const auto place = goodTime_.advanceTo(row.m_time, [&] {
            if (previous) include(*previous);
        });
        if (place != GoodTimePointer::within) return place == GoodTimePointer::before;
    }
    ++within_;
    inGoodTime_ = true;
    include(row);
    return true;
}

void Preview::include(const EHKrow& row) {
    const double theta = computeTheta(target_.ra, row.m_ra_pnt, target_.dec, row.m_dec_pnt);
    thetaMin_ = std::min(thetaMin_, theta);
    thetaMax_ = std::max(thetaMax_, theta);
}

void Preview::end() {
    // Counts the interval under way as processed in the report.
    if (inGoodTime_) goodTime_.leave();
}

void Preview::report() const {
    logInfo(2) << "Read " << rowCount(rows_) << std::endl;
    logInfo(2) << "Processed " << goodTime_.passed() << " GTI" << std::endl;
    logInfo(3) << "Number of preview loop iterations = " << steps_
               << " >= number of EHK rows processed" << std::endl;
    debugLine("Execution counts for preview code paths: ");
    reportPath(0, goodTime_.skipped, pathNames[skippedInterval]);
    reportPath(1, goodTime_.ended, pathNames[noInterval]);
    reportPath(2, goodTime_.found, pathNames[foundInterval]);
    reportPath(3, goodTime_.early, pathNames[beforeStart]);
    reportPath(4, after_, "current EHK time is after current GTI stop:  need to find next GTI");
    reportPath(5, within_, pathNames[withinInterval]);
}

bool Walk::add(const EHKrow& row) {
    const std::optional<EHKrow> previous = std::exchange(previous_, row);
    const double time = row.m_time;
    if (++rows_ % 5000 == 1) logOut() << "Read " << rows_ << " rows of EHK file" << std::endl;
    // The stay is closed and the interval left before advanceTo runs; otherwise its callback would
    // add the same interval a second time.
    if (stay_ && time > goodTime_.current().stop) {
        ++steps_;
        ++paths_[ordinaryRow];
        endInterval();
        goodTime_.leave();
    }
    ++steps_;
    if (!stay_) {
        // An interval that lies wholly between two rows gets the attitude of the earlier one, from
        // its start to its stop. Before the first row there is no attitude, so such an interval
        // adds no exposure. The local previous is needed because previous_ already holds the
        // current row.
        const auto place = goodTime_.advanceTo(time, [&] {
            if (!previous) return;
            addWithin(*previous);
            endInterval();
        });
        if (place != GoodTimePointer::within) return place == GoodTimePointer::before;
    }
    ++paths_[ordinaryRow];
    addWithin(row);
    return true;
}

void Walk::addWithin(const EHKrow& row) {
    const OffAxis place =
        computeThetaPhi(target_.ra, row.m_ra_pnt, target_.dec, row.m_dec_pnt, row.m_roll);
    const long long wedge = getIndexFromWedge(place, grid_);
    if (!stay_) {
        ++paths_[firstInInterval];
        ++paths_[stayed];
        // The stay begins with the interval and not with the row, so the time before its first row
        // is counted with that row's attitude.
        startStay(goodTime_.current().start, wedge);
    } else if (wedge == stay_->wedge) {
        ++paths_[withinInterval];
        ++paths_[stayed];
    } else {
        for (const Path path : {withinInterval, changedWedge, restarted}) ++paths_[path];
        // The old stay ends where the new one starts, which leaves neither gap nor overlap.
        endStay(row.m_time);
        startStay(row.m_time, wedge);
    }
    addToStay(row, place.theta);
}

void Walk::endInterval() {
    for (const Path path : {afterStop, leftInterval}) ++paths_[path];
    // Needs the pointer still on this interval; the caller moves it on afterwards.
    endStay(goodTime_.current().stop);
}

void Walk::end() {
    if (!stay_) return;
    ++steps_;
    for (const Path path : {endsInInterval, closedByEnd, leftInterval, endDone}) ++paths_[path];
    debugLine("Extra iteration to trigger summation over last GTI");
    // Without a later row the attitude is known only up to the last one, so the stay ends there
    // and not at the stop of the interval.
    endStay(previous_->m_time);
    goodTime_.leave();
}

void Walk::startStay(double start, long long wedge) {
    debugLine("start=", start, " theta_j=", wedge);
    stay_ = Stay{.start = start, .wedge = wedge};
}

void Walk::addToStay(const EHKrow& row, double theta) {
    if (!first_) first_ = Pointing{row.m_ra, row.m_dec, row.m_roll, row.m_ra_pnt, row.m_dec_pnt};
    // Angles are taken near the first pointing of the whole walk, so that values on both sides of
    // 0 degrees average properly. Each row has weight 1 within a stay, whatever its distance in
    // time.
    stay_->pointing.add(pointingNear(row, *first_), 1);
    stay_->thetaSum += theta;
}

void Walk::endStay(double stop) {
    ++paths_[closedStay];
    const Stay stay = *stay_;
    stay_.reset();
    const double seconds = stop - stay.start;
    // The weight is the number of rows in the stay. It is not zero, because addWithin adds a row
    // to each stay it starts.
    annuli_.insert(grid_.annulus(stay.thetaSum / stay.pointing.weight()));
    debugLine("Accum expos time: theta_j=", stay.wedge, " from ", stay.start, " to ", stop);
    total_.add(stay.pointing.mean(), seconds);
    // A wedge met again keeps its entry and gains another interval.
    WedgeExposure& wedge = wedges_[stay.wedge];
    wedge.pointing.add(stay.pointing.mean(), seconds);
    wedge.intervals.push_back({stay.start, stop});
}

Wedges Walk::takeWedges() {
    // A change of wedge at the very end of good time leaves a wedge with zero seconds, which is
    // dropped. The rest is moved out, so this is to be called once.
    std::erase_if(wedges_, [](const auto& wedge) { return wedge.second.seconds() <= 0; });
    return std::move(wedges_);
}

void Walk::report(bool usesPixelTimes) const {
    logOut() << "Processed " << rowCount(rows_) << std::endl;
    logInfo(2) << "Processed " << goodTime_.passed() << " GTI" << std::endl;
    // Each call of addWithin raises exactly one of these two counters.
    logInfo(2) << "Number of EHK rows in GTI = " << paths_[stayed] + paths_[restarted]
               << ": these rows contribute to exposure time histogram" << std::endl;
    logInfo(3) << "Number of computation loop iterations = " << steps_
               << " >= number of EHK rows processed" << std::endl;
    debugLine("Execution counts for code paths: ");
    // A copy, since the pointer keeps the first four counts itself and this method is const.
    std::array<long long, 17> counts = paths_;
    counts[skippedInterval] = goodTime_.skipped;
    counts[noInterval] = goodTime_.ended;
    counts[foundInterval] = goodTime_.found;
    counts[beforeStart] = goodTime_.early;
    if (usesPixelTimes) counts[pixelTimes] = counts[closedStay];
    for (int path = 0; path < static_cast<int>(counts.size()); ++path)
        reportPath(path, counts[path], pathNames[path]);
}

}  // namespace qorexpmap

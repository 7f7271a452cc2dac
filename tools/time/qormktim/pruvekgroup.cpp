/*
 * Prepares the points of a span without GPS for the rebuilding of their times, by unwrapping
 * counters and setting status flags. Most steps compare each legal point with the legal one before
 * it. Skips and duplicates are judged by differences of counters, so the counters must be
 * continued first, or a wrap would look like a fall.
 */
#include "pruvekgroup.h"

#include <optional>

#include "debugmessage.h"
#include "missiontimes/clocktable.h"

namespace qormktim {
namespace {

constexpr int MAXSEQNUM = 0x3FFF;

/// Calls visit(j, m) for each legal point m and the one before it, j. The first point counts as
/// legal.
template <typename Visit>
void visitLegalPairs(const std::vector<ClockPoint>& points, const Visit& visit) {
    // Point 0 is the first j without a check, so an illegal first point still serves as the
    // reference for the next legal one.
    size_t j = 0;
    for (size_t m = 1; m < points.size(); ++m) {
        if (isIllegal(points[m].status)) continue;
        visit(j, m);
        j = m;
    }
}

bool isGoodSynchronizedPoint(const ClockPoint& point) {
    return !isIllegal(point.status) && isSynchronized(point.mode);
}

}  // namespace

void continueCounters(std::vector<ClockPoint>& points) {
    visitLegalPairs(points, [&](size_t j, size_t m) {
        // Point j is already continued, so rounds add up: after 4294967290, a reading of 5 becomes
        // 4294967301.
        points[m].counter = missiontimes::bringNear(points[m].counter, points[j].counter);
    });
}

void flagEnds(std::vector<ClockPoint>& points) {
    // Needs at least one point, as front() and back() of an empty vector are undefined.
    if (!isGoodSynchronizedPoint(points.front())) {
        debugMessage("Pruvek-mode set of did not start with valid GPS_SYNCH");
        setNoSynchFlag(points.front().status);
    }
    if (!isGoodSynchronizedPoint(points.back())) {
        debugMessage("Pruvek-mode set of did not end with valid GPS_SYNCH; cannot adjust slope");
        setNoSynchFlag(points.back().status);
    }
}

void flagSkips(std::vector<ClockPoint>& points, double gapTicks) {
    visitLegalPairs(points, [&](size_t j, size_t m) {
        int packets = points[m].sequence - points[j].sequence;
        // The sequence number wraps after 16383: from 16383 to 2 gives -16381 + 16384 = 3 packets.
        if (packets < 0) packets += MAXSEQNUM + 1;
        const double ticks = points[m].counter - points[j].counter;
        if (ticks <= gapTicks * packets) return;
        setSkipFlag(points[m].status);
        debugMessage("Skip region found between Pruvek points ", j, " and ", m);
        debugMessage("  seqnum[i], seqnum[i+1] = ", points[j].sequence, ", ", points[m].sequence);
        debugMessage("  dseqnum, MAXSEQNUM = ", packets, ", ", MAXSEQNUM);
        debugMessage("  L32TI i, i+1: ", points[j].counter, ", ", points[m].counter);
        debugMessage("  delta-L32TI, gaptime*dseqnum: ", ticks, ", ", gapTicks * packets);
    });
}

void flagDuplicates(std::vector<ClockPoint>& points) {
    std::optional<size_t> start;
    visitLegalPairs(points, [&](size_t j, size_t m) {
        if (!start) {
            // The region starts at the last point before the fall, whose counter is the one to get
            // past.
            if (points[j].counter > points[m].counter) start = j;
            return;
        }
        if (points[m].counter <= points[*start].counter) return;
        // Nothing is marked until the counter gets past the start, so a region still open at the
        // end of the points leaves no flags.
        setDuplicateFlag(points[*start].status);
        for (size_t i = *start + 1; i < m; ++i) {
            if (isIllegal(points[i].status)) continue;
            setDuplicateFlag(points[i].status);
            // Safe for the running visit, because only points before m change, and those have been
            // visited.
            setIllegalFlag(points[i].status);
        }
        debugMessage("Duplicate region found between ", *start, " and ", m);
        start.reset();
    });
}

}  // namespace qormktim

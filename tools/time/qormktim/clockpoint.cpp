/*
 * Judges single clock readings and marks those that can't be used. The GPS flags give a reading
 * its mode and a fresh status, to which the later passes add flags. Both passes skip readings that
 * are already illegal, so what one of them rejects no longer serves the other for comparison.
 * Readings are compared by the counter across its wraps together with the rough time, and for
 * synchronized ones the counter also gives the precise time.
 */
#include "clockpoint.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "debugmessage.h"
#include "missiontimes/clocktable.h"

namespace qormktim {

namespace {

// Signed, and taken over the shorter way round the counter, so that a reading just behind a wrap
// is a small step forward rather than a huge fall.
double ticksBetween(const ClockPoint& from, const ClockPoint& to) {
    return missiontimes::bringNear(to.counter, from.counter) - from.counter;
}
bool isAt(const ClockPoint& point, const ClockPoint& other) {
    return ticksBetween(other, point) == 0;
}
/// Behind a wrong counter or time, or a restart, only one of both falls.
bool isBefore(const ClockPoint& point, const ClockPoint& other) {
    return ticksBetween(other, point) < 0 && point.time <= other.time;
}
/// Whether the counter didn't fall until the next reading, and the time went on as far.
bool agree(const ClockPoint& point, const ClockPoint& next) {
    constexpr double tolerance = 2;  // s, as the time is rough
    // A step of 640 ticks is 10 s, so the times may differ by 8 to 12 s. A time that is NaN agrees
    // with nothing.
    const double seconds = ticksBetween(point, next) / ticksPerSecond;
    return seconds >= 0 && std::abs(next.time - point.time - seconds) <= tolerance;
}
bool isCopy(const ClockPoint& point, const ClockPoint& other) {
    return point.counter == other.counter && point.time == other.time;
}

// Both flags together are what isRepetition() looks for. The duplicate flag alone marks a reading
// that others repeat and that may still be used.
void flagAsPassedOver(ClockPoint& point) {
    debugMessage("  Flagging as duplicate: S_TIME, L32TI = ", point.time, ", ", point.counter);
    setDuplicateFlag(point.status);
    setIllegalFlag(point.status);
}

}  // namespace

void setIllegalFlag(CharVector& status) { status[0] = 1; }
bool isIllegal(const CharVector& status) { return status[0] == 1; }
void setSkipFlag(CharVector& status) {
    status[3] = 1;
    // Flag 3 together with flag 4 would mean a duplicate.
    status[4] = 0;
}
void setDuplicateFlag(CharVector& status) { status[3] = status[4] = 1; }
bool isRepetition(const CharVector& status) { return isIllegal(status) && status[3] && status[4]; }
void setNoSynchFlag(CharVector& status) { status[5] = 1; }

GpsMode getGPSMode(bool gpsa, bool gpsb, bool gpsc, bool gpsd, CharVector& status) {
    // Clears all earlier flags, so this has to come before any other flagging.
    status = {};
    if (gpsa && gpsb && gpsc && gpsd) return GpsMode::synchronized;
    // The first flag is legal only with all the others, and the second only with the third. Later
    // tests rely on this: where the second is set, the third is too.
    if (gpsa || (gpsb && !gpsc)) {
        setIllegalFlag(status);
        status[gpsa ? 7 : 9] = 1;
        return GpsMode::illegal;
    }
    if (gpsb && gpsd) return GpsMode::synchronizedTransition;
    if (gpsc && !gpsb) {
        status[1] = 1;
        return GpsMode::transition;
    }
    // What is left has the second and third flags without the fourth, or neither of those two.
    status[2] = 1;
    return GpsMode::unsynchronized;
}

const char* nameOf(GpsMode mode) {
    switch (mode) {
        case GpsMode::synchronized:
            return " synchronized";
        case GpsMode::synchronizedTransition:
            return " synchronized, transition";
        case GpsMode::unsynchronized:
            return " unsynchronized (Pruvek)";
        case GpsMode::transition:
            return " transition";
        default:
            return " illegal";
    }
}

bool isSynchronized(GpsMode mode) {
    return mode == GpsMode::synchronized || mode == GpsMode::synchronizedTransition;
}

void flagStrays(std::vector<ClockPoint>& points) {
    std::vector<ClockPoint*> usable, strays;
    for (ClockPoint& point : points)
        if (!isIllegal(point.status)) usable.push_back(&point);
    bool agreesWithPrevious = false, isLater = false;
    // Copies confirm nothing: a packet of zeros is often followed by another.
    for (auto reading = usable.begin(), next = reading; reading != usable.end(); reading = next) {
        next = std::find_if(reading + 1, usable.end(),
                            [&](const ClockPoint* other) { return !isCopy(*other, **reading); });
        const bool agreesWithNext = next != usable.end() && agree(**reading, **next);
        if (!agreesWithPrevious && !agreesWithNext) strays.insert(strays.end(), reading, next);
        agreesWithPrevious = agreesWithNext;
        // After the loop this tells whether the last run's time lies behind that of the reading
        // before it.
        isLater = reading != usable.begin() && (*reading)->time > reading[-1]->time;
    }
    // A lone reading counts as a stray but stays, as 2 > 1. Exactly half are still flagged.
    if (2 * strays.size() > usable.size()) return;
    for (ClockPoint* stray : strays) {
        const bool mayBeSetAnew = isLater && isCopy(*stray, *usable.back());
        flagAsPassedOver(*stray);
        if (!isSynchronized(stray->mode) && !mayBeSetAnew) stray->time = NAN;
    }
}

void flagRepetitions(std::vector<ClockPoint>& points) {
    ClockPoint *first = nullptr, *previous = nullptr, *latest = nullptr;  // that may be used
    for (ClockPoint& point : points) {
        if (isIllegal(point.status)) continue;
        if (!first) first = &point;
        // Being earlier than latest but not than first means that latest isn't first, so previous
        // is set wherever it is dereferenced below.
        const bool isEarlier = latest && isBefore(point, *latest) && !isBefore(point, *first);
        if (!isEarlier && !(latest && isAt(point, *latest))) {
            previous = std::exchange(latest, &point);
            continue;
        }
        // With counters 10, 20, 50, 30 and times in step, 20 lies before 30, so 50 was the odd one
        // and 30 takes its place. With 10, 20, 30, 20 the last 20 is the repetition, and 30 is
        // marked as the last one before it.
        const bool isLatestAhead = isEarlier && isBefore(*previous, point);
        if (!isLatestAhead && !isSynchronized(latest->mode)) setDuplicateFlag(latest->status);
        flagAsPassedOver(isLatestAhead ? *std::exchange(latest, &point) : point);
    }
}

double calcGPSTime(double counter, long long gpsOffset, double coarseTime) {
    // A counter of 6400 with an offset of 40 s gives 60 s, which is then shifted by whole counter
    // rounds, in seconds, towards coarseTime.
    return missiontimes::bringNear(counter / ticksPerSecond - static_cast<double>(gpsOffset),
                                   coarseTime, missiontimes::counterRound / ticksPerSecond);
}

}  // namespace qormktim

#include "clockpoint.h"

#include "missiontimes/clocktable.h"

namespace qormktim {

void setIllegalFlag(CharVector& status) { status[0] = 1; }
bool isIllegal(const CharVector& status) { return status[0] == 1; }
void setSkipFlag(CharVector& status) {
    status[3] = 1;
    status[4] = 0;
}
void setDuplicateFlag(CharVector& status) { status[3] = status[4] = 1; }
bool isRepetition(const CharVector& status) { return isIllegal(status) && status[3] && status[4]; }
void setNoSynchFlag(CharVector& status) { status[5] = 1; }

GpsMode getGPSMode(bool gpsa, bool gpsb, bool gpsc, bool gpsd, CharVector& status) {
    status = {};
    if (gpsa && gpsb && gpsc && gpsd) return GpsMode::synchronized;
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

bool repeats(const ClockPoint& point, const ClockPoint& earlier) {
    const double ticks = missiontimes::bringNear(point.counter, earlier.counter) - earlier.counter;
    // Behind a wrong counter or time, or a restart, only one of both falls.
    return ticks == 0 || (ticks < 0 && point.time <= earlier.time);
}

double calcGPSTime(double counter, long long gpsOffset, double coarseTime) {
    return missiontimes::bringNear(counter / ticksPerSecond - static_cast<double>(gpsOffset),
                                   coarseTime, missiontimes::counterRound / ticksPerSecond);
}

}  // namespace qormktim

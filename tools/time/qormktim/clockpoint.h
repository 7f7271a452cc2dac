/// One reading of the on-board clock, and what is known of it.
#pragma once

#include <array>
#include <vector>

#include "libqormission/timfile.h"

namespace qormktim {

/// The STATUS flags of a row, 0 or 1:
/// 0 must not be used; 1 in transition; 2 not synchronised; 3 with 4 a duplicate, without it the
/// start of a skip; 5 an end of an unsynchronised group without a good synchronised point;
/// 7 and 9 illegal GPS flags with and without the first of them. 6 and 8 aren't used.
using CharVector = std::array<char, 10>;

void setIllegalFlag(CharVector& status);
bool isIllegal(const CharVector& status);
void setSkipFlag(CharVector& status);
void setDuplicateFlag(CharVector& status);
/// Whether the row repeats others, rather than being the first that others repeat.
bool isRepetition(const CharVector& status);
void setNoSynchFlag(CharVector& status);

enum class GpsMode {
    synchronized = 1,
    synchronizedTransition,
    unsynchronized,  ///< "Pruvek mode"
    transition,
    illegal
};

struct ClockPoint {
    double counter = 0;  ///< ticks of 1/64 s
    double time = 0;     ///< s; the rough one that was read, or the rebuilt one
    GpsMode mode = GpsMode::illegal;
    int sequence = 0;  ///< 14-bit packet count
    CharVector status{};
};

/// The mode that the four GPS flags tell, and the status that comes with it.
GpsMode getGPSMode(bool gpsa, bool gpsb, bool gpsc, bool gpsd, CharVector& status);
const char* nameOf(GpsMode mode);
bool isSynchronized(GpsMode mode);

/// Flags readings that fit neither the one before nor the one behind, as those of damaged packets.
/// Where the clock ran free they lose their time; only the last one may be right, with a clock that
/// was set. Where more than half don't fit, nothing tells which are wrong, and none is flagged.
void flagStrays(std::vector<ClockPoint>& points);

/// Flags readings that lie at or before an earlier one, as when housekeeping holds packets twice. A
/// single one that lies ahead of those behind it is flagged in their place. What lies before all
/// others repeats none. Where the clock ran free, the last one before repetitions is marked as
/// well.
void flagRepetitions(std::vector<ClockPoint>& points);

using qormission::timfile::ticksPerSecond;

/// The time of a reading of the synchronised clock. coarseTime says in which of the counter's
/// rounds it lies.
double calcGPSTime(double counter, long long gpsOffset, double coarseTime);

}  // namespace qormktim

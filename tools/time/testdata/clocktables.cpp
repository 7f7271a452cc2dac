/*
 * Builds clock tables from a SimulatedClock, so that a test knows the exact counter at the times
 * it puts in.
 */
#include "clocktables.h"

#include <algorithm>
#include <cmath>

double SimulatedClock::exactCounter(double time) const {
    const double ticksPerSecond = 64, round = 4294967296;
    // fmod keeps the sign of its first operand, so a time before start gives a negative rest,
    // which is raised by one round: 1 s before start, -64 becomes 4294967232.
    const double counter = std::fmod((time - start) * ticksPerSecond, round);
    return counter < 0 ? counter + round : counter;
}

FitsTable withEpoch(FitsTable table) {
    // Atomic time was 35 s ahead of UTC in 2014, and terrestrial time is 32.184 s ahead of atomic
    // time.
    const double terrestrialTimeAhead = 67.184, secondsPerDay = 86400;
    return table.key("MJDREFI", 56658).key("MJDREFF", terrestrialTimeAhead / secondsPerDay);
}

FitsTable timTable(const SimulatedClock& clock, const std::vector<double>& times,
                   const std::vector<double>& illegal) {
    FitsTable table("TIM", {{"TIME", "1D", "s"}, {"L32TI", "1D"}, {"STATUS", "10X"}});
    for (double time : times) {
        const bool isIllegal = std::ranges::count(illegal, time) > 0;
        table.row({time, clock.exactCounter(time),
                   flags(isIllegal ? std::vector<int>{0} : std::vector<int>{}, 10)});
    }
    return withEpoch(table);
}

FitsTable timePackets(const SimulatedClock& clock, const std::vector<double>& times) {
    FitsTable table("TIME_PACKETS", {{"S_TIME", "1D", "s"}, {"L32TI", "1D"}});
    for (double time : times) table.row({time, clock.exactCounter(time)});
    // times must not be empty, as its first and last entries are read here.
    table.key("TSTART", times.front()).key("LTISTART", clock.exactCounter(times.front()));
    return table.key("TSTOP", times.back()).key("LTISTOP", clock.exactCounter(times.back()));
}

std::vector<double> evenTimes(double first, double last, double step) {
    std::vector<double> times;
    // Multiplying the step instead of adding it up keeps rounding errors from growing.
    for (int i = 0; first + i * step <= last; ++i) times.push_back(first + i * step);
    return times;
}

std::vector<double> flags(const std::vector<int>& set, size_t count) {
    std::vector<double> bits(count);
    // at throws for a bit outside count instead of writing past the end.
    for (int bit : set) bits.at(bit) = 1;
    return bits;
}

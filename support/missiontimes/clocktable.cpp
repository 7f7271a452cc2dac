/*
 * Turns readings of a wrapping counter into mission times. findReading picks the table row whose
 * round suits the rough time, and timeOfReading then interpolates from that row, so the two are
 * called in this order. The other two functions shift a reading by whole rounds.
 */
#include "clocktable.h"

#include <cmath>
#include <stdexcept>

using qormission::timfile::isTimStatusIllegal;

// With a round of 100, a reading of 5 and a reference of 290, 2.85 rounds to 3 and the result is
// 305.
double missiontimes::bringNear(double reading, double reference, double round) {
    return reading + round * std::round((reference - reading) / round);
}

double missiontimes::withinRound(double reading) {
    const double rest = reading - counterRound * std::floor(reading / counterRound);
    return rest < counterRound ? rest : 0;  // barely below 0 it rounds up to a whole round
}

missiontimes::ClockInterval missiontimes::findReading(qormission::timfile::TimFileData& clock,
                                                      double roughTime, double reading,
                                                      double highest, qormath::IndexType& hint) {
    if (clock.time.size() < 2) throw std::runtime_error("the clock table has fewer than two rows");
    ClockInterval found{};
    found.row =
        qormath::search_sawY2X(roughTime, reading, highest, clock.time.data(), clock.l32ti.data(),
                               clock.time.size(), 0.5, found.extrapolated, hint);
    // Set only after the search has returned, so a search that throws leaves the caller's hint
    // alone.
    hint = found.row;
    // The interpolation rests on both rows, so one bad row spoils the interval.
    found.usable = !isTimStatusIllegal(clock.status[found.row].data()) &&
                   !isTimStatusIllegal(clock.status[found.row + 1].data());
    return found;
}

double missiontimes::timeOfReading(qormission::timfile::TimFileData& clock, qormath::IndexType row,
                                   double reading, int interpolationType) {
    return qormath::interpolate_sawY2X(reading, clock.time.data(), clock.l32ti.data(),
                                       clock.time.size(), interpolationType, row);
}

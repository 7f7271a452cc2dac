/*
 * Describes a clock by closed formulas, from time to temperature to frequency, and samples them
 * into housekeeping tables. A test can so compare a program's result with the exact law.
 */
#include "driftingclock.h"

#include <cmath>

#include "clocktables.h"

namespace {
constexpr double meanTemperature = 20, swing = 5;
constexpr double angularSpeed = 2 * M_PI / 40000;
constexpr double meanFrequency = 64, changePerDegree = 64e-6;
}  // namespace

double DriftingClock::temperature(double time) {
    return meanTemperature + swing * std::sin(angularSpeed * time);
}

double DriftingClock::frequency(double temperature) {
    return meanFrequency + changePerDegree * (temperature - meanTemperature);
}

// The integral of the frequency from time 0. The sine in the temperature becomes 1 - cos, so the
// drift is 0 at time 0 and greatest after half a period, about 4.07 ticks at 20,000 s.
double DriftingClock::counter(double time) const {
    const double drift =
        changePerDegree * swing / angularSpeed * (1 - std::cos(angularSpeed * time));
    return counterAtZero + meanFrequency * time + drift;
}

FitsTable quartzHousekeeping(const std::vector<double>& times) {
    const double offset = 1000, period = 2;
    FitsTable table("HK_QUARTZ",
                    {{"QUARTZ_L32TI", "1J"}, {"QUARTZ_U32TI", "1J"}, {"QUARTZ_CLOCK", "1D"}});
    // A reader gets time and frequency back by subtracting GPSOFFET and dividing by PERIODCL: for
    // time 0 the row holds 1000 and 128.
    for (double time : times)
        table.row({0, time + offset,
                   period * DriftingClock::frequency(DriftingClock::temperature(time))});
    table.key("SMUUNIT", "A").key("DATE-OBS", "2014-01-01T00:00:00");
    table.key("GPSOFFET", offset).key("PERIODCL", period);
    return withEpoch(table);
}

FitsTable temperatureHousekeeping(const std::vector<double>& times) {
    FitsTable table("HK_HCE", {{"S_TIME", "1D", "s"}, {"TEMPERATURE", "1D"}});
    for (double time : times) table.row({time, DriftingClock::temperature(time)});
    return table;
}

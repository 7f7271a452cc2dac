/*
 * Converts between calendar dates or Modified Julian Dates and mission time, the seconds since an
 * epoch with leap seconds counted. Both directions walk the rising rows of kelvaro::leapSeconds,
 * and the way back calls the forward conversion to place each row on the mission scale. The result
 * is 0, or the size of the step when the moment falls into a changed second.
 */
#include <cmath>
#include <limits>

#include "arithmetic/day.h"
#include "atmissiontime.h"
#include "leapseconds.h"

namespace {

/// Far beyond any date, but few enough that their days still fit into the record.
constexpr double mostSeconds = 1e14;

/// The moment so many seconds after a date without leap seconds in between.
void addSeconds(double seconds, double fraction, AtTimeD* time) {
    // Written as a negation so that NaN is caught along with numbers too large for the casts
    // below.
    if (!(std::fabs(seconds) < mostSeconds)) {
        atMJDateD(std::numeric_limits<double>::quiet_NaN(), time);
        return;
    }
    // Rounding down keeps the rest within the day: -1 second becomes day -1 and second 86399.
    const double days = std::floor(seconds / day::seconds);
    time->day += static_cast<int>(days);
    time->second += static_cast<int>(seconds - day::seconds * days);
    time->fraction = fraction;
    atReformatAtTimeD(time);
}

}  // namespace

int atAtTimeDToMission(double epoch, const AtTimeD* time, double* mission) {
    const auto& rows = kelvaro::leapSeconds();
    const AtTimeD midnight{time->year, time->month, time->day, 0, 0, 0, 0};
    double day = 0;
    atMJulianD(&midnight, &day);
    const double start = day::seconds * (day - epoch);
    const double second = time->hour * 3600. + time->minute * 60. + time->second;
    double steps = 0;
    for (const AtLeapSecRow& row : rows) {
        const auto firstDay = static_cast<double>(row.mjd);
        if (firstDay <= epoch) continue;
        if (firstDay == day + 1) {
            // With a step of -1, 23:59:59 doesn't exist and gets the mission time of the midnight
            // after it.
            if (row.step < 0 && second >= day::seconds + row.step) {
                *mission = start + day::seconds + row.step + steps;
                return row.step;
            }
            // Second 86400, written 23:59:60, is the added one. The cap holds later seconds to it.
            if (row.step > 0 && second > day::seconds - 1) {
                *mission =
                    start + time->fraction + steps + std::fmin(second, day::seconds - 1 + row.step);
                return row.step;
            }
        } else if (firstDay <= day) {
            steps += row.step;
        }
    }
    *mission = start + time->fraction + (second + steps);
    return 0;
}

int atMissionToAtTimeD(double epoch, double mission, AtTimeD* time) {
    const auto& rows = kelvaro::leapSeconds();
    if (mission <= 0) {
        atMJDateD(epoch, time);
        time->fraction += mission;
        return atReformatAtTimeD(time);
    }
    const double seconds = std::floor(mission), fraction = mission - seconds;
    std::size_t base = 0;  // the last row before the time, or else the first one
    // base trails next by one, so a break leaves it at the row before.
    for (std::size_t next = 0; next < rows.size(); base = next++) {
        const AtLeapSecRow& row = rows[next];
        if (static_cast<double>(row.mjd) < epoch) continue;
        double start = 0;
        atAtTimeDToMission(epoch, &row.date, &start);
        if (start == mission) {
            *time = row.date;
            return 0;
        }
        if (start < mission) continue;
        // The added second begins here. With start 100 and step 1, mission 99.5 gives 23:59:59
        // after the reformat, then 23:59:60.5; adding the step earlier would let the reformat
        // carry it away.
        const double changed = start - row.step;
        if (!(seconds >= changed)) break;
        *time = row.date;
        time->second -= row.step;
        atReformatAtTimeD(time);
        time->fraction = fraction;
        time->second += static_cast<int>(seconds - changed) + row.step;
        return row.step;
    }
    double start = 0;
    atAtTimeDToMission(epoch, &rows[base].date, &start);
    // Before the first row its step hasn't happened yet: with start 100 and step 1, mission 50
    // lies 49 seconds before that midnight.
    if (start > mission) start -= rows[base].step;
    *time = rows[base].date;
    addSeconds(seconds - start, fraction, time);
    return 0;
}

int atMJDToMission(double epoch, double mjd, double* mission) {
    AtTimeD time;
    atMJDateD(mjd, &time);
    return atAtTimeDToMission(epoch, &time, mission);
}

int atMissionToMJD(double epoch, double mission, double* mjd) {
    AtTimeD time;
    const int step = atMissionToAtTimeD(epoch, mission, &time);
    // An MJD has no room for an added second, so all its moments share one value and the returned
    // step marks them.
    if (step > 0) {
        time.second = 60;
        time.fraction = 0;
    }
    atMJulianD(&time, mjd);
    return step;
}

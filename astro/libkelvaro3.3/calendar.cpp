/*
 * Turns calendar records into Modified Julian Dates and back, normalises and prints them, and
 * finds the sidereal time. Dates pass through a 64-bit day count: dayOfDate makes it from year,
 * month and day, and setDate turns it back. Both shift the year by whole 400-year cycles, because
 * a std::chrono year can't hold the full 32-bit range. The functions for AtTime widen the record
 * to AtTimeD, or narrow the result, and leave the work to their AtTimeD counterparts.
 */
#include <chrono>
#include <cmath>
#include <cstdint>
#include <cstdio>
#include <limits>

#include "arithmetic/angles.h"
#include "attime.h"

namespace {

namespace chrono = std::chrono;

constexpr double notANumber = std::numeric_limits<double>::quiet_NaN();
constexpr std::int64_t secondsPerDay = 86400;
constexpr std::int64_t daysPerCycle = 146097;  // of 400 years, after which the calendar repeats
// The first of January 2000, where cycle 5 begins, since 2000 is 5 * 400.
constexpr std::int64_t mjdOf2000 = 51544;
/// Days from MJD 0 that a record's 32-bit year can hold, with room for its other fields.
constexpr double farthestDay = 7.8e11;

// Rounds towards minus infinity, where the plain division rounds towards 0: -1 by 12 gives 0 - 1 =
// -1. The divisor must be positive.
std::int64_t dividedDown(std::int64_t value, std::int64_t divisor) {
    return value / divisor - (value % divisor < 0);
}

/// The MJD of a date whose month and day may lie outside their ranges.
std::int64_t dayOfDate(std::int64_t year, std::int64_t month, std::int64_t day) {
    // Month 0 gives -1 here, so it becomes month 12 of the year before; month 13 becomes month 1
    // of the next. The year must go first, as it needs the month still unchanged.
    year += dividedDown(month - 1, 12);
    month -= 12 * dividedDown(month - 1, 12);
    const std::int64_t cycle = dividedDown(year, 400);
    // The year lies between 2000 and 2399 and the day is the first, so the date exists whatever
    // day was asked for.
    const chrono::year_month_day first{chrono::year(2000 + static_cast<int>(year - 400 * cycle)),
                                       chrono::month(static_cast<unsigned>(month)), chrono::day(1)};
    const auto daysIntoCycle =
        chrono::sys_days(first) - chrono::sys_days(chrono::year(2000) / chrono::January / 1);
    // The day is added as a plain number, which lets day 0 fall on the last of the month before.
    // For 1858-11-17, cycle 4 and the year 2258 give 51544 - 146097 + 94537 + 16 = 0.
    return mjdOf2000 + (cycle - 5) * daysPerCycle + daysIntoCycle.count() + day - 1;
}

// The reverse of dayOfDate; it leaves the time of day alone.
void setDate(std::int64_t mjd, AtTimeD& time) {
    const std::int64_t cycle = dividedDown(mjd - mjdOf2000, daysPerCycle);
    const auto daysIntoCycle = static_cast<int>(mjd - mjdOf2000 - cycle * daysPerCycle);
    const chrono::year_month_day date(chrono::sys_days(chrono::year(2000) / chrono::January / 1) +
                                      chrono::days(daysIntoCycle));
    time.year = static_cast<int>(int(date.year()) + 400 * cycle);
    time.month = static_cast<int>(unsigned(date.month()));
    time.day = static_cast<int>(unsigned(date.day()));
}

/// A value as a whole number and a fraction from 0 up to but not including 1.
struct Split {
    // Rounding down keeps the fraction positive for negative values too: -0.25 becomes -1 and
    // 0.75.
    double whole, fraction;
    explicit Split(double value) : whole(std::floor(value)), fraction(value - whole) {
        // Barely below a whole number the difference rounds up to 1.
        if (fraction >= 1) {
            ++whole;
            fraction = 0;
        }
    }
};

int writeText(const char* format, int yearModulus, int usualLength, const AtTimeD& time,
              char* text) {
    // fmin and fmax pass over a NaN, so such a fraction prints as 999999, and the bounds keep the
    // conversion to int defined.
    const double microseconds = std::fmin(time.fraction * 1e6, 999999);
    const int length =
        std::sprintf(text, format, time.year % yearModulus, time.month, time.day, time.hour,
                     time.minute, time.second, static_cast<int>(std::fmax(microseconds, -1e9)));
    // sprintf doesn't count the closing zero, so the usual length is one less than the bytes
    // needed.
    return length == usualLength ? 0 : length;
}

}  // namespace

int atAtTimeDToAtTime(const AtTimeD* from, AtTime* to) {
    auto msec = static_cast<float>(from->fraction * 1000);
    // A float may round what is barely below a whole second up to it.
    if (msec >= 1000 && from->fraction < 1) msec = std::nextafter(1000.F, 0.F);
    *to = {from->year, from->month, from->day, from->hour, from->minute, from->second, msec};
    return 0;
}

int atAtTimeToAtTimeD(const AtTime* from, AtTimeD* to) {
    *to = {from->year,
           from->month,
           from->day,
           from->hour,
           from->minute,
           from->second,
           static_cast<double>(from->msec) / 1000};
    return 0;
}

int atReformatAtTimeD(AtTimeD* time) {
    // False for NaN as well; the limit also keeps the whole seconds within 64 bits.
    const bool fits = std::fabs(time->fraction) < farthestDay * secondsPerDay;
    const Split second(fits ? time->fraction : 0);
    // The 64-bit factors keep large hours and minutes from overflowing an int.
    const std::int64_t seconds = std::int64_t{3600} * time->hour + std::int64_t{60} * time->minute +
                                 time->second + static_cast<std::int64_t>(second.whole);
    // At second -1 of a day this gives -1 day and second 86399, thus 23:59:59 of the day before.
    const std::int64_t days = dividedDown(seconds, secondsPerDay);
    const auto secondOfDay = static_cast<int>(seconds - days * secondsPerDay);
    setDate(dayOfDate(time->year, time->month, time->day) + days, *time);
    time->hour = secondOfDay / 3600;
    time->minute = secondOfDay / 60 % 60;
    time->second = secondOfDay % 60;
    time->fraction = fits ? second.fraction : notANumber;
    return 0;
}

int atReformatAtTime(AtTime* time) {
    AtTimeD precise;
    atAtTimeToAtTimeD(time, &precise);
    atReformatAtTimeD(&precise);
    return atAtTimeDToAtTime(&precise, time);
}

// Normalises a copy, so the caller's record stays as it was. A fraction of NaN makes the result
// NaN.
int atMJulianD(const AtTimeD* time, double* mjd) {
    AtTimeD normal = *time;
    atReformatAtTimeD(&normal);
    const double minutes = normal.minute + (normal.second + normal.fraction) / 60;
    *mjd = static_cast<double>(dayOfDate(normal.year, normal.month, normal.day)) +
           (normal.hour + minutes / 60) / 24;
    return 0;
}

int atMJulian(const AtTime* time, double* mjd) {
    AtTimeD precise;
    atAtTimeToAtTimeD(time, &precise);
    return atMJulianD(&precise, mjd);
}

int atMJDateD(double mjd, AtTimeD* time) {
    // Written as a negation so that NaN, which fails any comparison, ends up here too.
    if (!(std::fabs(mjd) < farthestDay)) {
        *time = {1858, 11, 17, 0, 0, 0, notANumber};
        return 0;
    }
    const Split day(mjd);
    setDate(static_cast<std::int64_t>(day.whole), *time);
    // Each step takes the whole part off and scales up the rest: a fraction of 0.53125 is 12.75
    // hours, then 45 minutes and 0 seconds.
    const double hours = 24 * day.fraction;
    time->hour = static_cast<int>(hours);
    const double minutes = 60 * (hours - time->hour);
    time->minute = static_cast<int>(minutes);
    const double seconds = 60 * (minutes - time->minute);
    time->second = static_cast<int>(seconds);
    time->fraction = seconds - time->second;
    return 0;
}

int atMJDate(double mjd, AtTime* time) {
    AtTimeD precise;
    atMJDateD(mjd, &precise);
    return atAtTimeDToAtTime(&precise, time);
}

int atCTimeD(const AtTimeD* time, char* text) {
    return writeText("%02d/%02d/%02d %02d:%02d:%02d.%06d", 100, 24, *time, text);
}

int atCTimeD2(const AtTimeD* time, char* text) {
    return writeText("%04d/%02d/%02d %02d:%02d:%02d.%06d", 10000, 26, *time, text);
}

int atCTime(const AtTime* time, char* text) {
    AtTimeD precise;
    atAtTimeToAtTimeD(time, &precise);
    return atCTimeD(&precise, text);
}

int atCTime2(const AtTime* time, char* text) {
    AtTimeD precise;
    atAtTimeToAtTimeD(time, &precise);
    return atCTimeD2(&precise, text);
}

int atSidereal(double mjd, double* angle) {
    // The IAU 1982 expression for 0 h, in hours, with the turn since then.
    const double midnight = std::floor(mjd);
    // Julian centuries from noon of 1 January 2000. At MJD 51544 t is -0.5 / 36525, which gives
    // about 6.66452 hours, or 99.9678 degrees.
    const double t = (midnight - 51544.5) / 36525;
    const double hours =
        6.697374558333333 +
        t * (2400.0513369072223 + t * (2.5862222222222222e-05 - 1.7222222222222222e-09 * t));
    const double minutes = (mjd - midnight) * 24 * 60;
    *angle = angles::wrapped(15 * hours + 0.25068447 * minutes, 360) * angles::radiansPerDegree;
    return 0;
}

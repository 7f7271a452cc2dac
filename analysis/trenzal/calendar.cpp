/*
 * Converts between calendar dates and Julian days by way of the chrono library's count of days
 * since 1970. NormUTC goes to a modified Julian day and back, which carries fields that are out of
 * range. The two parsers fill a broken-down time and normalize it the same way.
 */
#include "calendar.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <iterator>
#include <string_view>

#include "arithmetic/day.h"

using namespace std::chrono;

namespace {

// The first is 1 January 1970 as a modified Julian day; with the second added it is Julian day
// 2440587.5.
constexpr double mjdOfUnixEpoch = 40587, jdOfMjd = 2400000.5;

constexpr std::string_view monthNames[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                           "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};

/// Days and seconds were given as they may be, the rest is unknown.
void finish(std::tm& time) {
    // NormUTC sets neither of these two, so they are still -1 for the caller.
    time.tm_wday = time.tm_yday = -1;
    time.tm_isdst = 0;
    NormUTC(&time);
}

}  // namespace

double Julday(unsigned month, unsigned year, double day) {
    return ModJulday(month, year, day) + jdOfMjd;
}

double ModJulday(unsigned month, unsigned year, double day) {
    // Adding months to January lets the month run over: month 13 of 2000 is January 2001, and
    // month 0 is the December before.
    const year_month inMonth = std::chrono::year(int(year)) / January + months(int(month) - 1);
    // Only the first of the month goes through the calendar and the day is added as a number, so
    // fractions and days past the month's end work: 31 June is 1 July.
    return mjdOfUnixEpoch + sys_days(inMonth / 1).time_since_epoch().count() + (day - 1);
}

double ModJulday2(std::tm t, double fraction) {
    const double seconds = 3600.0 * t.tm_hour + 60.0 * t.tm_min + t.tm_sec + fraction;
    return ModJulday(t.tm_mon + 1, t.tm_year + 1900, t.tm_mday + seconds / day::seconds);
}

void ModJulday2Inv(std::tm* t, double* fraction, double mjd) {
    // Rounding down, not towards zero, keeps the time of day positive: -0.25 is day -1 at 18
    // hours.
    const double day = std::floor(mjd);
    double seconds = 0;
    *fraction = std::modf(day::seconds * (mjd - day), &seconds);
    const hh_mm_ss time{std::chrono::seconds(int(seconds))};
    const year_month_day date(sys_days(days(int(day - mjdOfUnixEpoch))));
    t->tm_year = int(date.year()) - 1900;
    t->tm_mon = int(unsigned(date.month())) - 1;
    t->tm_mday = int(unsigned(date.day()));
    t->tm_hour = int(time.hours().count());
    t->tm_min = int(time.minutes().count());
    t->tm_sec = int(time.seconds().count());
    t->tm_isdst = 0;
}

void NormUTC(std::tm* t) {
    // With half a second more, cutting the fraction rounds.
    double fraction = 0;
    // 23:59:61 is 86401.5 seconds with the half, which leaves 00:00:01 on the next day.
    ModJulday2Inv(t, &fraction, ModJulday2(*t, 0.5));
}

int Asctime2tmstruct(const char* text, std::tm* t) {
    char month[4] = "";
    unsigned day = 0, hours = 0, minutes = 0, seconds = 0, year = 0;
    // The weekday is skipped and not counted, so six conversions remain; it isn't compared with
    // the date.
    if (std::sscanf(text, "%*3s %3s %3u %2u:%2u:%2u %4u", month, &day, &hours, &minutes, &seconds,
                    &year) < 6)
        return -1;
    // Upper and lower case matter: "Jun" gives month 5, "JUN" is refused. Up to here *t is
    // unchanged.
    const auto* name = std::ranges::find(monthNames, month);
    if (name == std::end(monthNames)) return -1;
    t->tm_year = int(year) - 1900;
    t->tm_mon = int(name - monthNames);
    t->tm_mday = int(day);
    t->tm_hour = int(hours);
    t->tm_min = int(minutes);
    t->tm_sec = int(seconds);
    finish(*t);
    return 0;
}

int Asctime2tmstruct2(const char* text, std::tm* t) {
    // Reads straight into *t, so after a return of -1 some fields may have changed. The year is
    // used as it stands, since tm_year counts from 1900: 93 is 1993.
    if (std::sscanf(text, "%2d/%2d/%2d %2d:%2d:%2d", &t->tm_mday, &t->tm_mon, &t->tm_year,
                    &t->tm_hour, &t->tm_min, &t->tm_sec) < 6)
        return -1;
    --t->tm_mon;
    finish(*t);
    return 0;
}

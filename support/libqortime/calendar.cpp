/*
 * Does the calendar arithmetic beneath the date and time code: dates to day counts and back,
 * numbers into whole and fraction, and days of the year into months. The day counts start at
 * mjdZero and rest on std::chrono, while the functions for months and seconds work on plain
 * numbers.
 */
#include "calendar.h"

#include <algorithm>
#include <chrono>
#include <cmath>

#include "libqorlog_1.0/report.h"
#include "qortime.h"

using qorlog::fail;

namespace qortime {
namespace {

using std::chrono::days;
using std::chrono::sys_days;
using std::chrono::year_month_day;
using namespace std::chrono_literals;

constexpr sys_days mjdZero = 1858y / 11 / 17;

}  // namespace

// Counting from the first of the month lets the day run over: 31 April becomes 1 May.
long dayOfDate(const Date& date) {
    const std::chrono::year year(static_cast<int>(date.year));
    const std::chrono::month month(static_cast<unsigned>(date.month));
    return (sys_days(year / month / 1) - mjdZero).count() + date.day - 1;
}

Date dateOfDay(long mjd) {
    // Both limits lie one day outside the years 1 to 9999, so a clamped result still shows the
    // caller a year out of range.
    constexpr long first = (sys_days(0y / 12 / 31) - mjdZero).count();
    constexpr long last = (sys_days(10000y / 1 / 1) - mjdZero).count();
    const year_month_day date(mjdZero + days(std::clamp(mjd, first, last)));
    return {int(date.year()), unsigned(date.month()), unsigned(date.day())};
}

SplitNumber split(double value, std::source_location where) {
    constexpr double limit = 1e15;  // above it a double has no fraction worth the name
    // Written as a negation so that NaN, which fails every comparison, is refused too.
    if (!(std::abs(value) < limit)) fail(joined("time value out of range: ", value), where);
    const double whole = std::trunc(value);
    return {static_cast<long>(whole), value - whole};
}

SplitNumber carried(long whole, double fraction) {
    // Rounding down makes a negative fraction borrow from the whole: 5 and -0.25 become 4 and
    // 0.75.
    const double carry = std::floor(fraction);
    whole += static_cast<long>(carry);
    // Barely below 0 the difference rounds up to 1.
    return fraction - carry < 1 ? SplitNumber{whole, fraction - carry} : SplitNumber{whole + 1, 0};
}

bool isLeapYear(long year) { return year % 400 == 0 || (year % 4 == 0 && year % 100 != 0); }

long daysInMonth(long month) {
    if (month == 2) return 28;
    return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

long daysInMonth(long month, long year) {
    return daysInMonth(month) + (month == 2 && isLeapYear(year) ? 1 : 0);
}

// 90061 seconds give 1 second, 1 minute, 1 hour and 1 day.
void secondsBreakUp(long seconds, long& second, long& minute, long& hour, long& day) {
    second = seconds % 60;
    minute = seconds / 60 % 60;
    hour = seconds / 3600 % 24;
    day = seconds / secondsPerDay;
}

// Adds the lengths of the months before: 1 March 2024 is 1 + 31 + 29 = 61.
long convertMonthAndDayIntoDayNumber(long month, long day, long year, long& dayNumber) {
    dayNumber = day;
    for (long earlier = 1; earlier < month; ++earlier) dayNumber += daysInMonth(earlier, year);
    return dayNumber;
}

void convertDayNumberIntoMonthAndDay(long dayNumber, long year, long& month, long& day) {
    // Takes off whole months while the rest exceeds the current one: day 61 of 2024 leaves 61 - 31
    // - 29 = 1 in month 3.
    long rest = dayNumber, current = 1;
    for (; current <= 12 && rest > daysInMonth(current, year); ++current)
        rest -= daysInMonth(current, year);
    if (rest > 31) fail("too many days in year");
    month = current;
    day = rest;
}

}  // namespace qortime

/*
 * Keeps a moment as calendar fields and a subsecond, and reads, compares, prints and moves it. The
 * constructors that take arguments and the other forms of set() end in the set() with seven
 * numbers, which checks every value before it stores the first. Arithmetic passes through
 * moveBy(), which turns the date into a day count and the time into seconds, adds, and turns them
 * back. A second of 60, for a leap second, can be stored, but moveBy() carries it into the next
 * minute, so some methods go around it.
 */
#include <cmath>
#include <iomanip>
#include <sstream>
#include <tuple>

#include "calendar.h"
#include "libqorlog_1.0/report.h"
#include "qortime.h"

using qorlog::fail;

namespace qortime {
namespace {

constexpr char defaultEpoch[] = "1980-01-06T00:00:00";

std::string padded(long value, int width) {
    std::ostringstream text;
    text << std::setfill('0') << std::setw(width) << value;
    return text.str();
}

// The location is handed in, so that the report names the caller and not this helper.
void requireRange(const char* what, long value, long lowest, long highest,
                  std::source_location where) {
    if (value < lowest || value > highest)
        fail(joined(what, " value out of range: ", value), where);
}

Date dateOf(const QorDateTime& t) { return {t.year(), t.month(), t.day()}; }

}  // namespace

// The static is made by the constructor that takes a string, so making it doesn't come back here.
QorDateTime::QorDateTime() {
    // Conversions make such values for every event, so the text is read only once.
    static const QorDateTime epoch(defaultEpoch);
    *this = epoch;
}
QorDateTime::QorDateTime(long year, long month, long day, long hour, long minute, long second,
                         double subsecond) {
    set(year, month, day, hour, minute, second, subsecond);
}
QorDateTime::QorDateTime(const std::string& date, const std::string& time) { set(date, time); }
QorDateTime::QorDateTime(const std::string& dateTime) { set(dateTime); }
QorDateTime::QorDateTime(long date, long time, double subsecond) { set(date, time, subsecond); }

// Hour 24, minute 60 and second 60 pass and are stored as given; a later moveBy() turns them into
// the usual form.
void QorDateTime::set(long year, long month, long day, long hour, long minute, long second,
                      double subsecond) {
    const auto here = std::source_location::current();
    requireRange("month", month, 1, 12, here);
    requireRange("day", day, 1, 31, here);
    requireRange("hour", hour, 0, 24, here);
    requireRange("minute", minute, 0, 60, here);
    requireRange("second", second, 0, 60, here);
    // The negation refuses NaN as well.
    if (!(subsecond >= 0 && subsecond < 1))
        fail(joined("subsecond value out of range: ", subsecond));
    if (year < firstYear) fail(joined("times before ", firstYear, "-1-1 not supported"));
    if (year > lastYear) fail(joined("times after the year ", lastYear, " not supported"));
    fields_.tm_year = static_cast<int>(year - 1900);
    fields_.tm_mon = static_cast<int>(month - 1);
    fields_.tm_mday = static_cast<int>(day);
    fields_.tm_hour = static_cast<int>(hour);
    fields_.tm_min = static_cast<int>(minute);
    fields_.tm_sec = static_cast<int>(second);
    subsecond_ = subsecond;
}

void QorDateTime::set(const std::string& date, const std::string& time) {
    long year, month, day, hour, minute;
    double seconds;
    parseDateString(date, year, month, day);
    parseTimeString(time, hour, minute, seconds);
    // Seconds of 12.75 are stored as second 12 and subsecond 0.75.
    const auto [second, subsecond] = split(seconds);
    set(year, month, day, hour, minute, second, subsecond);
}

void QorDateTime::set(const std::string& dateTime) {
    long year, month, day, hour, minute;
    double seconds;
    parseDateTimeString(dateTime, year, month, day, hour, minute, seconds);
    const auto [second, subsecond] = split(seconds);
    set(year, month, day, hour, minute, second, subsecond);
}

// Takes the digits apart: 20240229 and 134501 become 2024, 2, 29 and 13, 45, 1.
void QorDateTime::set(long date, long time, double subsecond) {
    set(date / 10000, date % 10000 / 100, date % 100, time / 10000, time % 10000 / 100, time % 100,
        subsecond);
}

long QorDateTime::year() const { return 1900L + fields_.tm_year; }
long QorDateTime::month() const { return fields_.tm_mon + 1L; }
long QorDateTime::day() const { return fields_.tm_mday; }
long QorDateTime::hour() const { return fields_.tm_hour; }
long QorDateTime::minute() const { return fields_.tm_min; }
long QorDateTime::second() const { return fields_.tm_sec; }
double QorDateTime::subsecond() const { return subsecond_; }

// Counts the current day too, so 1 January gives 1 and, below, 31 December has 0 days left.
long QorDateTime::daysInYear() const {
    long dayNumber;
    return convertMonthAndDayIntoDayNumber(month(), day(), year(), dayNumber);
}

long QorDateTime::daysLeftInYear() const { return (isLeapYear(year()) ? 366 : 365) - daysInYear(); }

// Compares the fields as they are written, so 24:00:00 is not equal to 00:00:00 of the next day,
// though moveBy() would make them the same.
int QorDateTime::compare(const QorDateTime& other) const {
    const auto fields = [](const QorDateTime& t) {
        return std::tuple(t.getDateAsInt(), t.getTimeAsInt(), t.subsecond_);
    };
    if (fields(*this) == fields(other)) return 0;
    return fields(*this) < fields(other) ? -1 : 1;
}

long QorDateTime::getDateAsInt() const { return year() * 10000 + month() * 100 + day(); }
long QorDateTime::getTimeAsInt() const { return hour() * 10000 + minute() * 100 + second(); }

long QorDateTime::getSubsecondAsInt(int digits) const {
    // 10^18 still fits into a long of 64 bits, 10^19 doesn't.
    if (digits > 18) fail(joined("more than 18 digits asked for: ", digits));
    const double unitsPerSecond = std::pow(10, digits);
    const long units = static_cast<long>(std::floor(0.5 + subsecond_ * unitsPerSecond));
    // Rounding up to a full second would need a digit more and a carry into the seconds. With
    // three digits 0.9996 gives 1000 units, which is cut to 999.
    return units == static_cast<long>(unitsPerSecond) ? units - 1 : units;
}

std::string QorDateTime::getDateAsStr() const {
    return padded(year(), 4) + "-" + padded(month(), 2) + "-" + padded(day(), 2);
}

std::string QorDateTime::getTimeAsStr(int digits) const {
    const std::string time =
        padded(hour(), 2) + ":" + padded(minute(), 2) + ":" + padded(second(), 2);
    // The padding keeps leading zeros: 0.05 with three digits is 050, not 50.
    return digits > 0 ? time + "." + padded(getSubsecondAsInt(digits), digits) : time;
}

std::string QorDateTime::getDateTimeAsStr(int digits) const {
    return getDateAsStr() + "T" + getTimeAsStr(digits);
}

/// By any number of seconds and a fraction between -1 and 1.
void QorDateTime::moveBy(long seconds, double fraction) {
    // The sum lies between -1 and 2, so the carry is -1, 0 or 1 second.
    const double sum = subsecond_ + fraction;
    const double carry = std::floor(sum);
    const long total =
        (hour() * 60 + minute()) * 60 + second() + seconds + static_cast<long>(carry);
    // Division truncates towards zero, but a time before midnight belongs to the day before. For
    // -1 this gives 0 / 86400 - 1 = -1, and for -86400 it gives -1 as well, not -2.
    const long days = total >= 0 ? total / secondsPerDay : (total + 1) / secondsPerDay - 1;
    const Date date = dateOfDay(dayOfDate(dateOf(*this)) + days);
    // dateOfDay() clamps far days to dates outside its range, so they are caught here. Below 1900
    // tm_year would be negative. Both checks come before the first write, so a failure leaves the
    // value unchanged.
    if (date.year < 1900) fail("subtraction results in negative time");
    if (date.year > lastYear) fail(joined("times after the year ", lastYear, " not supported"));

    // The days were rounded down, so the rest is from 0 to 86399.
    const int timeOfDay = static_cast<int>(total - days * secondsPerDay);
    fields_.tm_year = static_cast<int>(date.year - 1900);
    fields_.tm_mon = static_cast<int>(date.month - 1);
    fields_.tm_mday = static_cast<int>(date.day);
    fields_.tm_hour = timeOfDay / 3600;
    fields_.tm_min = timeOfDay / 60 % 60;
    fields_.tm_sec = timeOfDay % 60;
    subsecond_ = sum - carry;
    // For a sum barely below 0 the carry is -1, and sum + 1 can round to exactly 1.
    _adjustSubsecondNearZero();
}

void QorDateTime::_addSeconds(long seconds, double fraction) {
    // The sign is given by the method, so negative amounts are refused, and so is NaN by the
    // negated test.
    if (seconds < 0 || !(fraction >= 0)) fail("can only add positive seconds/subseconds");
    moveBy(seconds, fraction);
}

void QorDateTime::_subtractSeconds(long seconds, double fraction) {
    if (seconds < 0 || !(fraction >= 0)) fail("can only subtract positive seconds/subseconds");
    // 23:59:60.5 less 0.25 becomes 23:59:60.25 here, while moveBy() would turn it into 00:00:00.25
    // of the next day.
    if (seconds == 0 && fraction <= subsecond_)
        subsecond_ -= fraction;  // stays within a leap second
    else
        moveBy(-seconds, -fraction);
}

// Adds without a carry, the way to get from 23:59:59 to 23:59:60, which moveBy() can't produce.
void QorDateTime::_addOneSecondForce() { ++fields_.tm_sec; }

/// Rounding may have left the subsecond at 1, or below 0.
void QorDateTime::_adjustSubsecondNearZero() {
    if (1 - subsecond_ <= 0) {
        // The subsecond must be 0 before the call, or moveBy() would carry it as a second of its
        // own and move by two. The call returns to this method once more, which then finds nothing
        // to do.
        subsecond_ = 0;
        _addSeconds(1, 0);
    }
    if (subsecond_ < 0) subsecond_ = 0;
}

// Seconds since the year began, with days of 86400 seconds. The fraction is optional and may be
// null.
long QorDateTime::_secIntoYear(double* fraction) const {
    if (fraction) *fraction = subsecond_;
    const long days = dayOfDate(dateOf(*this)) - dayOfDate({year(), 1, 1});
    return days * secondsPerDay + (hour() * 60 + minute()) * 60 + second();
}

long QorDateTime::_secLeftInYear(double* fraction) const {
    // The fraction counts towards the end of the year, so a full second is given up for it: at
    // 23:59:58.25 on 31 December the 2 seconds become 1 and 0.75. Without a place for the fraction
    // the 2 is returned as it is.
    const long left = (isLeapYear(year()) ? 366 : 365) * secondsPerDay - _secIntoYear(nullptr);
    if (!fraction || subsecond_ == 0) {
        if (fraction) *fraction = 0;
        return left;
    }
    *fraction = 1 - subsecond_;
    return left - 1;
}

}  // namespace qortime

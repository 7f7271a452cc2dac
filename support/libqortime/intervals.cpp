/*
 * Counts the seconds between two times, with or without leap seconds, and splits a difference into
 * calendar units. The plain counts come from day numbers and times of day; the UTC forms add the
 * table's entries that fall in between. Date-times look these up by yyyymmdd and MJDs by day
 * number, so both maps of a table must hold the same entries. An empty table is a failure, not a
 * count of zero.
 */
#include <limits>

#include "calendar.h"
#include "libqorlog_1.0/report.h"
#include "qortime.h"

using qorlog::fail;

namespace qortime {
namespace {

constexpr long offsetOf1972 = 10;  // TAI - UTC on 1 January
constexpr double mjdOf1972 = 41317;

/// The leap seconds with first < date <= last, dates being the table's keys.
template <typename Key>
long sumLeaps(const std::map<Key, int>& leaps, Key first, Key last,
              std::source_location where = std::source_location::current()) {
    // As a default argument, current() is evaluated at the call, so the failure names the calling
    // function.
    if (leaps.empty()) fail("no leap second data loaded!", where);
    long sum = 0;
    // upper_bound skips an entry dated first, as it counts already at that time. With last before
    // first the sum is 0.
    for (auto leap = leaps.upper_bound(first); leap != leaps.end() && leap->first <= last; ++leap)
        sum += leap->second;
    return sum;
}

int keyOf(const QorDateTime& t) { return static_cast<int>(t.getDateAsInt()); }

long giveParts(const SplitNumber& seconds, double* fraction) {
    if (fraction) *fraction = seconds.fraction;
    return seconds.whole;
}

}  // namespace

long numLeapSecInInterval(const QorDateTime& t1, const QorDateTime& t2,
                          leapsec::LeapSecTable& table) {
    return sumLeaps(table.leapsByDate, keyOf(t1), keyOf(t2)) +
           (t1.year() < firstYear ? offsetOf1972 : 0);
}

long numLeapSecInInterval(const QorMJDTime& t1, const QorMJDTime& t2,
                          leapsec::LeapSecTable& table) {
    return sumLeaps(table.leapsByMJD, t1.mjd(), t2.mjd()) +
           (t1.mjd() < mjdOf1972 ? offsetOf1972 : 0);
}

long numLeapSecBefore(const QorDateTime& t, leapsec::LeapSecTable& table) {
    return offsetOf1972 + sumLeaps(table.leapsByDate, 0, keyOf(t));
}

// The lower bound is lowest() because min() of a double is the smallest positive normal number.
long numLeapSecBefore(const QorMJDTime& t, leapsec::LeapSecTable& table) {
    return offsetOf1972 +
           sumLeaps(table.leapsByMJD, std::numeric_limits<double>::lowest(), t.mjd());
}

long numSecInInterval(const QorDateTime& t1, const QorDateTime& t2, double* fraction) {
    if (t1.compare(t2) > 0) fail("first time is larger than second");
    // The days between the two 1 Januaries bring both counts of seconds into the year onto one
    // origin.
    const long years = dayOfDate({t2.year(), 1, 1}) - dayOfDate({t1.year(), 1, 1});
    const long whole = years * secondsPerDay + t2._secIntoYear(nullptr) - t1._secIntoYear(nullptr);
    // From 0.75 to 2.25 s the parts are 2 and -0.5, which the carry makes 1 and 0.5.
    return giveParts(carried(whole, t2.subsecond() - t1.subsecond()), fraction);
}

long numSecInInterval(const QorMJDTime& t1, const QorMJDTime& t2, double* fraction) {
    if (t1.compare(t2) > 0) fail("first time is larger than second");
    const long days = t2.mjdi() - t1.mjdi();
    // The second argument can be many seconds, of either sign: from 0.75 to 0.25 of the next day
    // it is 86400 and -43200, together 43200.
    return giveParts(carried(days * secondsPerDay, (t2.mjdf() - t1.mjdf()) * secondsPerDay),
                     fraction);
}

// With an entry dated 20170101, 2016-12-31T00:00:00 to 2017-01-01T00:00:00 gives 86400 + 1 =
// 86401.
long numSecInUTCInterval(const QorDateTime& t1, const QorDateTime& t2, leapsec::LeapSecTable& table,
                         double* fraction) {
    return numSecInInterval(t1, t2, fraction) + numLeapSecInInterval(t1, t2, table);
}

long numSecInUTCInterval(const QorMJDTime& t1, const QorMJDTime& t2, leapsec::LeapSecTable& table,
                         double* fraction) {
    return numSecInInterval(t1, t2, fraction) + numLeapSecInInterval(t1, t2, table);
}

void getDeltaCalPieces(const QorDateTime& start, const QorDateTime& stop, int& years, int& months,
                       int& days, int& hours, int& minutes, int& seconds, double& fraction) {
    if (start.compare(stop) > 0) {
        qorlog::macro_trace();
        throw std::logic_error(
            qorlog::prepend("cannot decompose difference between calendar times; start <= stop",
                            qorlog::qualifiedName(std::source_location::current())));
    }
    const auto borrow = [](long& part, long size, long& larger) {
        if (part >= 0) return;
        part += size;
        --larger;
    };
    auto [second, subsecond] =
        carried(stop.second() - start.second(), stop.subsecond() - start.subsecond());
    long minute = stop.minute() - start.minute(), hour = stop.hour() - start.hour();
    long day = stop.day() - start.day();
    long month = 12 * (stop.year() - start.year()) + stop.month() - start.month();
    // Smallest unit first, since a borrow can push the next part below zero. 10:59:50 to 11:00:10
    // starts as 1 h, -59 min, -40 s and ends as 20 s.
    borrow(second, 60, minute);
    borrow(minute, 60, hour);
    borrow(hour, 24, day);
    // One month may not cover the deficit. From 31 January to 1 March 2015, day is -30; February
    // makes it -2, January 29, and no months remain.
    while (day < 0) {
        --month;
        // Counted from 0 for January of year 0, so that % 12 and / 12 give back month and year
        // even when the months run past December.
        const long monthsFromYearZero = 12 * start.year() + start.month() - 1 + month;
        day += daysInMonth(monthsFromYearZero % 12 + 1, monthsFromYearZero / 12);
    }
    years = static_cast<int>(month / 12);
    months = static_cast<int>(month % 12);
    days = static_cast<int>(day);
    hours = static_cast<int>(hour);
    minutes = static_cast<int>(minute);
    seconds = static_cast<int>(second);
    fraction = subsecond;
}

}  // namespace qortime

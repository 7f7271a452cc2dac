/*
 * Converts between mission time, UTC and TT, for calendar times and MJDs alike. Towards UTC, the
 * seconds are first added or subtracted as if there were no leap seconds, and takeLeapSeconds()
 * then removes those that the table counts; away from UTC, the count is added. Mission time needs
 * the leap seconds since its epoch, TT all of them with the initial 10. Between mission time and
 * TT no table is needed, as both run evenly.
 */
#include "calendar.h"
#include "qortime.h"

namespace qortime {
namespace {

// TT - TAI is 32.184 s; in two parts, so that whole seconds stay whole.
constexpr long ttOffset = 32;
constexpr double ttOffsetFraction = 0.184;

// A QorDateTime takes only positive amounts, so the sign selects the method.
void moveBy(QorDateTime& t, long seconds) {
    if (seconds >= 0)
        t._addSeconds(seconds, 0);
    else
        t._subtractSeconds(-seconds, 0);
}
void moveBy(QorMJDTime& t, long seconds) { t.addSeconds(static_cast<double>(seconds)); }

/// For a time in the last minute before a leap second; inside it this gives second 60.
void returnLeapSecond(QorDateTime& t) { t._addOneSecondForce(); }
void returnLeapSecond(QorMJDTime& t) { t.addSeconds(1); }

/// UTC from a calendar time that ran on through the leap seconds; leapsUpTo counts them.
template <typename Time, typename Count>
Time takeLeapSeconds(Time t, Count leapsUpTo) {
    const long leaps = leapsUpTo(t);
    moveBy(t, -leaps);
    // This may lead back across the latest leap second, which then must not count. With fewer than
    // 60 leap seconds in all, it leads to the minute before it at the furthest.
    const long tooMany = leaps - leapsUpTo(t);
    // With leap seconds in 2015 and 2017 and an epoch in 2014, 2017-01-01T00:00:01 has 2 and moves
    // to 23:59:59, where only 1 counts; the one too many is given back as 23:59:60. After a
    // removed second the difference is negative instead: a count of 11 leads to 23:59:59, where 12
    // count, so one more second is taken and 23:59:58 results.
    if (tooMany > 0)
        returnLeapSecond(t);
    else
        moveBy(t, tooMany);
    return t;
}

template <typename Time>
Time takeLeapSecondsSince(const Time& epoch, const Time& t, leapsec::LeapSecTable& table) {
    return takeLeapSeconds(
        t, [&](const Time& time) { return numLeapSecInInterval(epoch, time, table); });
}

template <typename Time>
Time takeAllLeapSeconds(const Time& tai, leapsec::LeapSecTable& table) {
    return takeLeapSeconds(tai, [&](const Time& time) { return numLeapSecBefore(time, table); });
}

template <typename Time>
double secondsInUTC(const Time& epoch, const Time& t, leapsec::LeapSecTable& table) {
    double fraction = 0;
    const long whole = numSecInUTCInterval(epoch, t, table, &fraction);
    return static_cast<double>(whole) + fraction;
}

}  // namespace

void convertMissionTimeToUTC(double seconds, const QorDateTime& epoch, leapsec::LeapSecTable& table,
                             QorDateTime& out) {
    // Worked out in a local time, so that out may be the same object as epoch, which is still
    // needed for the count.
    QorDateTime t;
    reformatSecondsAsDateTime(seconds, epoch, t);
    out = takeLeapSecondsSince(epoch, t, table);
}

void convertMissionTimeToUTC(double seconds, const QorMJDTime& epoch, leapsec::LeapSecTable& table,
                             QorMJDTime& out) {
    QorMJDTime t;
    reformatSecondsAsMJD(seconds, epoch, t);
    out = takeLeapSecondsSince(epoch, t, table);
}

double convertUTCToMissionTime(const QorDateTime& t, const QorDateTime& epoch,
                               leapsec::LeapSecTable& table, double& seconds) {
    return seconds = secondsInUTC(epoch, t, table);
}

double convertUTCToMissionTime(const QorMJDTime& t, const QorMJDTime& epoch,
                               leapsec::LeapSecTable& table, double& seconds) {
    return seconds = secondsInUTC(epoch, t, table);
}

void convertUTCToTT(const QorDateTime& t, leapsec::LeapSecTable& table, QorDateTime& out) {
    QorDateTime tt = t;
    // Counted at the UTC time before it is moved, so second 60 still gets the old count: 23:59:60
    // with 36 and the following midnight with 37 end up one second apart in TT.
    tt._addSeconds(numLeapSecBefore(t, table) + ttOffset, ttOffsetFraction);
    out = tt;
}

void convertUTCToTT(const QorMJDTime& t, leapsec::LeapSecTable& table, QorMJDTime& out) {
    // Goes through the calendar form and so inherits its limit: an MJD before 1972 throws.
    QorDateTime dateTime;
    reformatMJDAsDateTime(t, dateTime);
    // Input and output are the same object here, which works because the overload assigns out
    // last.
    convertUTCToTT(dateTime, table, dateTime);
    reformatDateTimeAsMJD(dateTime, out);
}

void convertTTToUTC(const QorDateTime& t, leapsec::LeapSecTable& table, QorDateTime& out) {
    QorDateTime tai = t;
    tai._subtractSeconds(ttOffset, ttOffsetFraction);
    out = takeAllLeapSeconds(tai, table);
}

void convertTTToUTC(const QorMJDTime& t, leapsec::LeapSecTable& table, QorMJDTime& out) {
    QorMJDTime tai = t;
    tai.subtractSeconds(ttOffset + ttOffsetFraction);
    out = takeAllLeapSeconds(tai, table);
}

void convertMissionTimeToTT(double seconds, const QorDateTime& epoch, QorDateTime& out) {
    // The epoch has to be in TT as well; with one in UTC the result would be off by the whole
    // difference between the scales.
    reformatSecondsAsDateTime(seconds, epoch, out);
}

void convertMissionTimeToTT(double seconds, const QorMJDTime& epoch, QorMJDTime& out) {
    reformatSecondsAsMJD(seconds, epoch, out);
}

double convertTTToMissionTime(const QorDateTime& t, const QorDateTime& epoch, double& seconds) {
    return reformatDateTimeAsSeconds(t, epoch, seconds);
}

double convertTTToMissionTime(const QorMJDTime& t, const QorMJDTime& epoch, double& seconds) {
    double fraction = 0;
    // Throws for a time before the epoch, so this never returns a negative mission time.
    const long whole = numSecInInterval(epoch, t, &fraction);
    return seconds = static_cast<double>(whole) + fraction;
}

std::string calcDateObs(double seconds, const QorDateTime& epoch, leapsec::LeapSecTable& table) {
    QorDateTime utc;
    convertMissionTimeToUTC(seconds, epoch, table, utc);
    // The fraction is cut at .999999 rather than rounded up to 1, so the whole seconds in the text
    // stay right.
    return catTimeSubseconds(utc.getDateTimeAsStr(0), utc.subsecond(), 6);
}

}  // namespace qortime

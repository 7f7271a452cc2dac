/*
 * Rewrites a time as seconds, days, a date-time, an MJD or a JD, in days of 86,400 seconds.
 * Date-times are reached through seconds from an epoch or through an MJD, and JDs go through an
 * MJD as well. Day and fraction are handled apart as long as possible, since one double for both
 * loses digits. The functions that return a double also store it in their last argument.
 */
#include "calendar.h"
#include "libqorlog_1.0/report.h"
#include "qortime.h"

using qorlog::fail;

namespace qortime {
namespace {

// The half is there because Julian Dates begin at noon, MJDs at midnight.
constexpr double jdOfMJDZero = 2400000.5;

}  // namespace

void reformatSecondsAsDateTime(double seconds, const QorDateTime& epoch, QorDateTime& out) {
    const auto [whole, fraction] = split(seconds);
    // Working on a copy leaves out as it was if the addition fails, which it does for negative
    // seconds.
    QorDateTime t = epoch;
    t._addSeconds(whole, fraction);
    out = t;
}

double reformatDateTimeAsSeconds(const QorDateTime& t, const QorDateTime& epoch, double& seconds) {
    double fraction = 0;
    // The epoch goes first, so a t before it fails instead of giving a negative result.
    const long whole = numSecInInterval(epoch, t, &fraction);
    return seconds = static_cast<double>(whole) + fraction;
}

void reformatDaysAsDateTime(double days, const QorDateTime& epoch, QorDateTime& out) {
    reformatSecondsAsDateTime(days * secondsPerDay, epoch, out);
}

double reformatDateTimeAsDays(const QorDateTime& t, const QorDateTime& epoch, double& days) {
    // days serves as the store for the seconds before it gets the quotient.
    return days = reformatDateTimeAsSeconds(t, epoch, days) / secondsPerDay;
}

void reformatDaysAsMJD(double days, const QorMJDTime& epoch, QorMJDTime& out) {
    const auto [whole, rest] = split(days);
    // For 1.5 days from 51544.75 the parts are 51545 and 1.25, carried to 51546 and 0.25.
    const auto [day, fraction] = carried(epoch.mjdi() + whole, epoch.mjdf() + rest);
    out.set(day, fraction);
}

void reformatSecondsAsMJD(double seconds, const QorMJDTime& epoch, QorMJDTime& out) {
    out = epoch;
    out.addSeconds(seconds);
}

double reformatMJDAsDays(const QorMJDTime& t, const QorMJDTime& epoch, double& days) {
    // Nothing is compared here, so a t before the epoch gives negative days.
    return days = static_cast<double>(t.mjdi() - epoch.mjdi()) + (t.mjdf() - epoch.mjdf());
}

double reformatMJDAsSeconds(const QorMJDTime& t, const QorMJDTime& epoch, double& seconds) {
    // Day and fraction apart, which keeps the digits that their sum would lose.
    return seconds = static_cast<double>((t.mjdi() - epoch.mjdi()) * secondsPerDay) +
                     (t.mjdf() - epoch.mjdf()) * secondsPerDay;
}

// A double near JD 2450000 has steps of about 40 microseconds, which the MJD can't win back.
void reformatJDAsMJD(double jd, QorMJDTime& out) { out.set(jd - jdOfMJDZero); }

double reformatMJDAsJD(const QorMJDTime& t, double& jd) { return jd = t.mjd() + jdOfMJDZero; }

void reformatMJDAsDateTime(const QorMJDTime& t, QorDateTime& out) {
    const Date date = dateOfDay(t.mjdi());
    // A fraction of 0.75 gives 64800 s, hence 18:00:00. A date outside the years that set accepts
    // fails there.
    const auto [second, subsecond] = split(t.mjdf() * secondsPerDay);
    out.set(date.year, date.month, date.day, second / 3600, second / 60 % 60, second % 60,
            subsecond);
}

void reformatJDAsDateTime(double jd, QorDateTime& out) {
    QorMJDTime mjd;
    reformatJDAsMJD(jd, mjd);
    reformatMJDAsDateTime(mjd, out);
}

void reformatDateTimeAsMJD(const QorDateTime& t, QorMJDTime& out) {
    const long day = dayOfDate({t.year(), t.month(), t.day()});
    const long second = (t.hour() * 60 + t.minute()) * 60 + t.second();
    const double fraction = (static_cast<double>(second) + t.subsecond()) / secondsPerDay;
    // 24:00:00 gives exactly 1 and goes to the next day, which keeps the fraction below 1.
    // 23:59:60.5 gives more than 1 and is caught by its digits, its subsecond being dropped.
    // 24:00:01 fails.
    if (fraction == 1 || t.getTimeAsInt() == 235960)
        out.set(day + 1, 0);
    else if (fraction < 1)
        out.set(day, fraction);
    else
        fail("invalid time given: " + t.getTimeAsStr(0));
}

double reformatDateTimeAsJD(const QorDateTime& t, double& jd) {
    QorMJDTime mjd;
    reformatDateTimeAsMJD(t, mjd);
    return reformatMJDAsJD(mjd, jd);
}

}  // namespace qortime

/*
 * Converts between calendar dates, their texts and modified Julian dates, and offers this to
 * Fortran-style callers through functions with a trailing underscore. Every day number comes from
 * wideDayNumber, which counts in 64 bits by the Gregorian rule, even for years before that
 * calendar began; dayNumber narrows the result to int. Date texts are parsed by the FITS library
 * between an error mark and its clearing, so that its message stack stays as it was. Functions
 * that take a text get its length as the last argument.
 */
#include "calendar.h"

#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <limits>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "messages/messages.h"
#include "text/text.h"
#include "writers/writers.h"

namespace quvels {
namespace {

/// Days from the first of March of the year 0 to the first of a month, which counts from March.
long long daysToMonth(long long year, int month) {
    // C++ division rounds towards zero, but leap days before the year 0 need rounding down: -1 / 4
    // is 0 with a remainder of -1, which gives -1 here.
    const auto floorDivide = [](long long value, int by) {
        return value / by - (value % by < 0 ? 1 : 0);
    };
    // The last term is the days of the months before: 0 for March, 31 for April, 61 for May and
    // 337 for February.
    return 365 * year + floorDivide(year, 4) - floorDivide(year, 100) + floorDivide(year, 400) +
           (153LL * month + 2) / 5;
}

/// The number of a day in any year. The months count from March, so that the leap day is a year's
/// last.
long long wideDayNumber(int year, int month, int day) {
    // Makes 1858-11-17 day 0: 678620 days for the years, 245 for the months and 16 within November
    // add up to 678881.
    constexpr int marchOfYear0 = -678881;
    const bool isBeforeMarch = month < 3;
    // January and February belong to the year that began the March before. Widening the year first
    // keeps the subtraction from overflowing at the smallest int.
    return daysToMonth(static_cast<long long>(year) - isBeforeMarch,
                       isBeforeMarch ? month + 9 : month - 3) +
           day - 1 + marchOfYear0;
}

constexpr int badDate = 50, badMjd = 60;

void report(bool isQuiet, const std::string& message) {
    if (!isQuiet) writeError("dt2mjd", "1.2.0", message);
}

/// As dt2mjd_ tells.
std::optional<int> findDay(const std::string& text, bool isQuiet, int* status) {
    const bool isNow = text::isEqualNoCase(text, "NOW");
    const std::optional<Date> date = isNow ? today() : parseDate(text);
    *status = date ? 0 : badDate;
    if (date) return dayNumber(*date);
    report(isQuiet, isNow ? "Unable to get system date" : "Unable to parse date argument: " + text);
    // Written even when quiet; only the cause above can be silenced.
    report(false, "Aborting");
    return std::nullopt;
}

}  // namespace

bool isLeapYear(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

int daysInMonth(int year, int month) {
    if (month == 2) return isLeapYear(year) ? 29 : 28;
    return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}

int dayNumber(const Date& date) {
    return static_cast<int>(wideDayNumber(date.year, date.month, date.day));
}

Date dateOfDay(int mjd) {
    constexpr double daysPerYear = 365.2425;
    constexpr int epochYear = 1858;
    // The mean year length gives a first guess, which the loops correct, the year before the
    // month. For day 0 the guess is 1858-01-01, the months advance to November, whose first is day
    // -16, and the day becomes 1 + 16 = 17.
    Date date{epochYear + static_cast<int>(std::floor(mjd / daysPerYear)), 1, 1};
    while (dayNumber({date.year + 1, 1, 1}) <= mjd) ++date.year;
    while (dayNumber(date) > mjd) --date.year;
    while (date.month < 12 && dayNumber({date.year, date.month + 1, 1}) <= mjd) ++date.month;
    date.day += mjd - dayNumber(date);
    return date;
}

int fullYear(int year) { return year < 100 ? year + 1900 : year; }

std::optional<Date> parseDate(std::string_view text) {
    // The library wants a writable text with a null at its end, which a view can't promise.
    std::string copy(text::trimmed(text));
    Date date{};
    int status = 0;
    // What the FITS library says of it isn't for a later report.
    fits_write_errmark();
    fits_str2date(copy.data(), &date.year, &date.month, &date.day, &status);
    fits_clear_errmark();
    return status ? std::nullopt : std::optional(date);
}

std::optional<Date> today() {
    Date date{};
    int status = 0;
    fits_get_system_date(&date.day, &date.month, &date.year, &status);
    return status ? std::nullopt : std::optional(date);
}

}  // namespace quvels

using quvels::wholeText;

int fcislpyr_(const int* year) { return quvels::isLeapYear(*year); }
int fccmtd_(const int* year, const int* month) {
    int days = 0;
    // A month above 12 gives the whole year and one below 2 gives 0. For March 1960 the sum is 31
    // + 29 = 60.
    for (int before = 1; before < std::min(*month, 13); ++before)
        days += quvels::daysInMonth(*year, before);
    return days;
}
int fcisjul_(const char* text, int length) {
    return wholeText(text, length).find_first_of("/-") == std::string_view::npos;
}

void ccldj_(const int* year, const int* month, const int* day, double* mjd, int* status) {
    constexpr int firstYear = -4699;
    *status = *year < firstYear ? 1 : *month < 1 || *month > 12 ? 2 : 0;
    // A bad year or month leaves mjd untouched, while a bad day still gets a number: 2000-02-30
    // has status 3 and 51604, which is 2000-03-01.
    if (*status) return;
    *mjd = static_cast<double>(quvels::wideDayNumber(*year, *month, *day));
    if (*day < 1 || *day > quvels::daysInMonth(*year, *month)) *status = 3;
}
void ccaldj_(const int* year, const int* month, const int* day, double* mjd, int* status) {
    // fullYear would turn -4700 into -2800, so negative years bypass it and can still be refused.
    const int full = *year < 0 ? *year : quvels::fullYear(*year);
    ccldj_(&full, month, day, mjd, status);
}
void int2mjd_(const int* year, const int* month, const int* day, const int* hour, const int* minute,
              const double* second, double* mjd) {
    // The double second makes each division a floating one: 12:30:36 is 12.51 hours, or 0.52125
    // days.
    const double fraction = (*hour + (*minute + *second / 60) / 60) / 24;
    *mjd = static_cast<double>(quvels::wideDayNumber(quvels::fullYear(*year), *month, *day)) +
           fraction;
}

void dt2mjd_(const char* date, const int* quiet, double* mjd, int* status, int length) {
    if (const auto day = quvels::findDay(cfaces::fromPadded(date, length), *quiet == 1, status))
        *mjd = *day;
}

void dt2sc_(const char* date, const int* referenceMjd, int* seconds, const int* chatter,
            int* status, int length) {
    constexpr int traceLevel = 15, resultLevel = 30;
    constexpr long long secondsPerDay = 86400;
    if (*chatter >= traceLevel) quvels::writeInfo(1, " using dt2sc 1.0.0");
    const std::string text = cfaces::fromPadded(date, length);
    const std::optional<int> day = quvels::findDay(text, true, status);
    if (!day) return;
    // The product needs 64 bits, as an int of seconds ends after 24855 days.
    const long long found = secondsPerDay * (static_cast<long long>(*day) - *referenceMjd);
    if (std::abs(found) > std::numeric_limits<int>::max()) {
        quvels::writeError("dt2sc", "1.0.0", "Too far from the reference date: " + text);
        *status = quvels::badMjd;
        return;
    }
    *seconds = static_cast<int>(found);
    if (*chatter < resultLevel) return;
    char line[80];
    // The cut at 33 characters keeps the line at 69 at most, within the buffer.
    std::snprintf(line, sizeof line, "Converted :%.33sto s/c time :%12d", text.c_str(), *seconds);
    quvels::writeInfo(2, line);
}

void fidate_(const char* date, int* day, int* month, int* year, int* status, int length) {
    std::string text = cfaces::fromPadded(date, length);
    *status = 0;
    // The library's functions do nothing if status is already above 0, hence the reset before. The
    // two lines written below stand in for its own messages.
    fits_write_errmark();
    fits_str2date(text.data(), year, month, day, status);
    fits_clear_errmark();
    if (*status == 0) return;
    char line[80], meaning[FLEN_STATUS];
    std::snprintf(line, sizeof line, " fidate: fts2dt status=%12d", *status);
    fits_get_errstatus(*status, meaning);
    jyv::error(line);
    jyv::error(meaning);
}

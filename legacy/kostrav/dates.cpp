/*
 * Converts between calendar dates, day numbers with milliseconds of the day, and date or time
 * texts. Entry points register their name with enter first, and those that can refuse input check
 * it before any result is computed. Calendar arithmetic goes through quvels day numbers, shifted
 * by mjdOfDay0, so grdtjd_ and tjdgrd_ are inverses for the dates on which both calendars agree.
 */
#include <cmath>
#include <cstdio>
#include <optional>

#include "calendar/calendar.h"
#include "cfaces/cfaces.h"
#include "editdescriptors/editdescriptors.h"
#include "enter.h"
#include "kostrav.h"

using kostrav::enter;

namespace {

constexpr int mjdOfDay0 = 40000;
constexpr int millisecondsPerDay = 86400000;

bool isDate(int year, int month, int day) {
    if (month < 1 || month > 12 || day < 1) return false;
    // February is decided here and not by daysInMonth, so 29 February 1900 passes.
    if (month == 2) return day <= (year % 4 == 0 ? 29 : 28);
    return day <= quvels::daysInMonth(year, month);
}

bool isBelow(int value, int limit) { return value >= 0 && value < limit; }

// Characters 0 to 3 are the year and 5 to 7 the day of the year; the one between is skipped
// unread. "1999:365" becomes 1 January plus 364 days, 31 December 1999.
std::optional<quvels::Date> dateOfYearDay(const std::string& text) {
    const auto number = [&](std::size_t start, std::size_t length) {
        // substr throws for a start behind the end, so a short text has to stop here.
        return start < text.size()
                   ? editdescriptors::readInteger("(I4)", text.substr(start, length))
                   : std::nullopt;
    };
    const std::optional<int> year = number(0, 4), day = number(5, 3);
    if (!year || !day || *year < 1 || *day < 1) return {};
    const quvels::Date date = quvels::dateOfDay(quvels::dayNumber({*year, 1, 1}) + *day - 1);
    // Day 366 of 1999 lands on 1 January 2000; the changed year shows that the day didn't exist.
    return date.year == *year ? std::optional(date) : std::nullopt;
}

}  // namespace

void grdtjd_(int* day, int* milliseconds, const int* year, const int* month, const int* dayOfMonth,
             const int* hour, const int* minute, const int* second, const int* millisecond,
             int* status) {
    enter(__func__);
    *status = !isDate(*year, *month, *dayOfMonth) ? 1
              : !isBelow(*hour, 24) || !isBelow(*minute, 60) || !isBelow(*second, 60) ||
                      !isBelow(*millisecond, 1000)
                  ? 2
                  : 0;
    if (*status) return;
    *day = quvels::dayNumber({*year, *month, *dayOfMonth}) - mjdOfDay0;
    *milliseconds = *millisecond + 1000 * (*second + 60 * (*minute + 60 * *hour));
}

void tjdgrd_(const int* day, const int* milliseconds, int* year, int* month, int* dayOfMonth,
             int* hour, int* minute, int* second, int* millisecond, int* status) {
    enter(__func__);
    *status = !isBelow(*milliseconds, millisecondsPerDay);
    if (*status) return;
    // Splitting 45296789 milliseconds below gives 12 h, 34 min, 56 s and 789 ms.
    const quvels::Date date = quvels::dateOfDay(*day + mjdOfDay0);
    *year = date.year;
    *month = date.month;
    *dayOfMonth = date.day;
    *hour = *milliseconds / 3600000;
    *minute = *milliseconds / 60000 % 60;
    *second = *milliseconds / 1000 % 60;
    *millisecond = *milliseconds % 1000;
}

double convrt_(const int* day, const int* milliseconds) {
    enter(__func__);
    // Without the cast the integer division would drop the time of day.
    return *day + *milliseconds / static_cast<double>(millisecondsPerDay);
}

void ddmmyy_(char* result, int resultLength, const char* date, int dateLength) {
    enter(__func__);
    char text[32] = "";
    if (const auto found = dateOfYearDay(cfaces::fromPadded(date, dateLength)))
        std::snprintf(text, sizeof text, "%04d-%02d-%02d", found->year, found->month, found->day);
    cfaces::toPadded(text, result, resultLength);
}

void hhmmss_(char* result, int resultLength, const char* seconds, int secondsLength) {
    enter(__func__);
    const std::optional<double> value =
        editdescriptors::readReal("(BN,D20.3)", cfaces::fromPadded(seconds, secondsLength));
    std::optional<std::string> text;
    constexpr double longest = 1e9;
    if (value && *value >= 0 && *value < longest) {
        // Rounding comes before the split so that it carries: 59.9996 s gives 60000 ms and thus
        // one minute, not 60 seconds.
        const long long milliseconds = std::llround(*value * 1000), whole = milliseconds / 1000;
        text = editdescriptors::write(
            "(I2.2,':',I2.2,':',I2.2,'.',I3.3)",
            {whole / 3600, whole / 60 % 60, whole % 60, milliseconds % 1000});
    }
    cfaces::toPadded(text.value_or(""), result, resultLength);
}

void gidate_(int* date) {
    enter(__func__);
    // Three zeros tell the caller that today's date couldn't be had.
    const quvels::Date today = quvels::today().value_or(quvels::Date{0, 0, 0});
    date[0] = today.day;
    date[1] = today.month;
    date[2] = today.year;
}

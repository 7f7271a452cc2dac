/*
 * Reads dates and times from text and handles the fraction of a second at its end. readTime() and
 * readDate() check the layout and return nothing when it doesn't match; the parse functions turn
 * that into an error and set their outputs only after success. Ranges aren't checked at this
 * level, so hour 99 passes as two digits.
 */
#include <algorithm>
#include <charconv>
#include <iomanip>
#include <optional>
#include <sstream>

#include "calendar.h"
#include "libqorlog_1.0/report.h"
#include "qortime.h"

using qorlog::fail;

namespace qortime {
namespace {

struct TimeOfDay {
    long hour, minute;
    double second;
};

double readReal(const std::string& text) {
    double value = 0;
    // Stops at the first character that doesn't belong to the number and leaves 0 if there is
    // none. A leading point is fine: ".25" gives 0.25. The fixed format takes no exponent, and the
    // locale has no influence.
    std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
    return value;
}

/// Digits of a text; nothing when there are other characters or too few.
std::optional<long> readDigits(const std::string& text, size_t start, size_t count) {
    // Comes first because substr() would silently return fewer characters, or throw for a start
    // beyond the end.
    if (text.size() < start + count) return std::nullopt;
    const std::string digits = text.substr(start, count);
    if (!isNumber(digits)) return std::nullopt;
    // Can't overflow, as the callers ask for four digits at most.
    return std::stol(digits);
}

std::optional<TimeOfDay> readTime(const std::string& text) {
    const auto hour = readDigits(text, 0, 2), minute = readDigits(text, 3, 2),
               second = readDigits(text, 6, 2);
    // Asks whether the digits were found, not whether they are zero, so 00:00:00 is a valid time.
    if (!hour || !minute || !second) return std::nullopt;
    // Up to two characters behind the seconds may be anything.
    if (text.size() > 10 && (text[8] != '.' || !isNumber(text.substr(9)))) return std::nullopt;
    // Reads from the seconds to the end, fraction included: "12:30:45.25" gives 45.25.
    return TimeOfDay{*hour, *minute, readReal(text.substr(6))};
}

std::optional<Date> readDate(const std::string& text) {
    const auto year = readDigits(text, 0, 4);
    // The length decides the form: ten characters have month and day, eight have a day of the
    // year, as in 2016-060 for 29 February.
    if (text.size() == 10) {
        const auto month = readDigits(text, 5, 2), day = readDigits(text, 8, 2);
        if (year && month && day) return Date{*year, *month, *day};
    } else if (text.size() == 8) {
        const auto dayNumber = readDigits(text, 5, 3);
        if (!year || !dayNumber) return std::nullopt;
        Date date{*year, 0, 0};
        convertDayNumberIntoMonthAndDay(*dayNumber, *year, date.month, date.day);
        return date;
    }
    return std::nullopt;
}

}  // namespace

bool isNumber(const std::string& text) {
    return !text.empty() && std::all_of(text.begin(), text.end(), [](char character) {
        return character >= '0' && character <= '9';
    });
}

void parseTimeString(const std::string& text, long& hour, long& minute, double& second) {
    const auto time = readTime(text);
    if (!time) fail("time format not understood");
    hour = time->hour;
    minute = time->minute;
    second = time->second;
}

void parseDateString(const std::string& text, long& year, long& month, long& day) {
    const auto date = readDate(text);
    if (!date) fail("date format not understood");
    year = date->year;
    month = date->month;
    day = date->day;
}

void parseDateTimeString(const std::string& text, long& year, long& month, long& day, long& hour,
                         long& minute, double& second) {
    // The 9 are a separator and at least hh:mm:ss. Length alone can't tell the two forms apart:
    // "2016-060T12:00:00.25" is long enough for a ten-character date, but "T1" is no day, so the
    // second round reads it with eight.
    for (const size_t dateLength : {10, 8}) {
        if (text.size() < dateLength + 9) continue;
        const auto date = readDate(text.substr(0, dateLength));
        const auto time = readTime(text.substr(dateLength + 1));
        if (!date || !time) continue;
        year = date->year;
        month = date->month;
        day = date->day;
        hour = time->hour;
        minute = time->minute;
        second = time->second;
        return;
    }
    fail("date/time format not understood");
}

std::string catTimeSubseconds(const std::string& text, double subsecond, int digits) {
    if (digits <= 0) return text;
    std::ostringstream number;
    number << std::fixed << std::setprecision(digits) << subsecond;
    // Rounding can reach 1, as for 0.9999996 with six digits. The text before it can't take a
    // carry, so nines are written instead.
    if (number.str()[0] != '0') return text + "." + std::string(digits, '9');
    return text + number.str().substr(1);
}

bool uncatTimeSubseconds(const std::string& text, std::string& outText, double& subsecond) {
    // Without a point this is npos, and substr() below then keeps the whole text.
    const size_t point = text.rfind('.');
    subsecond = point == std::string::npos ? 0 : readReal(text.substr(point));
    outText = text.substr(0, point);
    return point != std::string::npos;
}

}  // namespace qortime

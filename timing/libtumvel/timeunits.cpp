/*
 * Turns the texts of time units into codes, converts values between units and writes a number of
 * days as text. The codes from qydectun are what qycnvtun takes, and they index one table of
 * lengths. qydaytostr stands apart and works on days only.
 */
#include <cmath>
#include <cstdio>

#include "arithmetic/day.h"
#include "raise.h"
#include "text/text.h"
#include "timeunits.h"
#include "tumvel.h"

using namespace tumvel;

namespace {

/// By unit code, which counts from 1.
constexpr struct {
    // The order must follow TimeUnit, since a code less 1 is the index. A year is 365.25 * 86400 =
    // 31557600 s.
    double days, seconds;
} lengths[] = {{1 / day::seconds, 1},
               {1, day::seconds},
               {1 / (day::seconds * 1e3), 1e-3},
               {1 / (day::seconds * 1e6), 1e-6},
               {1. / 24, 3600},
               {365.25, 31557600}};

// A text shorter than the start doesn't match, so an empty one begins with nothing.
bool begins(std::string_view text, std::string_view start) {
    return text::isEqualNoCase(text.substr(0, start.size()), start);
}

}  // namespace

int qydectun(const char* text) {
    const std::string_view unit = text::trimmed(text);
    if (text::isEqualNoCase(unit, "US") || text::isEqualNoCase(unit, "MICRO") ||
        begins(unit, "MICROSEC") || begins(unit, "MMS"))
        return unitMicrosecond;
    if (begins(unit, "MS") || begins(unit, "MILLI")) return unitMillisecond;
    // Has to come before the single letters, or "HJD" would be taken for hours.
    for (const char* day : {"MJD", "JD", "TJD", "HJD", "BJD"})
        if (begins(unit, day)) return unitDay;
    if (begins(unit, "S")) return unitSecond;
    if (begins(unit, "D")) return unitDay;
    if (begins(unit, "H")) return unitHour;
    if (begins(unit, "Y")) return unitYear;
    return unitUnknown;
}

int qycnvtun(double value, int from, int to, double* result, int* status) {
    if (*status) return *status;
    constexpr const char* source = "util/qycnvtun";
    // Comes before the checks, so equal codes pass the value through even if they are no valid
    // unit.
    if (from == to) {
        *result = value;
        return *status;
    }
    if (from < unitSecond || from > unitYear)
        return raise(status, invalidValue, source, "Conversion failed, bad input unit\n");
    // The table holds lengths in these two units only. 2 hours become 7200 s or 2 / 24 days.
    if (to != unitSecond && to != unitDay)
        return raise(status, invalidValue, source, "Conversion failed, bad output unit\n");
    *result = value * (to == unitDay ? lengths[from - 1].days : lengths[from - 1].seconds);
    return *status;
}

int qydaytostr(double days, int decimals, char* text, int* status) {
    if (*status) return *status;
    text[0] = '\0';
    // The negated comparison also catches NaN; the text is already empty by then.
    if (!(std::abs(days) < 1e9)) return *status = BAD_DATE;
    const double steps = std::pow(10, decimals);  // what the text resolves of a second
    // Rounding comes before the split into days, hours and minutes, so that a carry goes all the
    // way up and the seconds never show as 60.
    const double seconds = std::round(std::abs(days) * day::seconds * steps) / steps;
    const double whole = std::floor(seconds / day::seconds), rest = seconds - whole * day::seconds;
    const int hours = static_cast<int>(rest / 3600);
    const int minutes = static_cast<int>((rest - hours * 3600) / 60);
    char time[FLEN_VALUE];
    // With year, month and day all 0, CFITSIO writes the time alone.
    fits_time2str(0, 0, 0, hours, minutes, rest - hours * 3600 - minutes * 60, decimals, time,
                  status);
    // The parts come from the absolute value, so the sign goes in front: -0.5 gives "-0
    // 12:00:00.000" with three decimals. What rounds to 0 gets no sign.
    if (*status == 0)
        std::snprintf(text, 81, "%s%.0f %s", days < 0 && seconds > 0 ? "-" : "", whole, time);
    return *status;
}

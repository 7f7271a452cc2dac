/*
 * Computes the aberration of a position and turns angles into sexagesimal texts and back. Both
 * readers go through parsed, which takes a text without unit marks as decimal degrees and
 * otherwise reads three parts; they differ in the marks, the format and the unit, as an hour is 15
 * degrees. AlphaStr and DeltaStr round to their last digit before they split the number, each into
 * a buffer of its own.
 */
#include "skypositions.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "arithmetic/angles.h"
#include "arithmetic/day.h"
#include "arithmetic/sexagesimal.h"
#include "text/plainlocale.h"
#include "text/text.h"

namespace {

constexpr int textSize = 32;

/// Nothing unless all of the text is a number.
std::optional<double> wholeNumber(const char* text) {
    char* end = nullptr;
    const double number = std::strtod(text, &end);
    const bool isAll = end != text && text::trimmed(end).empty();
    return isAll && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

/// Whole units, minutes and seconds without their sign, which a zero couldn't carry.
std::optional<double> sixtieths(const char* text, const char* format) {
    int whole = 0, minutes = 0;
    double seconds = 0;
    if (std::sscanf(text, format, &whole, &minutes, &seconds) != 3 || minutes < 0 || seconds < 0)
        return std::nullopt;
    return sexagesimal::joined({unsigned(std::abs(whole)), unsigned(minutes), seconds});
}

// The sign comes from the text, since -0 is read as 0: -0o30'00" gives 0.5 and then -0.5. A null
// text counts as empty and yields 0 with *ok 0.
double parsed(const char* text, int* ok, const char* marks, const char* format, double unit) {
    // strtod and sscanf follow the locale's decimal sign, so this has to last until both are done.
    const text::PlainLocale plain;
    const std::string_view trimmed = text::trimmed(text ? text : "");
    std::optional<double> value;
    if (trimmed.find_first_of(marks) == trimmed.npos) {
        if (!trimmed.empty()) value = wholeNumber(text);
    } else if ((value = sixtieths(text, format))) {
        *value *= trimmed.starts_with('-') ? -unit : unit;
    }
    *ok = value.has_value();
    return value.value_or(0);
}

}  // namespace

void Aberration(double t, double ra, double dec, double* dra, double* ddec, double* lon) {
    constexpr double kappa = 9.936508497454117e-05;
    constexpr double cosObliquity = 0.917482062076896, sinObliquity = 0.3977771559141213;
    const double days = t / day::seconds - 2557.5;  // since noon of 2000-01-01
    const double anomaly = angles::radians(std::fmod(357.528 + 0.9856003 * days, 360));
    const double meanLongitude = std::fmod(280.46 + 0.9856474 * days, 360);
    // fmod keeps the sign, so early dates give a negative mean longitude; the 360 lifts it.
    const double longitude = angles::radians(std::fmod(
        360 + meanLongitude + 1.915 * std::sin(anomaly) + 0.02 * std::sin(2 * anomaly), 360));
    const double sinLon = std::sin(longitude), cosLon = std::cos(longitude);
    const double sinRa = std::sin(ra), cosRa = std::cos(ra);
    const double sinDec = std::sin(dec), cosDec = std::cos(dec);
    // Near a pole the division by cosDec would blow up, so dra becomes 0 there.
    constexpr double atPole = 1e-12;
    *lon = longitude;
    *dra = std::abs(cosDec) > atPole
               ? -kappa / cosDec * (sinLon * sinRa + cosLon * cosRa * cosObliquity)
               : 0;
    *ddec = kappa * (-sinLon * cosRa * sinDec +
                     cosLon * (cosObliquity * sinRa * sinDec - sinObliquity * cosDec));
}

const char* AlphaStr(double ra) {
    static char buffer[textSize];
    if (!std::isfinite(ra)) return "";
    // Rounded first, so that no part reaches its 60.
    constexpr long tenthsPerDay = 864000;
    // 359.99999 degrees round to 864000 tenths, a full day, which the remainder turns into
    // 00h00m00.0s.
    const long tenths = std::lround(angles::wrapped(ra, 360) * 2400) % tenthsPerDay;
    std::snprintf(buffer, sizeof buffer, "%02ldh%02ldm%02ld.%lds", tenths / 36000,
                  tenths / 600 % 60, tenths / 10 % 60, tenths % 10);
    return buffer;
}

const char* DeltaStr(double dec) {
    static char buffer[textSize];
    if (!(std::abs(dec) < 1000)) return "";
    const long seconds = std::lround(std::abs(dec) * 3600);
    // The sign is written by itself: -0.5 gives 1800 seconds and -00o30'00", where a whole number
    // of 0 degrees would lose it.
    std::snprintf(buffer, sizeof buffer, "%c%02ldo%02ld'%02ld\"", std::signbit(dec) ? '-' : '+',
                  seconds / 3600, seconds / 60 % 60, seconds % 60);
    return buffer;
}

// 187.5 passes as degrees, whereas 12h30m00s is read as 12.5 hours and becomes 187.5.
double Alpha2DecimalDeg(const char* text, int* ok) {
    return parsed(text, ok, "hms", "%d%*[h ]%d%*[m ]%lf", 15);
}

double Delta2DecimalDeg(const char* text, int* ok) {
    return parsed(text, ok, "o'\"", "%d%*[o ]%d%*[' ]%lf", 1);
}

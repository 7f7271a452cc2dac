/*
 * Converts between a single number and its parts in sixtieths.
 */
#include "sexagesimal.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Keeps a whole number that rounding left just short of itself.
constexpr double nudge = 1e-12;

// Negative values and NaN give 0; the cap keeps the cast defined.
unsigned truncated(double value) {
    constexpr double largest = std::numeric_limits<unsigned>::max();
    return value > 0 ? static_cast<unsigned>(std::min(value, largest)) : 0;
}

}  // namespace

double sexagesimal::joined(const Parts& parts) {
    return parts.whole + parts.minutes / 60.0 + parts.seconds / 3600;
}

// 125.5 minutes give 2 whole units, 5 minutes and about 30 seconds.
sexagesimal::Parts sexagesimal::split(double minutes) {
    double wholeMinutes;
    const double rest = std::modf(minutes + nudge, &wholeMinutes);
    const unsigned whole = truncated(wholeMinutes / 60 + nudge);
    return {whole, truncated(wholeMinutes - whole * 60.0 + nudge), rest * 60};
}

/*
 * Reads angles from texts, turns positions between an equinox and the galactic system, and
 * measures short distances. Both parsers share parseAngle() and differ in the unit and the range
 * they accept; a text that doesn't fit gives an empty result and no exception. The transformations
 * pass through the equator of 1950, with rotations that are computed once for each frame.
 */
#include "position.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

#include "arithmetic/angles.h"
#include "skyframes/skyframes.h"
#include "text/text.h"

namespace zarquen {
namespace {

/// Numbers between blanks or colons; nothing when there is anything else.
std::vector<double> splitNumbers(std::string_view text) {
    constexpr std::string_view separators = " \t:";
    std::vector<double> numbers;
    while (!text.empty()) {
        // Without a further separator the number reaches to the end of the text.
        const std::size_t end = std::min(text.find_first_of(separators), text.size());
        double number = 0;
        const auto [behind, error] = std::from_chars(text.data(), text.data() + end, number);
        // A number must fill its whole part, so 5h34m is refused at the h. The words nan and inf
        // do get through here and are left to parseAngle().
        if (error != std::errc() || behind != text.data() + end) return {};
        numbers.push_back(number);
        text.remove_prefix(end);
        // Separators in a row count as one.
        text.remove_prefix(std::min(text.find_first_not_of(separators), text.size()));
    }
    return numbers;
}

/// The unit is that of the first of several numbers, in degrees. The sign counts for all.
std::optional<double> parseAngle(std::string_view text, double unit) {
    text = text::trimmed(text);
    // The sign is taken off first because a 0 in front would lose it: -0:30 is computed as 0.5 and
    // negated at the end. A second sign makes the first number negative, which is refused below.
    const bool isNegative = text.starts_with('-');
    if (isNegative || text.starts_with('+')) text.remove_prefix(1);
    const std::vector<double> parts = splitNumbers(text);
    if (parts.empty() || parts.size() > 3) return {};
    // A single number is in degrees already and isn't multiplied. For 5 34 12 with a unit of 15
    // the sum is 75 + 34 * 0.25 + 12 * 0.25 / 60 = 83.55.
    double angle = parts[0] * (parts.size() > 1 ? unit : 1), share = unit;
    for (std::size_t i = 1; i < parts.size(); ++i) {
        // Written as a negation so that NaN is refused too.
        if (!(parts[i] >= 0 && parts[i] < 60)) return {};
        angle += parts[i] * (share /= 60);
    }
    if (!(parts[0] >= 0) || !std::isfinite(angle)) return {};
    return isNegative ? -angle : angle;
}

// Works for both kinds of position, as each has its longitude first.
template <typename Position>
Position position(const vector3::Vector& direction) {
    return {skyframes::longitude(direction), skyframes::latitude(direction)};
}

}  // namespace

std::optional<double> parseRightAscension(std::string_view text) {
    constexpr double degreesPerHour = 15;
    const std::optional<double> ra = parseAngle(text, degreesPerHour);
    // 24 hours, or 360 degrees, are still accepted.
    return ra && *ra >= 0 && *ra <= 360 ? ra : std::nullopt;
}

std::optional<double> parseDeclination(std::string_view text) {
    const std::optional<double> dec = parseAngle(text, 1);
    return dec && std::abs(*dec) <= 90 ? dec : std::nullopt;
}

// from1950_ must stay declared before to1950_, which is computed from it.
GalacticFrame::GalacticFrame(double equinox)
    : from1950_(skyframes::precession(1950, equinox)), to1950_(from1950_.inverse()) {}

// The product is applied from the right: first from the equinox to 1950, then on to galactic
// coordinates. toEquatorial() undoes the two steps in reverse order.
Galactic GalacticFrame::toGalactic(const Equatorial& equatorial) const {
    return position<Galactic>(skyframes::galacticTo1950().inverse() *
                              (to1950_ * skyframes::direction(equatorial.ra, equatorial.dec)));
}

Equatorial GalacticFrame::toEquatorial(const Galactic& galactic) const {
    return position<Equatorial>(
        from1950_ * (skyframes::galacticTo1950() * skyframes::direction(galactic.l, galactic.b)));
}

// The cosine narrows differences in right ascension: at declination 60 a degree counts as half. It
// is taken at the first position, so exchanging the arguments can change the result. Centring lets
// 359.9 and 0.1 be neighbours.
double flatDistance(const Equatorial& position, const Equatorial& other) {
    return std::hypot(
        angles::centred(other.ra - position.ra, 360) * std::cos(angles::radians(position.dec)),
        other.dec - position.dec);
}

}  // namespace zarquen

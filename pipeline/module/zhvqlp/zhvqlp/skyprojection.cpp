/*
 * Converts between sky directions and detector places by turning unit vectors through three Euler
 * angles. placeOf turns about z, y and z, and directionOf goes back with negated angles in reverse
 * order. borderOf samples a window through directionOf, and rangeOf condenses such samples into
 * limits for right ascension and declination.
 */
#include "skyprojection.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"

using angles::degrees, angles::radians;
using quicklook::Border;
using quicklook::SkyDirection;
using quicklook::SkyRange;
using vector3::Vector;

// It is the frame that turns, not the vector: by 90 degrees, (1, 0, 0) becomes (0, -1, 0). A
// negative angle undoes the turn.
Vector quicklook::turnAroundZ(const Vector& v, double angle) {
    const double cosine = std::cos(radians(angle)), sine = std::sin(radians(angle));
    return {v[0] * cosine + v[1] * sine, -v[0] * sine + v[1] * cosine, v[2]};
}

Vector quicklook::turnAroundY(const Vector& v, double angle) {
    const double cosine = std::cos(radians(angle)), sine = std::sin(radians(angle));
    return {v[0] * cosine - v[2] * sine, v[1], v[0] * sine + v[2] * cosine};
}

std::optional<quicklook::DetectorPlace> quicklook::placeOf(const SkyDirection& direction,
                                                           const EulerAngles& euler,
                                                           double focalLength) {
    const double ra = radians(direction.ra), dec = radians(direction.dec);
    const Vector inSky{std::cos(dec) * std::cos(ra), std::cos(dec) * std::sin(ra), std::sin(dec)};
    const Vector v = turnAroundZ(turnAroundY(turnAroundZ(inSky, euler[0]), euler[1]), euler[2]);
    if (v[2] < 0) return std::nullopt;
    // Uses the components without dividing by v[2], and mirrors x. directionOf relies on both, so
    // change them together.
    return DetectorPlace{-focalLength * v[0], focalLength * v[1]};
}

SkyDirection quicklook::directionOf(const DetectorPlace& place, const EulerAngles& euler,
                                    double focalLength) {
    const double x = -place.x / focalLength, y = place.y / focalLength;
    // The third component completes a unit vector. The limit of 0 keeps places farther out than
    // the focal length from giving NaN.
    const Vector onDetector{x, y, std::sqrt(std::max(1 - x * x - y * y, 0.0))};
    const Vector v =
        turnAroundZ(turnAroundY(turnAroundZ(onDetector, -euler[2]), -euler[1]), -euler[0]);
    const double ra = degrees(std::atan2(v[1], v[0]));
    // atan2 needs no unit length and stays precise near the poles.
    return {ra < 0 ? ra + 360 : ra, degrees(std::atan2(v[2], std::hypot(v[0], v[1])))};
}

float quicklook::segmentAngle(float x1, float y1, float x2, float y2) {
    // A vertical segment, or one without length, gives 90 instead of a division by zero.
    return x1 == x2 ? 90 : static_cast<float>(degrees(std::atan((y2 - y1) / (x2 - x1))));
}

Border quicklook::borderOf(const Window& window, const EulerAngles& euler, double focalLength) {
    Border border;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            border[3 * i + j] = directionOf({std::lerp(window.xmin, window.xmax, i / 2.0),
                                             std::lerp(window.ymin, window.ymax, j / 2.0)},
                                            euler, focalLength);
    return border;
}

SkyRange quicklook::rangeOf(const Border& border) {
    std::array<double, 9> ra;
    std::ranges::transform(border, ra.begin(), &SkyDirection::ra);
    std::ranges::sort(ra);
    // What the border encloses lies beside the largest gap.
    double largestGap = ra.front() + 360 - ra.back();
    SkyRange range{ra.front(), ra.back(), 0, 0};
    // With values from 1 to 359, the gap across 0 is only 2 degrees, while the one between them is
    // 358. The range then becomes -1 to 1.
    for (std::size_t i = ra.size() - 1; i > 0; --i)
        if (const double gap = ra[i] - ra[i - 1]; gap > largestGap) {
            largestGap = gap;
            range.ramin = ra[i] - 360;
            range.ramax = ra[i - 1];
        }
    const auto [lowest, highest] = std::ranges::minmax(border, {}, &SkyDirection::dec);
    range.decmin = lowest.dec;
    range.decmax = highest.dec;
    // Directions around a pole spread over the whole circle and leave no gap of half of it. The
    // pole itself needn't be among the samples, so the declination is extended to it.
    if (largestGap < 180) {
        range.ramin = 0;
        range.ramax = 360;
        if (range.decmin > 0)
            range.decmax = 90;
        else if (range.decmax < 0)
            range.decmin = -90;
    }
    return range;
}

#include <algorithm>
#include <cmath>

#include "atelevation.h"
#include "atrotation.h"
#include "earthradius.h"

namespace {

using kelvaro::earthRadius;

constexpr double notVisible = 3.490658503988659;  // 200 degrees

double elevationAboveLimb(const AtVect& satellite, const AtVect& target) {
    AtVect toCentre;
    atInvVect(&satellite, &toCentre);
    double angle = 0;
    atAngDistance(&target, &toCentre, &angle);
    return angle - std::asin(earthRadius / atNorm(&satellite));
}

/// The coordinate towards the sun of the point where the line of sight meets the Earth, given those
/// of satellite and target.
double sunwardOfHit(const AtVect& satellite, const AtVect& target, double satelliteSunward,
                    double targetSunward) {
    const double closest = -atScalProd(&satellite, &target);
    const double square =
        earthRadius * earthRadius - atScalProd(&satellite, &satellite) + closest * closest;
    // At the limb rounding may leave less than 0.
    return satelliteSunward + targetSunward * (closest - std::sqrt(std::max(square, 0.0)));
}

/// The frame with z towards the sun and x on the satellite's side; when the sun stands behind or in
/// front of the Earth, any x will do.
int setSunFrame(const AtVect& sun, const AtVect& satellite, AtRotMat& frame) {
    for (const AtVect& side : {satellite, AtVect{1, 0, 0}, AtVect{0, 1, 0}})
        if (atSetRotMatZX(&sun, &side, &frame) == 0) return 0;
    return -1;
}

/// The angle between the target and the closest point of the terminator that the satellite sees. In
/// the sun frame the terminator is the circle around the Earth's centre with z = 0.
double terminatorAngle(const AtVect& satellite, const AtVect& target, double radius) {
    if (radius > satellite.x) return notVisible;
    struct Sample {
        double place, value;  // along the circle; minus the cosine of the angle
    };
    const double constant = target.x * satellite.x + target.z * satellite.z;
    const double squares = radius * radius + satellite.x * satellite.x + satellite.z * satellite.z;
    const auto sample = [&](double place) -> Sample {
        const double x = radius * std::cos(place), y = radius * std::sin(place);
        return {place, (constant - x * target.x - y * target.y) /
                           std::sqrt(squares - 2 * satellite.x * x)};
    };
    const auto between = [&](const Sample& a, const Sample& b) {
        return sample((a.place + b.place) / 2);
    };

    // The interval that holds the least value loses one of its outer parts in each step. The new
    // sample goes to the upper and the lower half of what is left in turn.
    const double end = std::acos(radius / satellite.x);
    Sample low = sample(-end), lower = sample(-end / 2), upper = sample(0), high = sample(end);
    for (int step = 0; step < 100; ++step) {
        if (high.place - low.place + std::fabs(high.value - low.value) <= 1e-9) break;
        const double left = std::min(low.value, lower.value);
        const bool isLeft = left <= upper.value && left <= high.value;
        const bool isUpperTurn = step % 2 == 0;
        if (isLeft) {
            high = upper;
            if (isUpperTurn) {
                upper = between(lower, upper);
            } else {
                upper = lower;
                lower = between(low, lower);
            }
        } else {
            low = lower;
            if (isUpperTurn) {
                lower = upper;
                upper = between(upper, high);
            } else {
                lower = between(lower, upper);
            }
        }
    }
    const double least = std::min({low.value, lower.value, upper.value, high.value});
    return std::acos(std::clamp(-least, -1.0, 1.0));
}

}  // namespace

int atEarthElev(const AtVect* satellite, const AtVect* target, const AtVect* sun, int* state,
                double elevation[3]) {
    double &limb = elevation[0], &day = elevation[1], &night = elevation[2];
    limb = elevationAboveLimb(*satellite, *target);
    AtRotMat frame;
    if (std::isnan(limb) || setSunFrame(*sun, *satellite, frame) != 0) return -1;
    AtVect from, to;
    atRotVect(&frame, satellite, &from);
    atRotVect(&frame, target, &to);

    if (from.x <= earthRadius) {  // in the cylinder of the Earth's shadow or in front of it
        day = from.z > 0 ? limb : notVisible;
        night = from.z > 0 ? notVisible : limb;
    } else {
        const double terminator = terminatorAngle(from, to, earthRadius);
        if (limb > 0) {
            const double sunward = std::fabs(atScalProd(satellite, target)) * to.z + from.z;
            day = sunward >= 0 ? limb : terminator;
            night = sunward >= 0 ? terminator : limb;
        } else {
            const bool isDay = sunwardOfHit(*satellite, *target, from.z, to.z) >= 0;
            day = isDay ? -terminator : terminator;
            night = -day;
        }
    }
    *state = limb > 0 ? 0 : day > 0 ? 1 : 2;
    return 0;
}

int atEarthOccult(const AtVect* satellite, const AtVect* target, const AtVect* sun, int* state,
                  double* elevation) {
    *elevation = elevationAboveLimb(*satellite, *target);
    AtVect towardsSun;
    if (std::isnan(*elevation)) return -1;
    if (*elevation > -1e-12) {
        *state = 0;
        return 0;
    }
    if (atNormVect(sun, &towardsSun) != 0) return -1;
    const double sunward = sunwardOfHit(*satellite, *target, atScalProd(&towardsSun, satellite),
                                        atScalProd(&towardsSun, target));
    *state = sunward >= 0 ? 2 : 1;
    return 0;
}

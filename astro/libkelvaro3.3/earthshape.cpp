#include <cmath>

#include "arithmetic/angles.h"
#include "atearth.h"
#include "attime.h"
#include "earthradius.h"

namespace {

using angles::pi;
using kelvaro::earthRadius;

constexpr double squaredEccentricity = 0.0066943800229;
constexpr double squaredAxisRatio = 1 - squaredEccentricity;
constexpr double axisRatio = 0.996647189318818;  // polar to equatorial

/// Below this, in equatorial radii, a distance counts as none.
constexpr double negligible = 1e-10;

struct MeridianPoint {
    double x, z;  ///< from the Earth's axis and from the equator's plane, in equatorial radii
};

/// A place on the northern half of the meridian's ellipse, by the sine of its reduced latitude.
struct Foot {
    double sine, cosine;

    explicit Foot(double value) : sine(value), cosine(std::sqrt(std::fmax(1 - value * value, 0))) {}
    MeridianPoint to(const MeridianPoint& point) const {
        return {point.x - cosine, point.z - axisRatio * sine};
    }
};

/// The place on the ellipse whose normal leads to the point.
Foot findFoot(const MeridianPoint& point) {
    const auto& [x, z] = point;
    // How far from perpendicular the way to the point is shrinks to 0 between the equator and the
    // pole; each step divides the interval left in the ratio of that value at its ends.
    double low = 0, high = 1;
    double lowWeight = axisRatio * z / std::hypot(x - 1, z);
    double highWeight = x / std::hypot(x, z - axisRatio);
    Foot foot(z / std::sqrt(z * z + squaredAxisRatio * x * x));
    // A few steps do. Close to the ellipsoid and to the poles rounding noise keeps the weight from
    // reaching its limit.
    for (int step = 0; step < 30; ++step) {
        const MeridianPoint way = foot.to(point);
        const double length = std::hypot(way.x, way.z);
        if (length < negligible) break;
        const double along = axisRatio * foot.cosine * way.z - foot.sine * way.x;
        const double weight = std::fabs(along) / length;
        (along > 0 ? low : high) = foot.sine;
        (along > 0 ? lowWeight : highWeight) = weight;
        if (weight < negligible) break;
        foot = Foot((highWeight * low + lowWeight * high) / (lowWeight + highWeight));
    }
    return foot;
}

}  // namespace

int atSetGeoRM(AtRotMat* rm, double mjd) {
    double siderealTime = 0;
    const int status = atSidereal(mjd, &siderealTime);
    const AtVect axis{0, 0, 1};
    atSetRotMat(&axis, siderealTime, rm);
    return status;
}

int atGeodetic(const AtVect* celestial, AtVect* earthFixed, double mjd) {
    AtRotMat rm;
    const int status = atSetGeoRM(&rm, mjd);
    atRotVect(&rm, celestial, earthFixed);
    return status;
}

int atInvGeodetic(const AtVect* earthFixed, AtVect* celestial, double mjd) {
    AtRotMat rm, inverse;
    const int status = atSetGeoRM(&rm, mjd);
    atInvRotMat(&rm, &inverse);
    atRotVect(&inverse, earthFixed, celestial);
    return status;
}

int atGeographic(const AtPolVect* geographic, AtVect* earthFixed) {
    const auto& [height, lon, lat] = *geographic;
    const double sinLat = std::sin(lat), cosLat = std::cos(lat);
    const double normal = earthRadius / std::sqrt(1 - squaredEccentricity * sinLat * sinLat);
    *earthFixed = {(normal + height) * cosLat * std::cos(lon),
                   (normal + height) * cosLat * std::sin(lon),
                   (normal * squaredAxisRatio + height) * sinLat};
    return 0;
}

int atGeodesic(const AtPolVect* geographic, AtVect* earthFixed) {
    return atGeographic(geographic, earthFixed);
}

int atGeographicToGeodetic(const AtPolVect* geographic, AtVect* earthFixed) {
    return atGeographic(geographic, earthFixed);
}

int atEllipsoid(const AtPolVect* earthFixed, double* latitude, double* height) {
    AtVect position;
    atPolToVect(earthFixed, &position);
    const MeridianPoint point{std::hypot(position.x, position.y) / earthRadius,
                              std::fabs(position.z) / earthRadius};
    if (point.z < negligible) {
        *latitude = 0;
        *height = earthRadius * (std::hypot(point.x, point.z) - 1);
        return point.x < negligible ? -1 : 0;
    }
    if (point.x < negligible) {
        *latitude = std::copysign(pi / 2, position.z);
        *height = earthRadius * (std::hypot(point.x, point.z) - axisRatio);
        return 0;
    }
    const Foot foot = findFoot(point);
    const MeridianPoint way = foot.to(point);
    const MeridianPoint normal{squaredAxisRatio * foot.cosine, axisRatio * foot.sine};
    const double length = std::hypot(normal.x, normal.z);
    *latitude = std::copysign(std::atan2(normal.z, normal.x), position.z);
    *height = earthRadius * length * (normal.z > normal.x ? way.z / normal.z : way.x / normal.x);
    return 0;
}

int atGeodeticToGeographic(const AtVect* earthFixed, AtPolVect* geographic) {
    AtPolVect polar;
    atVectToPol(earthFixed, &polar);
    geographic->lon = polar.lon;
    return atEllipsoid(&polar, &geographic->lat, &geographic->r);
}

int atGeodcr(const AtVect* satellite, double* height, double* longitude, double* latitude,
             double mjd) {
    AtVect earthFixed;
    AtPolVect geographic;
    atGeodetic(satellite, &earthFixed, mjd);
    atGeodeticToGeographic(&earthFixed, &geographic);
    *height = geographic.r;
    *longitude = geographic.lon;
    *latitude = geographic.lat;
    return 0;
}

int atGroundCoord(const AtVect* station, AtRotMat* rm) {
    const AtVect pole{0, 0, 1};
    return atSetRotMatZX(station, &pole, rm);
}

int atAzElSet(const AtPolVect* geographic, AtVect* station, AtRotMat* rm) {
    atGeographic(geographic, station);
    const AtPolVect zenith{1, geographic->lon, geographic->lat};
    const AtPolVect north{1, geographic->lon + pi, pi / 2 - geographic->lat};
    AtVect z, x;
    atPolToVect(&zenith, &z);
    atPolToVect(&north, &x);
    atSetRotMatZX(&z, &x, rm);
    return 0;
}

int atAzEl(const AtVect* target, const AtVect* station, const AtRotMat* rm, AtPolVect* azEl) {
    AtVect way, local;
    atSubVect(target, station, &way);
    atRotVect(rm, &way, &local);
    const int status = atVectToPol(&local, azEl);
    azEl->lon = angles::twoPi - azEl->lon;  // the y axis points west
    return status;
}

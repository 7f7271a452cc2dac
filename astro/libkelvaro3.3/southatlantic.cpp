/*
 * Tells whether a geographic position, given in radians, lies inside one of four outlines over the
 * South Atlantic. Place turns the position into degrees, each outline tests it with flat plane
 * geometry, and atSAA picks the outline by number.
 */
#include "arithmetic/angles.h"
#include "atsaa.h"

namespace {

struct Place {
    double lon, lat;  // degrees, lon from -180 up to 180

    Place(double longitude, double latitude)
        : lon(longitude * angles::degreesPerRadian), lat(latitude * angles::degreesPerRadian) {
        // Takes off one turn at most, so 350 becomes -10, but input must lie from -180 up to 540
        // degrees.
        if (lon >= 180) lon -= 360;
    }
    bool isInCircle(double centreLon, double centreLat, double radius) const {
        const double x = lon - centreLon, y = lat - centreLat;
        return x * x + y * y < radius * radius;
    }
};

}  // namespace

// On the joining line, longitude -2 has its limit at latitude -17 * 32 / 64 = -8.5.
int atBrazil(int* inside, double longitude, double latitude) {
    const Place place(longitude, latitude);
    // Two circles, joined by the line from longitude -34, latitude 0 to longitude 30, latitude -17.
    if (place.lon <= -83 || place.lon >= 60)
        *inside = false;
    else if (place.lon < -34)
        *inside = place.isInCircle(-34, -70, 70);
    else if (place.lon < 30)
        *inside = -17 * (place.lon + 34) > 64 * place.lat;
    else
        *inside = place.isInCircle(30, -47, 30);
    return 0;
}

// The parabola reaches furthest north near longitude -19.5, at latitude -9.7.
int atWQJBrazil(int* inside, double longitude, double latitude) {
    const auto [lon, lat] = Place(longitude, latitude);
    *inside = lat <= -0.0042677 * lon * lon - 0.1666 * lon - 11.33;
    return 0;
}

// The slanting sides meet the flat top, latitude -20, at longitudes -45 and -15.
int atSTTBrazil(int* inside, double longitude, double latitude) {
    const auto [lon, lat] = Place(longitude, latitude);
    *inside =
        lon >= -60 && lon <= -10 && lat <= -20 && lat <= 10 + 2 * lon / 3 && lat <= -2 * lon - 50;
    return 0;
}

int atJQTBrazil(int* inside, double longitude, double latitude) {
    const auto [lon, lat] = Place(longitude, latitude);
    *inside =
        lon >= -85 && lon <= 10 && lat < 2 && lat <= 24 + 0.4 * lon && lat <= -0.56 * lon - 14.4;
    return 0;
}

// Outlines are numbered 0 to 3 in the order of the table; another number gives -1 and leaves
// inside false.
int atSAA(int outline, const AtPolVect* position, int* inside) {
    constexpr decltype(&atBrazil) outlines[] = {atBrazil, atWQJBrazil, atSTTBrazil, atJQTBrazil};
    *inside = false;
    return outline >= 0 && outline < 4 ? outlines[outline](inside, position->lon, position->lat)
                                       : -1;
}

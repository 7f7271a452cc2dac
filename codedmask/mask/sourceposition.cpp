/*
 * Turns the name of a coordinate type into its number, and a position of that type into a
 * Cartesian vector with its length. The caller passes the number from the first function to the
 * second, which replaces v in place and leaves it alone when it returns -1.
 */
#include <strings.h>

#include <cmath>
#include <cstdio>
#include <cstring>

#include "arithmetic/angles.h"
#include "arithmetic/vector3.h"
#include "quastor.h"

using vector3::Vector;

namespace {

// Callers see these numbers as plain ints; 0 stays free for an unknown name.
enum Type { cartesian = 1, unit, fswlonlat, grmclonlat, sky, tanxy };

constexpr struct {
    Type type;
    const char* name;
    int compared;  ///< letters; more may follow
} types[] = {{cartesian, "cartesian", 9},   {unit, "unit", 9}, {fswlonlat, "fswlonlat", 9},
             {grmclonlat, "grmclonlat", 9}, {sky, "sky", 9},   {tanxy, "tanxy", 5}};

}  // namespace

int znq_coordtype(const char* name, char* out_name) {
    if (out_name) *out_name = '\0';
    if (!name) return 0;
    // The comparison ignores case and ends with the shorter name, so "unit" must match as a whole,
    // whereas "tanxyz" passes for "tanxy" after five letters.
    for (const auto& [type, known, compared] : types)
        if (strncasecmp(name, known, compared) == 0) {
            if (out_name) std::strcpy(out_name, known);
            return type;
        }
    return 0;
}

int znq_coordver(int type, double v[3], const double ang[2], double* dist) {
    const double height = v[2];
    Vector position = vector3::fromArray(v);
    if (type == unit) {
        const double square = v[0] * v[0] + v[1] * v[1];
        // Written this way, the test refuses NaN too, and a direction at right angles to the axis.
        if (!(square < 1)) {
            std::fputs("Using 'unit' coordinates, ux^2 + uy^2 must not\nexceed unity.\n", stderr);
            return -1;
        }
        position.z = std::sqrt(1 - square);
    } else if (type == fswlonlat) {
        const double azimuth = angles::radians(ang[0]), polar = angles::radians(ang[1]);
        position = {std::cos(azimuth) * std::sin(polar), -std::sin(azimuth) * std::sin(polar),
                    std::cos(polar)};
    } else if (type == grmclonlat) {
        return -1;
    } else if (type == sky) {
        const double longitude = angles::radians(ang[0]), latitude = angles::radians(ang[1]);
        position = {std::cos(longitude) * std::cos(latitude),
                    std::sin(longitude) * std::cos(latitude), std::sin(latitude)};
    } else if (type == tanxy) {
        position = vector3::unit(Vector{v[0], v[1], 1});
    }
    // Stretches the direction until its z is the height: tangents 1 and 0 with height 10 give (10,
    // 0, 10). Cartesian positions get the factor 1.
    if (type != sky && position.z > 0 && height > 0) position = (height / position.z) * position;
    vector3::toArray(position, v);
    *dist = vector3::length(position);
    return 0;
}

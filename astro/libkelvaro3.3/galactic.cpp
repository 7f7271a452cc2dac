/*
 * Rotates directions between equatorial and galactic axes, in radians. Each frame has one matrix,
 * used as it stands towards galactic coordinates and inverted for the way back. The B1950 pair
 * also has to take the E-terms of aberration out of FK4 places or put them in, always on the
 * equatorial side of the rotation.
 */
#include "atrotation.h"
#include "fk4fk5.h"

namespace {

// The IAU 1958 system in both equatorial frames; the rows are the galactic axes.
constexpr AtRotMat fromB1950{{{-0.066988739415, -0.872755765852, -0.483538914632},
                              {0.492728466075, -0.450346958020, 0.744584633283},
                              {-0.867600811151, -0.188374601723, 0.460199784784}}};
constexpr AtRotMat fromJ2000{{{-0.054875539726, -0.873437108010, -0.483834985808},
                              {0.494109453312, -0.444829589425, 0.746982251810},
                              {-0.867666135858, -0.198076386122, 0.455983795705}}};

// The radius of 1 makes this a pure direction. The third row yields sin(b): for the J2000 pole
// that is 0.455983795705, so b is about 27.13 degrees.
void turn(const AtRotMat& rm, double lon, double lat, double* newLon, double* newLat) {
    const AtPolVect before{1, lon, lat};
    AtVect x, y;
    AtPolVect after;
    atPolToVect(&before, &x);
    atRotVect(&rm, &x, &y);
    atVectToPol(&y, &after);
    *newLon = after.lon;
    *newLat = after.lat;
}

void turnBack(const AtRotMat& rm, double lon, double lat, double* newLon, double* newLat) {
    AtRotMat inverse;
    atInvRotMat(&rm, &inverse);
    turn(inverse, lon, lat, newLon, newLat);
}

constexpr double epoch1950 = 1950;

}  // namespace

int sla_eqgal__(const double* ra, const double* dec, double* l, double* b) {
    turn(fromJ2000, *ra, *dec, l, b);
    return 0;
}

int sla_galeq__(const double* l, const double* b, double* ra, double* dec) {
    turnBack(fromJ2000, *l, *b, ra, dec);
    return 0;
}

int sla_eg50__(const double* ra1950, const double* dec1950, double* l, double* b) {
    double ra, dec;
    // The matrix relates places free of E-terms, so they go before the turn; sla_ge50__ mirrors
    // this by adding them last.
    sla_subet__(ra1950, dec1950, &epoch1950, &ra, &dec);
    turn(fromB1950, ra, dec, l, b);
    return 0;
}

int sla_ge50__(const double* l, const double* b, double* ra1950, double* dec1950) {
    double ra, dec;
    turnBack(fromB1950, *l, *b, &ra, &dec);
    return sla_addet__(&ra, &dec, &epoch1950, ra1950, dec1950);
}

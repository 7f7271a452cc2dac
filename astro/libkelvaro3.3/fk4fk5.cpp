/*
 * Converts star places between the FK4 system of B1950 and the FK5 system of J2000, and moves them
 * by their proper motion. Angles become unit vectors, matrices and small additions act on these,
 * and toAngles turns the sum back into angles. The E-terms, a small shift contained in FK4 places,
 * are taken off on the way to FK5 and put on again on the way to FK4. Angles are in radians and
 * proper motions in radians a year; inside, the rates are often in arcseconds a century, with
 * arcsecondsPerCentury as the factor between the two.
 */
#include "fk4fk5.h"

#include <cmath>

#include "arithmetic/angles.h"
#include "atrotation.h"

using angles::pi, angles::twoPi;

namespace {

/// Arcseconds a century in a radian a year.
constexpr double arcsecondsPerCentury = 100 * 60 * 60 * 360 / twoPi;

// The standard transformation between both systems. Rates of change are in arcseconds a century.
constexpr AtRotMat toFk5{{{0.9999256782, -0.0111820611, -0.0048579477},
                          {0.0111820610, 0.9999374784, -0.0000271765},
                          {0.0048579479, -0.0000271474, 0.9999881997}}};
// Gives the motion in FK5 of a place at rest in FK4. A product with it must be divided by
// arcsecondsPerCentury before it is added to a place.
constexpr AtRotMat toFk5Rate{{{-0.000551, -0.238565, 0.435739},
                              {0.238514, -0.002667, -0.008541},
                              {-0.435623, 0.012254, 0.002117}}};
// This and the next three matrices belong together: place to place, motion to place, place to
// motion and motion to motion. The motions on either side are in arcseconds a century.
constexpr AtRotMat toFk4{{{0.9999256795, 0.0111814828, 0.0048590039},
                          {-0.0111814828, 0.9999374849, -0.0000271771},
                          {-0.0048590040, -0.0000271557, 0.9999881946}}};
constexpr AtRotMat toFk4FromRate{{{-0.00000242389840, -0.00000002710544, -0.00000001177742},
                                  {0.00000002710544, -0.00000242392702, 0.00000000006585},
                                  {0.00000001177742, 0.00000000006585, -0.00000242404995}}};
constexpr AtRotMat toFk4Rate{{{-0.000551, 0.238509, -0.435614},
                              {-0.238560, -0.002667, 0.012254},
                              {0.435730, -0.008541, 0.002117}}};
constexpr AtRotMat toFk4RateFromRate{{{0.99990432, 0.01118145, 0.00485852},
                                      {-0.01118145, 0.99991613, -0.00002717},
                                      {-0.00485852, -0.00002717, 0.99996684}}};

// The E-terms of 1950 and their change in arcseconds a century.
constexpr AtVect eTerms{-1.62557e-6, -3.1919e-7, -1.3843e-7};
// Unlike eTerms, which is in radians, this needs dividing by arcsecondsPerCentury to become a
// change in a year.
constexpr AtVect eTermsRate{1.245e-3, -1.58e-3, -6.59e-4};

AtVect direction(double lon, double lat) {
    const AtPolVect polar{1, lon, lat};
    AtVect v;
    atPolToVect(&polar, &v);
    return v;
}

// The vector's length drops out, so callers may pass sums that are no longer unit vectors.
void toAngles(const AtVect& v, double* lon, double* lat) {
    AtPolVect polar;
    atVectToPol(&v, &polar);
    *lon = polar.lon;
    *lat = polar.lat;
}

AtVect eTermsAt(double epoch) {
    double terms[3];
    sla_etrms__(&epoch, terms);
    return vector3::fromArray(terms);
}

/// The change of a star's unit vector by its proper motion and its radial motion, both in one unit.
AtVect spaceMotion(double ra, double dec, double pmRa, double pmDec, double radial) {
    // The derivative of the unit vector by both angles, with the radial part along the vector
    // itself. pmRa is the change of the right ascension as such, without a factor cos(dec).
    const AtVect p = direction(ra, dec);
    return {-pmRa * p.y - pmDec * std::cos(ra) * std::sin(dec) + radial * p.x,
            pmRa * p.x - pmDec * std::sin(ra) * std::sin(dec) + radial * p.y,
            pmDec * std::cos(dec) + radial * p.z};
}

}  // namespace

int sla_dcs2c__(const double* lon, const double* lat, double* v) {
    vector3::toArray(direction(*lon, *lat), v);
    return 0;
}

int sla_dcc2s__(const double* v, double* lon, double* lat) {
    // At the poles the longitude is undefined and set to 0.
    const double r = std::sqrt(v[0] * v[0] + v[1] * v[1]);
    *lon = r == 0 ? 0 : std::atan2(v[1], v[0]);
    *lat = std::atan2(v[2], r);
    return 0;
}

// The matrix is stored column by column, as in Fortran: row i of column j is at i + 3 j.
int sla_dmxv__(const double* matrix, const double* v, double* product) {
    // Copies, so that product may be the same array as v.
    const double x = v[0], y = v[1], z = v[2];
    for (int i = 0; i < 3; ++i) product[i] = matrix[i] * x + matrix[i + 3] * y + matrix[i + 6] * z;
    return 0;
}

// Multiplies by the transposed matrix, which for a rotation is the inverse and so undoes
// sla_dmxv__.
int sla_dimxv__(const double* matrix, const double* v, double* product) {
    const double x = v[0], y = v[1], z = v[2];
    for (int i = 0; i < 3; ++i)
        product[i] = matrix[3 * i] * x + matrix[3 * i + 1] * y + matrix[3 * i + 2] * z;
    return 0;
}

double sla_dvdv__(const double* va, const double* vb) {
    return dot(vector3::fromArray(va), vector3::fromArray(vb));
}

double sla_dranrm__(const double* angle) { return angles::wrapped(*angle); }

double sla_drange__(const double* angle) {
    // Brings an angle to between -pi and pi: 3.5 is beyond pi and becomes 3.5 - 2 pi, about
    // -2.783. Exactly pi changes its sign.
    const double rest = std::fmod(*angle, twoPi);
    return std::fabs(rest) < pi ? rest : rest - std::copysign(twoPi, *angle);
}

// From a Besselian epoch to an MJD, counted in tropical years: 1950 gives about 33281.923.
double sla_epb2d__(const double* epoch) { return 15019.81352 + (*epoch - 1900) * 365.242198781; }

// From an MJD to a Julian epoch, with years of 365.25 days.
double sla_epj__(const double* mjd) { return 2000 + (*mjd - 51544.5) / 365.25; }

int sla_etrms__(const double* epoch, double* terms) {
    // Julian centuries from 1950, and the Earth's orbit then.
    const double t = (*epoch - 1950) * 0.0100002135903;
    const double eccentricity = 0.01673011 - (0.00004193 + 0.000000126 * t) * t;
    const double obliquity =
        (84404.836 - (46.8495 + (0.00319 + 0.00181 * t) * t) * t) * angles::radiansPerArcsec;
    const double perihelion =
        (1015489.951 + (6190.67 + (1.65 + 0.012 * t) * t) * t) * angles::radiansPerArcsec;
    // The eccentricity times the constant of aberration: in 1950 about 0.343 arcseconds or
    // 1.662e-6 radians, the length of eTerms.
    const double size = eccentricity * 20.49552 * angles::radiansPerArcsec;
    terms[0] = size * std::sin(perihelion);
    terms[1] = -size * std::cos(perihelion) * std::cos(obliquity);
    terms[2] = -size * std::cos(perihelion) * std::sin(obliquity);
    return 0;
}

int sla_addet__(const double* ra, const double* dec, const double* epoch, double* raWith,
                double* decWith) {
    toAngles(direction(*ra, *dec) + eTermsAt(*epoch), raWith, decWith);
    return 0;
}

int sla_subet__(const double* raWith, const double* decWith, const double* epoch, double* ra,
                double* dec) {
    const AtVect terms = eTermsAt(*epoch), v = direction(*raWith, *decWith);
    // Takes off only the part of the terms across the line of sight, as the part along it doesn't
    // change the direction. This undoes sla_addet__ up to the square of the terms, some 1e-12
    // radians.
    toAngles(v + dot(v, terms) * v - terms, ra, dec);
    return 0;
}

int sla_fk45z__(const double* ra1950, const double* dec1950, const double* epoch, double* ra2000,
                double* dec2000) {
    const AtVect place = direction(*ra1950, *dec1950);
    // The E-terms at the epoch of the place, by a linear change from 1950.
    const AtVect terms = eTerms + (*epoch - 1950) / arcsecondsPerCentury * eTermsRate;
    const AtVect mean = place - terms + dot(place, terms) * place;
    // FK4 turns against FK5, which moves a star that FK5 has at rest.
    const double mjd = sla_epb2d__(epoch);
    // The rates count from J2000 in Julian years, so the Besselian epoch is converted first: 1950
    // becomes 1949.99979 and years is -50.00021.
    const double years = sla_epj__(&mjd) - 2000;
    toAngles(toFk5 * mean + years / arcsecondsPerCentury * (toFk5Rate * mean), ra2000, dec2000);
    return 0;
}

int sla_fk524__(const double* ra2000, const double* dec2000, const double* pmRa2000,
                const double* pmDec2000, const double* parallax2000, const double* velocity2000,
                double* ra1950, double* dec1950, double* pmRa1950, double* pmDec1950,
                double* parallax1950, double* velocity1950) {
    // A speed of 1 km/s covers 21.095 astronomical units in a century; times a parallax in
    // arcseconds this is a motion in arcseconds a century.
    constexpr double arcsecondsPerCenturyOfKmPerSecond = 21.095;
    const double parallax = *parallax2000, velocity = *velocity2000;
    // These values also remain as the result when the star stands at a pole, where the new ones
    // can't be found.
    double pmRa = *pmRa2000 * arcsecondsPerCentury, pmDec = *pmDec2000 * arcsecondsPerCentury;
    const AtVect place = direction(*ra2000, *dec2000);
    const AtVect motion = spaceMotion(*ra2000, *dec2000, pmRa, pmDec,
                                      arcsecondsPerCenturyOfKmPerSecond * velocity * parallax);
    const AtVect mean = toFk4 * place + toFk4FromRate * motion;
    const AtVect meanRate = toFk4Rate * place + toFk4RateFromRate * motion;

    // The E-terms belong to a unit vector; the first pass finds the length that they lead to.
    const double along = dot(mean, eTerms), rateAlong = dot(mean, eTermsRate);
    // Here the terms are scaled by the length of mean as a first estimate; the length that results
    // scales them in r and u.
    const double size = length(mean + length(mean) * eTerms - along * mean);
    const AtVect r = mean + size * eTerms - along * mean;
    const AtVect u = meanRate + size * eTermsRate - rateAlong * r;

    // The inputs have all been read by now, so the outputs may be the same variables.
    toAngles(r, ra1950, dec1950);
    const double square = r.x * r.x + r.y * r.y, axisDistance = std::sqrt(square);
    // At the pole the right ascension has no direction to change in, and both quotients would
    // divide by 0.
    if (axisDistance > 1e-30) {
        // The derivatives of atan2(y, x) and of atan2(z, axisDistance) along u. With r = (1, 0, 0)
        // and u = (0, 2, 0), pmRa is 2 and pmDec is 0.
        pmRa = (r.x * u.y - r.y * u.x) / square;
        pmDec =
            (u.z * square - r.z * (r.x * u.x + r.y * u.y)) / ((square + r.z * r.z) * axisDistance);
    }
    *pmRa1950 = pmRa / arcsecondsPerCentury;
    *pmDec1950 = pmDec / arcsecondsPerCentury;
    // Without a parallax the velocity would be divided by 0, so both values pass through
    // unchanged.
    const bool isNear = parallax > 1e-30;
    *velocity1950 =
        isNear ? dot(r, u) / (parallax * arcsecondsPerCenturyOfKmPerSecond * size) : velocity;
    *parallax1950 = isNear ? parallax / size : parallax;
    return 0;
}

int sla_pm__(const double* ra0, const double* dec0, const double* pmRa, const double* pmDec,
             const double* parallax, const double* velocity, const double* epoch0,
             const double* epoch1, double* ra1, double* dec1) {
    constexpr double radiansPerYearOfKmPerSecond = 0.21094502 * angles::radiansPerArcsec;
    const AtVect motion = spaceMotion(*ra0, *dec0, *pmRa, *pmDec,
                                      radiansPerYearOfKmPerSecond * *velocity * *parallax);
    // The star moves in a straight line through space, so a long interval also changes its
    // apparent rate. The epochs must count the same years as the proper motions.
    toAngles(direction(*ra0, *dec0) + (*epoch1 - *epoch0) * motion, ra1, dec1);
    return 0;
}

int sla_fk54z__(const double* ra2000, const double* dec2000, const double* epoch, double* ra1950,
                double* dec1950, double* pmRa1950, double* pmDec1950) {
    const double none = 0, epoch1950 = 1950;
    double ra, dec, parallax, velocity;
    // A star at rest in FK5 still gets a proper motion in FK4, because the systems turn against
    // each other.
    sla_fk524__(ra2000, dec2000, &none, &none, &none, &none, &ra, &dec, pmRa1950, pmDec1950,
                &parallax, &velocity);
    // The place found so far is that of 1950; the motion just written to the outputs carries it to
    // the epoch asked for.
    return sla_pm__(&ra, &dec, pmRa1950, pmDec1950, &none, &none, &epoch1950, epoch, ra1950,
                    dec1950);
}

/// The Earth's magnetic field: strength, field lines, McIlwain's L and the cut-off rigidity.
///
/// Plain C names; every argument is passed by reference. Results and state stand in the named data
/// blocks below, so only one thread may use the library. Lengths of field lines and radii are in
/// Earth radii of 6371.2 km and fields in Gauss unless said otherwise. Longitudes run east.
#pragma once

#include <cmath>
#include <cstdint>

namespace toruvin {

/// Main field at 15 epochs. For the Schmidt semi-normalised coefficients of degree n and order m,
/// g is at [m][n][epoch] and h at [n][m - 1][epoch].
struct ReferenceSeries {
    double epochs[15];
    char labels[15][32];       // padded with blanks
    float values[13][13][15];  // nT
    float rates[13][13][15];   // nT a year until the next epoch
    std::int32_t maxDegree[15];
    std::int32_t reserved;
};

/// Coefficients for Gauss-normalised functions, in nT and with their sign turned: g at [m][n], h at
/// [n][m - 1].
struct Coefficients {
    double values[13][13];
    std::int32_t count;  // the maximum degree + 1
};

struct BModel {
    double moment;          // Gauss times Earth radii cubed
    double axisColatitude;  // degrees
    double axisLongitude;   // degrees
    double model;           // of the coefficients that geo_bl_ has loaded
    double reserved;
    double year;  // of these coefficients
    double requestedYear;
    std::int32_t momentFlag;  // 0: a fixed dipole moment
    std::int32_t loaded;      // whether Coefficients still holds this model and year
};

/// The field line between two mirror points.
struct FieldLine {
    std::int32_t capacity, count;
    double arc[200];  // distance from the starting point, positive along the field
    double r[200], colatitude[200], longitude[200];
    double magnitude[200], br[200], btheta[200], bphi[200];
    double reserved[4];
};

/// A trace away from a point. Element 0 is a probe just behind that point, element 1 the point.
struct Trace {
    std::int32_t count;
    double points[100][3];      // r, colatitude and longitude in radians
    double fields[100][3];      // Br, Btheta, Bphi
    double magnitudes[100][4];  // at the point, then at the inner stages of the step that leaves it
    double arcs[100];
    double roundoff[3];
};

/// What the hook for an external field gets, and the solar wind's pressure index in e2.
struct ExternalField {
    std::int32_t model;   // 0: none
    double rotation[10];  // the matrix of trans1_ or trans2_, then the tilt
    const double *e1, *e2, *e3, *e4, *e5;
};

/// A second, smaller model: one set of coefficients for every year, in single precision.
struct BuiltinModel {
    char name[12];  // padded with blanks
    std::int32_t maxDegree;
    float year;
    // In Gauss, normalised for the recursion: degree n starts at [n * n] with g(n,0), g(n,1),
    // h(n,1).
    float coefficients[144];
};

struct Geometry {
    float degree;                           // in radians
    float earthRadius;                      // km
    float equatorialRadius2, polarRadius2;  // km^2
};

/// A point divided by the square of its radius, and the recursion's terms there.
struct Synthesis {
    float point[3];
    float terms[144];
};

/// The cut-off rigidity that xyzmag_ gives for l, also where that is the code of a failure: 0 where
/// field lines reach too far out to be followed, NaN where it can't be known.
inline float soundCutoff(float l, float cutoff) {
    if (!(l < 0)) return cutoff;
    return l == -1 || l == -2 || l == -4 ? 0 : NAN;
}

}  // namespace toruvin

#pragma GCC visibility push(default)
extern "C" {

// --- Reference field ----------------------------------------------------------------------------

extern const toruvin::ReferenceSeries dgrf_;
extern toruvin::Coefficients coeff_;  // what the last readc_ has loaded
extern toruvin::BModel bmodel_;
extern const std::int64_t dgrfbd_, bmodel_block_;  // mark the initialisers of dgrf_ and bmodel_

/// Loads the coefficients for a decimal year. Model 1 stands for 1960, model 2 follows the years
/// around it, any other is the reference series: linear between its epochs, and beyond them with
/// the first or last rate. nterms is the maximum degree + 1, label has 32 characters without an end
/// mark, colat and lon are the dipole axis in degrees. bmodel gets the dipole moment, a fixed one
/// when momflag is 0.
void readc_(const std::int32_t* model, const double* year, std::int32_t* nterms, double* epoch,
            char* label, toruvin::BModel* bmodel, const std::int32_t* momflag, double* colat,
            double* lon);
/// The field at a point given by the sines and cosines of its colatitude and longitude.
void allmag_(const double* r, const double* sinth, const double* costh, const double* sinph,
             const double* cosph, double* br, double* bth, double* bph);
/// The same, with the angles in radians.
void bint_(const double* r, const double* theta, const double* phi, double* br, double* bth,
           double* bph);
/// The field and its magnitude at (r, colatitude, longitude), with the external field for iext > 0.
void btot_(const double* point, const double* a1, const double* a2, const double* a3,
           const double* a4, const double* a5, const double* a6, const std::int32_t* iext,
           double* bvec, double* bmag);
/// The hook for an external field. This one adds nothing.
void bext_(const double* r, const double* theta, const double* phi, const double* a1,
           const double* a2, const double* a3, const double* a4, const double* a5, const double* a6,
           const std::int32_t* iext, double* dbr, double* dbth, double* dbph);

// --- Field lines and L --------------------------------------------------------------------------
//
// L below 0 is a failure:
//   -1  the point's dipole latitude is beyond 80 degrees
//   -2  the line leaves the magnetopause
//   -3  the field falls below 4e-5 Gauss within 8 Earth radii
//   -4  the line takes more than 100 points
//   -7  the field falls in both directions, or isn't a number

extern double field_[3];  // Br, Btheta, Bphi at the starting point
extern toruvin::FieldLine fldlin_;

/// L and the field strength bstart at a geocentric latitude and longitude (degrees) and radius
/// (km), for particles with this pitch angle (degrees). time, in days since 1950, and e1 to e5 only
/// matter for an external field (iext > 0), lonoff is added to the longitude to find the
/// magnetopause.
void shell_(const double* lat, const double* lon, const double* radius, const std::int32_t* iext,
            const double* e1, const double* e2, const double* e3, const double* e4,
            const double* e5, const toruvin::BModel* bmodel, const double* dipcolat,
            const double* diplon, const double* lonoff, const double* time, const double* pitch,
            double* bstart, double* l);
/// The same for r in Earth radii, a rotation already known and a tolerance of the integration.
void fldint_(const double* lat, const double* lon, const double* r, const double* lonoff,
             const double* matrix, const double* tilt, const double* e1, const double* e2,
             const double* e3, const double* e4, const double* e5, const std::int32_t* iext,
             const toruvin::BModel* bmodel, const double* dipcolat, const double* diplon,
             const double* pitch, double* l, double* bstart, const double* tol);
/// Adds one step of length h to the trace. code becomes 0 or that of a failure, without its sign.
void intgrt_(const double* h, toruvin::Trace* trace, std::int32_t* code,
             const toruvin::ExternalField* external, const double* lonoff, const double* lon);
/// From the last step h to the next one. n counts the trace's points; bmag holds their magnitudes,
/// four for each point, and the two vectors are the fields at the last two.
void stepsz_(double* h, const double* h0, const std::int32_t* n, const double* point,
             const double* bmag, const double* bvec_prev, const double* bvec, const double* hmax);
/// y where a field through three points (b, y) reaches bm, its logarithm being a parabola in y. A
/// negative mode gives y and bm at the parabola's extremum.
void intrp_(const double* b, const double* y, double* bm, double* yout, const std::int32_t* mode);
/// The second invariant i from the starting point to each of the n points of a trace, b being its
/// magnitudes, four for each point.
void invr_(const double* bm, const std::int32_t* n, const double* s, const double* b, double* i);
/// Distance of the magnetopause; cospsi is -1 towards the Sun, p the pressure index.
double rmagp_(const double* cospsi, const double* p);
/// L from the mirror field and the second invariant.
double hilton_(const toruvin::BModel* bmodel, const double* bm, const double* i);

/// Unit vector to the Sun, and Greenwich hour angle in radians, t days after 1950-01-01 0h UT.
void sola_(const double* t, double* sun);
void gha_(const double* t, double* gha);
/// Rotation from Earth-fixed to solar-magnetospheric (trans1_) or solar-magnetic (trans2_)
/// coordinates, stored column by column, and the dipole's tilt in degrees.
void trans1_(const double* gha, const double* sun, double* matrix, double* tilt,
             const double* dipcolat, const double* diplon);
void trans2_(const double* gha, const double* sun, double* matrix, double* tilt,
             const double* dipcolat, const double* diplon);

// --- Positions and dates ------------------------------------------------------------------------
//
// TJD is MJD - 40000 in UT. Other days count from 1950-01-01 0h UT.

/// For a position in inertial equatorial coordinates (km): field b, L, vertical cut-off rigidity
/// (GeV/c), invariant latitude (degrees; -999 unless L is above 1) and geo: longitude and geodetic
/// latitude (degrees), altitude (km), local time (hours). The cut-off follows from l even where
/// that is the code of a failure. Outside TJD 0 to 88000 it says so on standard output, and all
/// results are NaN.
void xyzmag_(const float* tjd, const float* pos, float* b, float* l, float* cutoff, float* invlat,
             float* geo);
/// L and the field strength at a geodetic position (degrees, km), for particles that mirror there.
void geo_bl_(const double* year, const double* lon, const double* lat, const double* alt, double* l,
             double* b);
/// The cut-off rigidity for L.
float vercut_(const float* l);
/// Prints and returns the cut-off rigidity at a Julian date. It is 0 where field lines reach too
/// far out to be followed, NaN where it can't be known.
void geomag_(const double* jd, const double* x, const double* y, const double* z, double* cutoff,
             std::int32_t* status);

/// Mode -1 turns a date into days, any other days into a date. Years count from 1900.
void calend_(double* days, const std::int32_t* mode, std::int32_t* year, std::int32_t* month,
             std::int32_t* day, std::int32_t* hour, std::int32_t* minute, double* second);
/// TJD of the day before 1 January; -1 outside 1969 to 2099.
std::int32_t p4tjd_(const std::int32_t* year);
/// Year and day of the year (from 1) for TJD 0 to 88000; beyond them it says so on standard output,
/// and both are 0.
void p4tjdy_(const std::int32_t* tjd, std::int32_t* year, std::int32_t* doy);

/// Inertial to Earth-fixed coordinates.
void gin_car_(const double* days, const double* x, const double* y, const double* z, double* xe,
              double* ye, double* ze);
/// Earth-fixed coordinates (km) to longitude, geodetic latitude (degrees), altitude (km) and local
/// time (hours), secs being the UT seconds of the day.
void car_wm_(const std::int32_t* secs, const double* xe, const double* ye, const double* ze,
             double* lon, double* lat, double* alt, double* lt);
/// Mode 1 turns geodetic latitude and altitude into geocentric latitude and radius, any other does
/// the opposite (degrees, km).
void convrt_(const std::int32_t* mode, double* gdlat, double* gdalt, double* gclat, double* rho);

extern float latitude_;  // the latitude before, for earthcoor_; -1e9 where there is none
/// The longitude of the node and the angle from it, in degrees, for a satellite on a circular orbit
/// inclined by 23 degrees. dir is 1 northwards and -1 southwards; -1e9 finds it from latitude_,
/// without which both results are -1e9.
void earthcoor_(const float* lat, const float* lon, float* dir, float* node, float* arg);

// --- Built-in model -----------------------------------------------------------------------------
//
// It is ready from the start; only the dipole moment that L is counted in can be chosen.

extern toruvin::BuiltinModel gmodel_;
extern toruvin::Geometry gener_;
extern float dipmo_;  // the dipole moment, in Gauss times Earth radii cubed
extern toruvin::Synthesis __BLNK__;

/// Restores the constants, the model and the dipole moment.
void initmagmod_();
/// The model for a decimal year, which only changes its name, and its dipole moment.
void feldcof_(const float* year, float* moment);
/// The field's components and magnitude at a geodetic position (degrees, km).
void feldg_(const float* lat, const float* lon, const float* alt, float* north, float* east,
            float* down, float* total);
/// The field (x, y, z, magnitude) at an Earth-fixed position in Earth radii.
void feldc_(const float* v, float* b1, float* b2, float* b3, float* b4);
/// The recursion alone, for the point in __BLNK__.
void feldi_();

extern float fidb0_[3];  // the point of the last line where the field is lowest

/// L for particles that mirror at a geodetic position, and the field there. code is 1; 2 where the
/// line dips into the Earth, which makes L uncertain; 3 where it reaches beyond 20 Earth radii, L
/// being where it crosses the dipole's equator.
void shellg_(const float* lat, const float* lon, const float* alt, float* lval, std::int32_t* code,
             float* bfield);
/// The same for an Earth-fixed position in Earth radii.
void shellc_(const float* v, float* lval, std::int32_t* code, float* bfield);
/// The lowest field on the line that shellg_ or shellc_ has followed last, and its distance in
/// Earth radii. Steps are refined from step on until the field rises by less than the share tol in
/// one, which becomes the share reached. ok is 0 where five refinements don't suffice.
void findb0_(const float* step, float* tol, std::int32_t* ok, float* bmin, float* req);
/// For a point p[0..2] in the line's own coordinates, the derivatives p[3..6], the field squared
/// and the inverse of the radius.
void stoer_(float* p, float* bsq, float* r);
}
#pragma GCC visibility pop

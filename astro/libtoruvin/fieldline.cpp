/*
 * Follows the Earth's magnetic field line through a point to where particles of a given pitch
 * angle mirror, and derives their second invariant and L from it. After fldint_ has checked the
 * start, a MirrorTrace lets stepsz_ choose and intgrt_ take steps until intrp_ can place the
 * mirror point, on both sides unless the start itself mirrors. The invariant is summed over the
 * same points and hilton_ turns it into L. Failures are thrown up to fldint_, which reports them
 * as a negative L. Calls overwrite the globals field_ and fldlin_, so they must not overlap.
 */
#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "arithmetic/vector3.h"
#include "toruvin.h"

using angles::degrees, angles::radians, angles::twoPi;
using toruvin::ExternalField;
using toruvin::Trace;
using vector3::fromArray, vector3::toArray, vector3::Vector;

namespace {

// fldint_ returns these in *l with the sign changed, so a start beyond the magnetopause gives L =
// -2. Callers see the numbers, and advance() takes any code but 0 for a failure.
enum class Failure : std::int32_t {
    none = 0,
    nearMagneticPole = 1,
    beyondMagnetopause = 2,
    weakField = 3,
    tooManyPoints = 4,
    noRisingField = 7
};

constexpr double earthRadius = 6371.2;  // km

Vector direction(double colatitude, double longitude) {
    return {std::sin(colatitude) * std::cos(longitude), std::sin(colatitude) * std::sin(longitude),
            std::cos(colatitude)};
}

void findField(const double* point, const ExternalField& external, double* field,
               double* magnitude) {
    btot_(point, external.rotation, external.e1, external.e2, external.e3, external.e4, external.e5,
          &external.model, field, magnitude);
}

/// The change of r, colatitude and longitude with the distance along the field.
Vector slopeAlong(const double* point, const double* field, double magnitude) {
    // An arc of length ds moves r by ds * Br / B, but the angles by such a length divided by r,
    // and longitude by r * sin(colatitude). The field must not be 0 and the point must be off the
    // axis, hence the lower bound of 1e-12 on the start's colatitude.
    const double scale = point[0] * magnitude;
    return {field[0] / magnitude, field[1] / scale, field[2] / (scale * std::sin(point[1]))};
}

/// longitude is in degrees, 0 being midnight.
Failure checkReach(double r, double magnitude, double longitude, const ExternalField& external) {
    if (r > 8) {
        const double cosine = std::cos(radians(longitude));
        return r > rmagp_(&cosine, external.e2) ? Failure::beyondMagnetopause : Failure::none;
    }
    return magnitude < 4e-5 ? Failure::weakField : Failure::none;
}

/// Follows a field line from its start to where particles are mirrored.
class MirrorTrace {
public:
    struct Setting {
        const ExternalField& external;
        const double *noonOffset, *longitude;
        double mirrorField, tolerance;
    };

    explicit MirrorTrace(const Setting& chosen) : setting(chosen) {}

    /// Puts a probe on one side of the start, 1 along the field and -1 against it; run() leads to
    /// the other side. Returns the field at the probe.
    double begin(int side, const double* start, const double* field, double magnitude) {
        // Index 0 is the probe and index 1 the start, so the points that follow begin at 2. The
        // probe gives stepsz_ and intrp_ an earlier point to work with. Resetting the count and
        // the roundoff lets one object serve both sides in turn.
        trace.count = 2;
        trace.arcs[0] = side * precision();
        trace.arcs[1] = 0;
        trace.magnitudes[1][0] = magnitude;
        const Vector slope = slopeAlong(start, field, magnitude);
        toArray(fromArray(start) + trace.arcs[0] * slope, trace.points[0]);
        std::copy_n(start, 3, trace.points[1]);
        std::copy_n(field, 3, trace.fields[1]);
        std::fill_n(trace.roundoff, 3, 0);
        findField(trace.points[0], setting.external, trace.fields[0], trace.magnitudes[0]);
        return trace.magnitudes[0][0];
    }

    void run() {
        double step = trace.arcs[0], limit = 100;
        // The sign is opposite to that of the probe's arc, so the trace leaves the probe behind.
        // For a tolerance of 5e-5 the probe lies 0.0071 away and the nominal step is 0.21.
        const double nominal = std::copysign(2.5 * std::pow(setting.tolerance, 0.25), -step);
        for (;;) {
            stepsz_(&step, &nominal, &trace.count, trace.points[last()], trace.magnitudes[0],
                    trace.fields[last() - 1], trace.fields[last()], &limit);
            advance(step);
            if (passedMirror()) return closeIn(step);
            if (trace.magnitudes[last()][0] < trace.magnitudes[last() - 1][0]) continue;
            limit = 100;
            const double rest = toMirror();
            // An estimate behind the last point is no help, so the next step stays unlimited: 100
            // is more than the 1 that stepsz_ allows itself. An estimate ahead limits the step to
            // 0.9 of the way, to stay short of the mirror point.
            if (rest * step <= 0) continue;
            if (std::abs(rest) < precision()) return;
            limit = 0.9 * rest;
        }
    }

    /// The second invariant from the start to the mirror point.
    double invariant() const {
        double invariants[100];
        invr_(&setting.mirrorField, &trace.count, trace.arcs, trace.magnitudes[0], invariants);
        return endsBeyondPoints() ? atMirror(invariants) : invariants[last()];
    }

    /// Number of points for the stored line, from the first one after the start to the mirror
    /// point.
    int length() const { return trace.count - 2 + endsBeyondPoints(); }

    /// Stores them from an index on, upwards (1) or downwards (-1).
    void store(int index, int way) const {
        for (int i = 2; i < length() + 1; ++i, index += way) storePoint(index, i);
        storeMirror(index);
    }

    void storePoint(int index, int i) const {
        storeElement(index, trace.arcs[i], fromArray(trace.points[i]), fromArray(trace.fields[i]),
                     trace.magnitudes[i][0]);
    }

private:
    int last() const { return trace.count - 1; }
    double precision() const { return std::sqrt(setting.tolerance); }
    bool passedMirror() const { return trace.magnitudes[last()][0] >= setting.mirrorField; }
    bool lastStepVanishes() const {
        return std::abs(trace.arcs[last()] - trace.arcs[last() - 1]) <= 1e-10;
    }
    /// With three points, one is the probe, which has no invariant of its own.
    bool endsBeyondPoints() const { return trace.count > 3 && !lastStepVanishes(); }

    void advance(double step) {
        std::int32_t code = 0;
        intgrt_(&step, &trace, &code, &setting.external, setting.noonOffset, setting.longitude);
        if (code) throw Failure{code};
    }

    /// Halves the steps after one that has led past the mirror point.
    void closeIn(double step) {
        // A point past the mirror is dropped and the step tried again at half its length; a point
        // short of it stays and becomes the new base. The search ends when the estimate lies
        // within precision(), or when the step that passes the mirror has shrunk to 1e-10.
        for (;;) {
            if (passedMirror()) {
                if (lastStepVanishes()) return;
                --trace.count;
            }
            step /= 2;
            // After a drop only the probe and the start may be left, too few for the three-point
            // estimate.
            if (trace.count >= 3 && std::abs(toMirror()) < precision()) return;
            advance(step);
        }
    }

    /// A quantity at the mirror point, from its values at the last three points.
    double atMirror(const double* values) const {
        const int first = trace.count - 3;
        double magnitudes[3], mirrorField = setting.mirrorField, value = 0;
        for (int i = 0; i < 3; ++i) magnitudes[i] = trace.magnitudes[first + i][0];
        const std::int32_t mode = 3;
        intrp_(magnitudes, values + first, &mirrorField, &value, &mode);
        return value;
    }

    double toMirror() const { return atMirror(trace.arcs) - trace.arcs[last()]; }

    void storeMirror(int index) const {
        const double arc = endsBeyondPoints() ? atMirror(trace.arcs) : trace.arcs[last()];
        // Coordinates can be constant along the line, so they follow from the arc, not the field.
        const double* arcs = trace.arcs + trace.count - 3;
        Vector point, field;
        for (int i = 0; i < 3; ++i) {
            const double a = arcs[(i + 1) % 3], b = arcs[(i + 2) % 3];
            // Lagrange weights of the parabola through the last three points. Where arc is that of
            // the last point they are 0, 0 and 1, so that point comes out unchanged.
            const double weight = (arc - a) * (arc - b) / ((arcs[i] - a) * (arcs[i] - b));
            point = point + weight * fromArray(trace.points[trace.count - 3 + i]);
            field = field + weight * fromArray(trace.fields[trace.count - 3 + i]);
        }
        field = setting.mirrorField / vector3::length(field) * field;
        storeElement(index, arc, point, field, setting.mirrorField);
    }

    static void storeElement(int index, double arc, const Vector& point, const Vector& field,
                             double magnitude) {
        fldlin_.arc[index] = arc;
        fldlin_.r[index] = point[0];
        fldlin_.colatitude[index] = point[1];
        fldlin_.longitude[index] = point[2];
        fldlin_.magnitude[index] = magnitude;
        fldlin_.br[index] = field[0];
        fldlin_.btheta[index] = field[1];
        fldlin_.bphi[index] = field[2];
    }

    Setting setting;
    Trace trace;
};

/// The second invariant between the mirror points, of which the start is one where half is set.
/// Stores the line.
double followLine(const MirrorTrace::Setting& setting, const double* start, double magnitude,
                  int side, bool half) {
    MirrorTrace trace(setting);
    // The field has to rise towards the probe, so that run(), going the other way, first passes
    // the weaker part of the line. The negated comparison also turns down a probe whose field is
    // NaN.
    if (!(trace.begin(side, start, field_, magnitude) >= magnitude)) {
        side = -side;
        if (!(trace.begin(side, start, field_, magnitude) >= magnitude))
            throw Failure::noRisingField;
    }
    trace.run();
    const int origin = trace.length();
    // The first trace is stored backwards: its mirror point lands at index 0 and the start at
    // origin. A trace stores at most 99 entries, so both sides and the start need no more than 199
    // of the capacity of 200.
    trace.store(origin - 1, -1);
    trace.storePoint(origin, 1);
    fldlin_.count = origin + 1;
    const double invariant = std::abs(trace.invariant());
    if (half) return invariant;

    // The probe now lies where the first trace went, so the second follows the rest of the line.
    // Until that succeeds, fldlin_.count covers the first side and the start.
    trace.begin(-side, start, field_, magnitude);
    trace.run();
    trace.store(origin + 1, 1);
    fldlin_.count += trace.length();
    return invariant + std::abs(trace.invariant());
}

/// The dipole axis, the Sun and the direction across both, in Earth-fixed coordinates.
struct SolarFrame {
    Vector axis, sun, across;

    SolarFrame(double hourAngle, const double* inertialSun, double colatitude, double longitude)
        : axis(direction(radians(colatitude), radians(longitude))) {
        const double cosine = std::cos(hourAngle), sine = std::sin(hourAngle);
        sun = {cosine * inertialSun[0] + sine * inertialSun[1],
               cosine * inertialSun[1] - sine * inertialSun[0], inertialSun[2]};
        across = unit(cross(axis, sun));
    }
};

void setRows(double* matrix, const Vector& x, const Vector& y, const Vector& z) {
    for (int column = 0; column < 3; ++column) {
        matrix[3 * column] = x[column];
        matrix[3 * column + 1] = y[column];
        matrix[3 * column + 2] = z[column];
    }
}

double fractionOf(double value) { return std::fmod(value, 1); }

}  // namespace

double field_[3];
toruvin::FieldLine fldlin_;

void shell_(const double* lat, const double* lon, const double* radius, const std::int32_t* iext,
            const double* e1, const double* e2, const double* e3, const double* e4,
            const double* e5, const toruvin::BModel* bmodel, const double* dipcolat,
            const double* diplon, const double* lonoff, const double* time, const double* pitch,
            double* bstart, double* l) {
    double matrix[9] = {}, tilt = 0;
    if (*iext > 0) {
        double sun[3], hourAngle = 0;
        sola_(time, sun);
        gha_(time, &hourAngle);
        // Models 2 to 4 get the frame whose x axis points to the Sun, other positive ones the
        // frame whose z axis is the dipole axis. At 0 or below, matrix and tilt stay 0 and *time
        // isn't read.
        const auto rotate = *iext >= 2 && *iext <= 4 ? trans1_ : trans2_;
        rotate(&hourAngle, sun, matrix, &tilt, dipcolat, diplon);
    }
    const double r = *radius / earthRadius, tolerance = 5e-5;
    fldint_(lat, lon, &r, lonoff, matrix, &tilt, e1, e2, e3, e4, e5, iext, bmodel, dipcolat, diplon,
            pitch, l, bstart, &tolerance);
}

void fldint_(const double* lat, const double* lon, const double* r, const double* lonoff,
             const double* matrix, const double* tilt, const double* e1, const double* e2,
             const double* e3, const double* e4, const double* e5, const std::int32_t* iext,
             const toruvin::BModel* bmodel, const double* dipcolat, const double* diplon,
             const double* pitch, double* l, double* bstart, const double* tol) try {
    fldlin_.capacity = 200;
    ExternalField external{*iext, {}, e1, e2, e3, e4, e5};
    std::copy_n(matrix, 9, external.rotation);
    external.rotation[9] = *tilt;

    // On the axis itself the line has no longitude to change.
    const double colatitude = std::max(radians(90 - *lat), 1e-12);
    const double start[] = {*r, colatitude, radians(*lon)};
    findField(start, external, field_, bstart);
    const Vector axis = direction(radians(*dipcolat), radians(*diplon));
    const double cosine = std::clamp(dot(direction(start[1], start[2]), axis), -1., 1.);
    const double dipoleLatitude = 90 - degrees(std::acos(cosine));
    if (std::abs(dipoleLatitude) > 80) throw Failure::nearMagneticPole;
    const Failure failure = checkReach(*r, *bstart, *lonoff + *lon, external);
    if (failure != Failure::none) throw failure;

    const double sine = std::sin(radians(*pitch));
    // The ratio of sin^2(pitch) to the field strength is constant along the line, so a particle
    // with a pitch of 30 degrees turns where the field is four times that of the start.
    const double mirrorField = *bstart / (sine * sine);
    const double invariant = followLine({external, lonoff, lon, mirrorField, *tol}, start, *bstart,
                                        dipoleLatitude > 0 ? 1 : -1, *pitch == 90 || *pitch == 180);
    *l = hilton_(bmodel, &mirrorField, &invariant);
} catch (const Failure failure) {
    *l = -static_cast<double>(failure);
}

void intgrt_(const double* h, Trace* trace, std::int32_t* code, const ExternalField* external,
             const double* lonoff, const double* lon) {
    if (trace->count > 99) {
        *code = static_cast<std::int32_t>(Failure::tooManyPoints);
        return;
    }
    // Gill's variant of the Runge-Kutta method, which carries its rounding errors along.
    static const struct {
        double weight, carried, kept;
    } stages[] = {{0.5, 2, 0.5},
                  {1 - std::sqrt(0.5), 1, 1 - std::sqrt(0.5)},
                  {1 + std::sqrt(0.5), 1, 1 + std::sqrt(0.5)},
                  {1. / 6, 2, 0.5}};
    const int last = trace->count - 1;
    double* point = trace->points[last + 1];
    double* field = trace->fields[last + 1];
    std::copy_n(trace->points[last], 3, point);
    std::copy_n(trace->fields[last], 3, field);
    double* magnitude = trace->magnitudes[last];  // the next point's follows the three stages
    // With a constant slope, a step of 1 and no roundoff before, the four changes are 0.5, 0, 0.5
    // and 0, while roundoff goes through 1, 0.7071 and 0.5 back to 0. What a real step leaves
    // there is its rounding error, which the next step takes off again.
    for (const auto& [weight, carried, kept] : stages) {
        const Vector slope = slopeAlong(point, field, *magnitude);
        for (int i = 0; i < 3; ++i) {
            const double step = *h * slope[i];
            const double change = weight * (step - carried * trace->roundoff[i]);
            point[i] += change;
            trace->roundoff[i] += 3 * change - kept * step;
        }
        // The pointer moves on before the field is found. With the last point at index 5, three
        // stages fill magnitudes[5][1] to [5][3] and the fourth writes magnitudes[6][0], the new
        // point's own value. invr_ and stepsz_ rely on this layout.
        findField(point, *external, field, ++magnitude);
    }
    trace->arcs[last + 1] = trace->arcs[last] + *h;
    ++trace->count;
    *code = static_cast<std::int32_t>(checkReach(point[0], *magnitude, *lonoff + *lon, *external));
}

void stepsz_(double* h, const double* h0, const std::int32_t* n, const double* point,
             const double* bmag, const double* bvec_prev, const double* bvec, const double* hmax) {
    const double magnitude = bmag[4 * (*n - 1)], magnitudeBefore = bmag[4 * (*n - 2)];
    const Vector turn = fromArray(bvec) / magnitude - fromArray(bvec_prev) / magnitudeBefore;
    const double curvature = length(turn) / std::abs(*h);
    // The first term is a lower bound for the measured curvature, and fmax also passes over a NaN.
    // With a nominal step of 0.21, the step is at most 0.126 at r = 1 but may reach the limit of 1
    // at r = 4.
    const double scale = std::fmax(5. / 3 / std::pow(*point, 1.5), curvature);
    *h = std::copysign(std::min(1., std::abs(*h0) / scale), *h0);
    if (*n <= 3) *h *= (2 * *n - 3) * 0.2;
    if (std::abs(*h) > std::abs(*hmax)) *h = *hmax;
}

void intrp_(const double* b, const double* y, double* bm, double* yout, const std::int32_t* mode) {
    // Fits ln(b / b[0]) = linear * y + square * y * y, with y counted from y[0]. For b = 1, e and
    // e^4 at y = 0, 1 and 2 the slopes are 1 and 2, so square is 1 and linear 0. For a wanted
    // field of e^9 the roots are -3 and 3, and 3 is taken as the nearer to the last point. The
    // values of y must differ and b must be positive.
    const double y1 = y[1] - y[0], y2 = y[2] - y[0];
    const double slope1 = std::log(b[1] / b[0]) / y1, slope2 = std::log(b[2] / b[0]) / y2;
    const double square = (slope2 - slope1) / (y2 - y1), linear = slope1 - square * y1;
    if (*mode < 0) {
        const double extremum = -linear / (2 * square);
        *yout = y[0] + extremum;
        *bm = b[0] * std::exp((linear + square * extremum) * extremum);
        return;
    }
    const double rise = std::log(*bm / b[0]);
    const double discriminant = linear * linear + 4 * square * rise;
    if (discriminant < 0) {  // the parabola doesn't reach bm: one of y over b does
        const double b1 = b[1] - b[0], b2 = b[2] - b[0], wanted = *bm - b[0];
        const double bend = (y2 / b2 - y1 / b1) / (b2 - b1);
        *yout = y[0] + wanted * (y1 / b1 + bend * (wanted - b1));
    } else if (square == 0) {
        *yout = y[0] + rise / linear;
    } else {
        const double root = std::sqrt(discriminant);
        const double low = (-linear - root) / (2 * square), high = (-linear + root) / (2 * square);
        *yout = y[0] + (std::abs(low - y2) < std::abs(high - y2) ? low : high);
    }
}

void invr_(const double* bm, const std::int32_t* n, const double* s, const double* b, double* i) {
    const auto speed = [bm](double field) { return field < *bm ? std::sqrt(1 - field / *bm) : 0; };
    i[0] = i[1] = 0;
    // Begins at the start, so the probe adds nothing. The weights are those of the four Gill
    // stages and add up to 3: where the field is negligible beside *bm, a step adds its own
    // length.
    for (int k = 1; k < *n - 1; ++k) {
        const double* stages = b + 4 * k;
        i[k + 1] = i[k] + (s[k + 1] - s[k]) / 3 *
                              (0.5 * speed(stages[0]) + 0.29289322 * speed(stages[1]) +
                               1.70710678 * speed(stages[2]) + 0.5 * speed(stages[3]));
    }
}

double rmagp_(const double* cospsi, const double* p) {
    const double a = -*cospsi, b = std::sqrt(1 - a * a);
    const double d = b * b + 0.028 * a * b + 0.35 * a * a;
    const double e = 0.5 * (-0.58 * b + 17.87 * a) / d;
    // The distance is the positive root of r * r + 2 * e * r = 233.7 / d, scaled down as *p grows.
    // With *p = 0 it is about 11.4 at noon (*cospsi = -1) and 65.4 at midnight.
    const double discriminant = e * e + 233.7 / d;
    if (discriminant < 0) return 999;
    return (std::sqrt(discriminant) - e) * (1.057 - 0.0526 * *p / (1 + 0.1 * *p));
}

double hilton_(const toruvin::BModel* bmodel, const double* bm, const double* i) {
    // Hilton's approximation. With an invariant of 0 the polynomial is 1 and L is cbrt(moment /
    // bm), as on the equator of a dipole: a mirror field of moment / 8 gives L = 2.
    const double root = *i * std::cbrt(*bm / bmodel->moment);
    const double polynomial = 1 + root * (1.350474 + root * (0.46538 + root * 0.047546));
    return std::cbrt(bmodel->moment / *bm * polynomial);
}

void sola_(const double* t, double* sun) {
    const double days = *t - 18262.5;  // since the noon that begins J2000
    const double meanLongitude = twoPi * fractionOf(0.779072 + 0.00273790931 * days);
    const double anomaly = twoPi * fractionOf(0.993126 + 0.0027377785 * days);
    const double longitude =
        meanLongitude + std::sin(anomaly) * (0.0335 + 6.98e-4 * std::cos(anomaly));
    sun[0] = std::cos(longitude);
    sun[1] = 0.917466644504097 * std::sin(longitude);
    sun[2] = 0.3978127150084482 * std::sin(longitude);
}

void gha_(const double* t, double* gha) {
    // The polynomial gives the sidereal time at midnight, to which the time of day is added. For
    // *t = 18262.5 that is 6.6645 + 12.0329 = 18.6974 hours or 280.46 degrees, returned in radians
    // and not reduced to one turn.
    const double midnight = std::trunc(*t), c = (midnight - 18262.5) / 36525;
    double hours = 6.69737455833 + c * (2400.051336907 + (2.586222e-5 - 1.722e-9 * c) * c);
    hours -= 24 * std::floor(hours / 24);
    *gha = radians((hours + 24.06570721 * (*t - midnight)) * 15);
}

void trans1_(const double* gha, const double* sun, double* matrix, double* tilt,
             const double* dipcolat, const double* diplon) {
    const SolarFrame frame(*gha, sun, *dipcolat, *diplon);
    // The part of the dipole axis at right angles to the Sun, at unit length. Its product with the
    // axis can't be negative, so acos needs only an upper bound, and the tilt takes its sign from
    // whether the axis leans towards the Sun.
    const Vector north = cross(frame.sun, frame.across);
    setRows(matrix, frame.sun, frame.across, north);
    // Where the Sun stands across the axis, rounding may take the product beyond 1.
    const double cosine = std::min(dot(north, frame.axis), 1.);
    *tilt = std::copysign(degrees(std::acos(cosine)), dot(frame.sun, frame.axis));
}

void trans2_(const double* gha, const double* sun, double* matrix, double* tilt,
             const double* dipcolat, const double* diplon) {
    const SolarFrame frame(*gha, sun, *dipcolat, *diplon);
    setRows(matrix, cross(frame.across, frame.axis), frame.across, frame.axis);
    *tilt = 90 - degrees(std::acos(dot(frame.sun, frame.axis)));
}

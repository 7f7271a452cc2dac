#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "builtinfield.h"
#include "toruvin.h"

namespace {

/// A point of a field line. x and y are the dipole's coordinates times r^-1.5, z is the third one
/// times r^-2 and what steps are counted in.
struct LinePoint {
    float x, y, z;
    float xSlope = 0, ySlope = 0;  // along z
    float weight = 0, length = 0;  // of the integrand: see stoer_
    float fieldSquared = 0, inverseRadius = 0;
    float change = 0;  // of x^2 + y^2 over two steps
};

/// The last points of a trace, oldest first.
using Points = std::array<LinePoint, 3>;

// From Earth-fixed to the dipole's axes.
constexpr float rotation[3][3] = {{0.3511737F, -0.9148385F, -0.1993679F},
                                  {0.9335804F, 0.358368F, 0},
                                  {0.0714471F, -0.186126F, 0.9799247F}};

std::array<float, 3> toDipole(const float* v) {
    std::array<float, 3> turned{};
    for (int i = 0; i < 3; ++i)
        turned[i] = rotation[i][0] * v[0] + rotation[i][1] * v[1] + rotation[i][2] * v[2];
    return turned;
}

constexpr int maxSteps = 3333;

void evaluate(LinePoint& point) {
    float p[] = {point.x, point.y, point.z, 0, 0, 0, 0};
    stoer_(p, &point.fieldSquared, &point.inverseRadius);
    point.xSlope = p[3];
    point.ySlope = p[4];
    point.weight = p[5];
    point.length = p[6];
}

/// The point a step away from another, with given changes of x and y.
LinePoint pointAfter(const LinePoint& from, float step, float dx, float dy) {
    LinePoint point{from.x + dx, from.y + dy, from.z + step};
    evaluate(point);
    return point;
}

/// A point on each side of the start; the field rises towards the first. The step's sign tells the
/// way from the first to the last.
Points startTrace(LinePoint start, float& step) {
    evaluate(start);
    const float half = 0.5F * step;
    const LinePoint middle = pointAfter(start, half, half * start.xSlope, half * start.ySlope);
    const LinePoint before = pointAfter(start, -step, -step * (2 * start.xSlope - middle.xSlope),
                                        -step * (2 * start.ySlope - middle.ySlope));
    const auto change = [&](float LinePoint::* slope) {
        return step * (20 * middle.*slope - 3 * start.*slope + before.*slope) / 18;
    };
    const LinePoint after =
        pointAfter(start, step, change(&LinePoint::xSlope), change(&LinePoint::ySlope));
    if (after.fieldSquared <= before.fieldSquared) return {before, start, after};
    step = -step;
    return {after, start, before};
}

/// Corrects the last point's place with its own slope.
void correct(Points& points, float step) {
    auto& [first, second, third] = points;
    third.x = second.x + step / 12 * (5 * third.xSlope + 8 * second.xSlope - first.xSlope);
    third.y = second.y + step / 12 * (5 * third.ySlope + 8 * second.ySlope - first.ySlope);
}

LinePoint predict(const Points& points, float step) {
    const auto& [first, second, third] = points;
    const auto change = [&](float LinePoint::* slope) {
        return step / 12 * (23 * third.*slope - 16 * second.*slope + 5 * first.*slope);
    };
    return pointAfter(third, step, change(&LinePoint::xSlope), change(&LinePoint::ySlope));
}

void advance(Points& points, const LinePoint& next) { points = {points[1], points[2], next}; }

void setChange(LinePoint& point, float step) {
    point.change = 2 * step * (point.x * point.xSlope + point.y * point.ySlope);
}

/// Sums the second invariant up along a line, in steps of its own that shorten with the radius.
class Invariant {
public:
    enum Progress { onTheWay, mirrored, farOut };

    Invariant(const LinePoint& start, float traceStep)
        : mirrorField(std::sqrt(start.fieldSquared)),
          step(traceStep),
          share(std::copysign(0.03F, traceStep)),
          interval(start.inverseRadius * share / squareRootShare),
          z(start.z + start.inverseRadius * share) {}

    /// Goes on up to the last point.
    Progress follow(const Points& points) {
        const auto& [first, second, third] = points;
        const float c0 = second.x * second.x + second.y * second.y, c1 = second.change;
        const float c2 = (third.change - first.change) * 0.25F;
        const float c3 = (third.change + first.change - 2 * c1) / 6;
        const auto square = [&](float t) { return ((c3 * t + c2) * t + c1) * t + c0; };
        for (float t; (t = (z - second.z) / step) <= 1;) {
            const float half = 0.5F * square(t);
            const float inverse = half + std::sqrt(half * half + z * z);  // of the radius
            if (inverse <= 0.05F) {
                equatorial = 1 / (std::abs(square(-second.z / step)) + 1e-15F);
                return farOut;
            }
            const float inverse2 = inverse * inverse;
            const float stretch = std::sqrt(1 + 3 * z * z / inverse2);
            excess = mirrorField - at(points, &LinePoint::weight, t) * inverse * inverse2 * stretch;
            if (inverse > 1.01F) {
                insideEarth = true;
                excess -= 12 * (inverse - 1.01F) * (inverse - 1.01F);
            }
            if (2 * excess <= excessBefore) return mirrored;
            const float term = std::sqrt(excess) * stretch * at(points, &LinePoint::length, t) /
                               (inverse2 + z * z);
            sum += interval * (termBefore + term);
            excessBefore = excess;
            termBefore = term;
            interval = inverse * share;
            z += interval;
        }
        return onTheWay;
    }

    float value() const {
        float total = sum;
        if (excessBefore >= 1e-15F)
            total +=
                interval / squareRootShare * termBefore * excessBefore / (excessBefore - excess);
        return 0.5F * std::abs(total) / std::sqrt(mirrorField) + 1e-12F;
    }

    float equatorial = 0;  // where a line that reaches far out crosses the equator
    bool insideEarth = false;

private:
    // At the mirror points the integrand grows like a square root, whose integral is 2/3 of the
    // last term; between them, the sum counts each term half.
    static constexpr float squareRootShare = 0.75F;

    /// A quantity t steps after the second point.
    static float at(const Points& points, float LinePoint::* quantity, float t) {
        const float before = points[0].*quantity, here = points[1].*quantity;
        const float after = points[2].*quantity;
        return ((after + before - 2 * here) * 0.5F * t + (after - before) * 0.5F) * t + here;
    }

    float mirrorField, step, share, interval, z;
    float sum = 0, excess = 0, excessBefore = 0, termBefore = 0;
};

/// L from the second invariant, by polynomials for ranges of x.
float shellOf(float invariant, float mirrorField) {
    static constexpr struct {
        float above;
        std::array<float, 10> coefficients;  // lowest power first
    } ranges[] = {
        {23, {-3.0460682F, 1}},
        {11.7F,
         {2.0007186F, -0.18461797F, 0.12038224F, -0.006731034F, 2.170224e-4F, -3.8049277e-6F,
          2.8212096e-8F}},
        {3,
         {0.6222355F, 0.4351053F, 0.012817956F, 0.0021680398F, -3.207703e-4F, 7.945131e-5F,
          -1.2531932e-5F, 9.976615e-7F, -3.958306e-8F, 6.3271666e-10F}},
        {-3,
         {0.6228644F, 0.4335279F, 0.014492441F, 0.0011784234F, 3.8379916e-5F, -3.3408821e-6F,
          -5.397764e-7F, -2.1997984e-8F, 2.3028768e-9F, 2.6047023e-10F}},
        {-22,
         {0.6233769F, 0.4343264F, 0.015017245F, 0.0013714667F, 8.271109e-5F, 3.2916355e-6F,
          8.104866e-8F, 1.0066362e-9F, 8.323253e-13F, -8.1537736e-14F}},
        {-std::numeric_limits<float>::infinity(), {0.30062103F, 0.333338F}},
    };
    const float scale = dipmo_ / mirrorField;
    const float x = std::log(invariant * invariant * invariant / scale);
    const auto* range = std::find_if(std::begin(ranges), std::end(ranges) - 1,
                                     [x](const auto& candidate) { return x > candidate.above; });
    float g = 0;
    for (int power = 9; power >= 0; --power) g = g * x + range->coefficients[power];
    return std::exp(std::log(scale * (1 + std::exp(g))) / 3);
}

void keepLowest(const LinePoint& point) {
    fidb0_[0] = point.x;
    fidb0_[1] = point.y;
    fidb0_[2] = point.z;
}

/// Goes on from the lowest point so far until the field rises. Returns the risen field; the one
/// before it and its distance become lowest and distance.
float passLowestField(float length, float& lowest, float& distance) {
    float step = fidb0_[2] >= 0 ? -length : length;
    Points points = startTrace({fidb0_[0], fidb0_[1], fidb0_[2]}, step);
    lowest = 10000;
    for (int i = 0; i < maxSteps; ++i) {
        correct(points, step);
        advance(points, predict(points, step));
        const float field = std::sqrt(points[2].fieldSquared);
        if (!(field <= lowest)) return field;
        lowest = field;
        distance = 1 / points[2].inverseRadius;
        keepLowest(points[2]);
    }
    return lowest;
}

}  // namespace

float fidb0_[3];

void shellg_(const float* lat, const float* lon, const float* alt, float* lval, std::int32_t* code,
             float* bfield) {
    shellc_(toruvin::earthFixed(*lat, *lon, *alt).data(), lval, code, bfield);
}

void shellc_(const float* v, float* lval, std::int32_t* code, float* bfield) {
    const float q = 1 / (v[0] * v[0] + v[1] * v[1] + v[2] * v[2]);
    const float scale = std::sqrt(q * std::sqrt(q));
    const auto [x, y, z] = toDipole(v);
    float step = z >= 0 ? -0.2F : 0.2F;
    Points points = startTrace({x * scale, y * scale, z * q}, step);
    *bfield = std::sqrt(points[1].fieldSquared);

    // What is kept is the point before the lowest one, so that findb0_ comes past that.
    float lowest = std::min(points[0].fieldSquared, points[1].fieldSquared);
    keepLowest(points[0]);
    if (points[2].fieldSquared < lowest) {
        lowest = points[2].fieldSquared;
        keepLowest(points[1]);
    }

    setChange(points[0], step);
    setChange(points[1], step);
    Invariant invariant(points[1], step);
    for (int i = 3; i <= maxSteps; ++i) {
        correct(points, step);
        setChange(points[2], step);
        const Invariant::Progress progress = invariant.follow(points);
        if (progress == Invariant::farOut) {
            *code = 3;
            *lval = invariant.equatorial;
            return;
        }
        if (progress == Invariant::mirrored) break;
        const LinePoint next = predict(points, step);
        if (next.fieldSquared < lowest) {
            lowest = next.fieldSquared;
            keepLowest(points[2]);
        }
        advance(points, next);
    }
    *code = invariant.insideEarth ? 2 : 1;
    *lval = shellOf(invariant.value(), *bfield);
}

void findb0_(const float* step, float* tol, std::int32_t* ok, float* bmin, float* req) {
    const float wanted = *tol;
    float length = std::abs(*step);
    *ok = 0;
    for (int run = 0; run < 5 && !*ok; ++run, length /= 10) {
        const float beyond = passLowestField(length, *bmin, *req);
        *tol = (beyond - *bmin) / *bmin;
        *ok = *tol > 0 && *tol <= wanted;
    }
}

void stoer_(float* p, float* bsq, float* r) {
    const float z = p[2], w = p[0] * p[0] + p[1] * p[1] + 1e-15F;
    const float inverse = 0.5F * (w + std::sqrt(w * w + 4 * z * z)), square = inverse * inverse;
    const float root = std::sqrt(inverse), x = p[0] * root, y = p[1] * root;
    float* s = __BLNK__.point;
    for (int i = 0; i < 3; ++i) s[i] = rotation[0][i] * x + rotation[1][i] * y + rotation[2][i] * z;
    feldi_();

    const float* h = __BLNK__.terms;
    const float c = h[0] / square;
    const float gradient[] = {2 * h[2] + c * s[0], 2 * h[3] + c * s[1], 2 * h[1] + c * s[2]};
    const auto [ux, uy, uz] = toDipole(gradient);
    const float radial = (x * ux + y * uy + z * uz) / inverse;
    const float size = square * (ux * ux + uy * uy + uz * uz);
    p[3] = (root * ux - 0.5F * p[0] * radial) / (inverse * uz);
    p[4] = (root * uy - 0.5F * p[1] * radial) / (inverse * uz);
    p[5] = std::sqrt(size / (square + 3 * z * z));
    p[6] = p[5] * (square + z * z) / (square * uz);
    *bsq = size * square * square;
    *r = inverse;
}

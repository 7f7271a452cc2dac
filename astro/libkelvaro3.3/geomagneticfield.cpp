#include <array>
#include <cmath>

#include "atgeomag.h"
#include "atrotation.h"
#include "earthradius.h"
#include "igrf.h"

namespace {

constexpr int maxDegree = 13;
constexpr double firstDay = 53371;  // 2005-01-01
constexpr double daysPerYear = 365.25;
constexpr double gaussPerNanotesla = 1e-5;

/// Where the order 0 of a degree stands in an array of all terms, degree by degree from 0 up.
constexpr int termsBefore(int degree) { return degree * (degree + 1) / 2; }

template <typename Value>
using Terms = std::array<Value, termsBefore(maxDegree + 1)>;

/// From Schmidt's normalisation to that of Gauss, which the recursion of the functions needs.
Terms<double> findConversions() {
    Terms<double> factors;
    factors[0] = 1;
    for (int n = 1; n <= maxDegree; ++n) {
        // (2n - 1)!! / n! for order 0; each order more multiplies by sqrt((n - m + 1) / (n + m)).
        double& zonal = factors[termsBefore(n)];
        zonal = factors[termsBefore(n - 1)] * (2 * n - 1) / n;
        double factor = zonal * std::sqrt(2);
        for (int m = 1; m <= n; ++m) {
            factor *= std::sqrt(double(n - m + 1) / (n + m));
            factors[termsBefore(n) + m] = factor;
        }
    }
    return factors;
}

/// What the function two degrees below contributes to each.
constexpr Terms<double> findRecursionFactors() {
    Terms<double> factors{};
    for (int n = 2; n <= maxDegree; ++n)
        for (int m = 0; m < n; ++m)
            factors[termsBefore(n) + m] =
                double((n - 1) * (n - 1) - m * m) / ((2 * n - 1) * (2 * n - 3));
    return factors;
}

struct Coefficients {
    double g, h;
};
Terms<Coefficients> model{};

/// An associated Legendre function and its derivative by the colatitude.
struct Legendre {
    double value, slope;
};

/// The functions of a degree from those of the two degrees below it, which lie before them.
void findFunctions(int degree, double sine, double cosine, Terms<Legendre>& functions) {
    static constexpr Terms<double> recursion = findRecursionFactors();
    const int first = termsBefore(degree);
    const Legendre* const below = &functions[termsBefore(degree - 1)];
    for (int m = 0; m < degree; ++m) {
        const Legendre& p = below[m];
        functions[first + m] = {cosine * p.value, cosine * p.slope - sine * p.value};
    }
    for (int m = 0; m < degree - 1; ++m) {
        const Legendre& p = functions[termsBefore(degree - 2) + m];
        functions[first + m].value -= recursion[first + m] * p.value;
        functions[first + m].slope -= recursion[first + m] * p.slope;
    }
    const Legendre& p = below[degree - 1];
    functions[first + degree] = {sine * p.value, sine * p.slope + cosine * p.value};
}

/// The field towards south, east and up.
AtVect findLocalField(const AtPolVect& position) {
    const double cosine = std::sin(position.lat), sine = std::cos(position.lat);
    std::array<double, maxDegree + 1> cosLon{1}, sinLon{0};  // of the longitude's multiples
    cosLon[1] = std::cos(position.lon);
    sinLon[1] = std::sin(position.lon);
    for (int m = 2; m <= maxDegree; ++m) {
        cosLon[m] = cosLon[m - 1] * cosLon[1] - sinLon[m - 1] * sinLon[1];
        sinLon[m] = sinLon[m - 1] * cosLon[1] + cosLon[m - 1] * sinLon[1];
    }

    Terms<Legendre> functions;
    functions[0] = {1, 0};
    const double nearness = kelvaro::earthRadius / position.r;
    double power = nearness * nearness;
    AtVect field{0, 0, 0};
    for (int n = 1; n <= maxDegree; ++n) {
        findFunctions(n, sine, cosine, functions);
        power *= nearness;
        AtVect sum{0, 0, 0};
        for (int m = 0; m <= n; ++m) {
            const auto& [g, h] = model[termsBefore(n) + m];
            const auto& [value, slope] = functions[termsBefore(n) + m];
            const double wave = g * cosLon[m] + h * sinLon[m];
            sum.x -= slope * wave;
            sum.y += m * value * (g * sinLon[m] - h * cosLon[m]);
            sum.z += value * wave;
        }
        field.x += power * sum.x;
        field.y += power * sum.y / sine;
        field.z += power * sum.z * (n + 1);
    }
    return field;
}

}  // namespace

int atGeomagSet(int, double mjd) {
    static const Terms<double> conversions = findConversions();
    const double years = (mjd - firstDay) / daysPerYear;
    for (int i = 1; i < termsBefore(maxDegree + 1); ++i) {
        const kelvaro::FieldTerm& term = kelvaro::igrf[i - 1];
        const double factor = gaussPerNanotesla * conversions[i];
        model[i] = {factor * (term.g + term.gRate * years), factor * (term.h + term.hRate * years)};
    }
    return 0;
}

int atGeomag(const AtPolVect* earthFixed, const AtVect* position, AtVect* field) {
    const AtVect southPole{0, 0, -1};
    AtRotMat frame, inverse;
    if (std::cos(earthFixed->lat) < 1e-12 || atSetRotMatZX(position, &southPole, &frame) != 0)
        return -11;
    const AtVect local = findLocalField(*earthFixed);
    atInvRotMat(&frame, &inverse);
    return atRotVect(&inverse, &local, field);
}

/*
 * Works out the Earth's main magnetic field from a table of spherical harmonic coefficients. The
 * table is unpacked at compile time into dgrf_, which holds a value and a yearly rate per
 * five-year epoch. readc_ picks an epoch, moves its coefficients to the wanted year and stores
 * them, rescaled, in the shared coeff_. allmag_ sums the series from coeff_, and bint_ and btot_
 * lead to it from plain angles, so coeff_ has to be filled before any of them gives a field.
 */
#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "arithmetic/vector3.h"
#include "toruvin.h"

namespace {

// One coefficient through time: its value at 15 epochs and, in lastRate, the yearly change after
// the last of them.
struct TableRow {
    char kind;  // g or h
    int degree, order;
    double values[15], lastRate;
};

constexpr TableRow table[] = {
#include "igrf12.inc"
};

constexpr toruvin::ReferenceSeries buildSeries() {
    toruvin::ReferenceSeries series{};
    for (int epoch = 0; epoch < 15; ++epoch) {
        const int year = 1945 + 5 * epoch;
        series.epochs[epoch] = year;
        char* label = series.labels[epoch];
        // Labels are 32 characters padded with blanks and have no terminating zero, so readers
        // must go by the length.
        std::fill_n(label, 32, ' ');
        std::copy_n(epoch < 14 ? "DGRF " : "IGRF ", 5, label);
        // The digits go in from the right: for 1945, label[8] gets the 5 and label[5] the 1.
        for (int digit = 8, rest = year; digit > 4; --digit, rest /= 10)
            label[digit] = static_cast<char>('0' + rest % 10);
        series.maxDegree[epoch] = 10;
    }
    // g(n, m) goes to [m][n] and h(n, m) to [n][m - 1]. As m is at most n, g fills the diagonal
    // and one side of it and h the other side, so one square array holds both without overlap.
    for (const auto& [kind, n, m, values, lastRate] : table) {
        float* value = kind == 'g' ? series.values[m][n] : series.values[n][m - 1];
        float* rate = kind == 'g' ? series.rates[m][n] : series.rates[n][m - 1];
        for (int epoch = 0; epoch < 15; ++epoch) {
            value[epoch] = static_cast<float>(values[epoch]);
            // Between two epochs the rate joins their values by a straight line. After 2015, the
            // last epoch, there is no next value and the table's own rate serves.
            rate[epoch] =
                static_cast<float>(epoch < 14 ? (values[epoch + 1] - values[epoch]) / 5 : lastRate);
        }
    }
    return series;
}

/// From Schmidt semi-normalised coefficients to those of Gauss-normalised functions, with the sign
/// turned; laid out like the coefficients.
struct Normalisation {
    double factors[13][13];

    Normalisation() {
        // The other factors are positive multiples of this one, so its minus sign reaches them
        // all. For m = 0 they run -1, -1.5, -2.5 for n = 1, 2, 3.
        factors[0][0] = -1;
        for (int n = 1; n < 13; ++n) {
            factors[0][n] = factors[0][n - 1] * (2 * n - 1) / n;
            for (int m = 1; m <= n; ++m) {
                // The 2 enters once, at m = 1, and the running product carries it to the higher
                // orders. For n = 2 and m = 1 the ratio is 4/3 and the factor -1.5 * 1.1547 =
                // -1.732.
                const double ratio = (n - m + 1.) * (m == 1 ? 2 : 1) / (n + m);
                factors[m][n] = factors[m - 1][n] * std::sqrt(ratio);
                factors[n][m - 1] = factors[m][n];
            }
        }
    }
};

// The two older models' own lists aren't at hand beyond g(1,0). The rest follows the reference
// series: model 1 at 1960, model 2 along the parabola through 1955, 1960 and 1965.
constexpr int epoch1960 = 3;

double olderCoefficient(int model, int column, int row, double years) {
    const bool axial = column == 0 && row == 1;
    const float* value = &dgrf_.values[column][row][epoch1960];
    if (model == 1) return axial ? -30411.2 : value[0];
    if (axial) return -30401.2 + (14.03 - 0.062 * years) * years;
    // The neighbours lie five years away on either side, so value[-1] needs an epoch before 1960.
    // At years = 5 the two terms add (value[1] - value[-1]) / 2 and half the second difference,
    // which together lead exactly to value[1].
    const double rate = (value[1] - value[-1]) / 10;
    const double acceleration = (value[1] - 2 * value[0] + value[-1]) / 50;
    return value[0] + (rate + acceleration * years) * years;
}

/// The last epoch up to the year; the first one also serves the years before it.
int epochOf(double year) {
    // upper_bound finds the first epoch after the year, so 1950 gives index 1 and 1949.9 gives 0.
    // For 1940 the difference is -1 and is raised to 0.
    const double* next = std::upper_bound(dgrf_.epochs, dgrf_.epochs + 15, year);
    return std::max(0, static_cast<int>(next - dgrf_.epochs) - 1);
}

void loadCoefficients(int model, int epoch, double years) {
    static const Normalisation normalisation;
    coeff_ = {};
    // Degrees count from 0, so this is one more than the highest degree: 7 for degree 6.
    coeff_.count = model == 1 ? 7 : dgrf_.maxDegree[epoch] + 1;
    for (int column = 0; column < coeff_.count; ++column)
        for (int row = 0; row < coeff_.count; ++row) {
            // Before the first epoch years is negative, and that epoch's rate is followed
            // backwards.
            const double coefficient =
                model == 1 || model == 2
                    ? olderCoefficient(model, column, row, years)
                    : dgrf_.values[column][row][epoch] + dgrf_.rates[column][row][epoch] * years;
            coeff_.values[column][row] = normalisation.factors[column][row] * coefficient;
        }
}

/// K(n, m) = ((n - 1)^2 - m^2) / ((2n - 1) (2n - 3)), with which P(n, m) follows from
/// P(n - 1, m) and P(n - 2, m).
struct LegendreFactors {
    double factors[13][13] = {};

    constexpr LegendreFactors() {
        // For m = n - 1 the factor is zero, which removes the P(n - 2, m) that doesn't exist. K(2,
        // 0) is 1/3, so P(2, 0) becomes cos^2 - 1/3.
        for (int n = 2; n < 13; ++n)
            for (int m = 0; m < n; ++m)
                factors[m][n] = ((n - 1.) * (n - 1) - m * m) / ((2 * n - 1) * (2 * n - 3));
    }
};
constexpr LegendreFactors legendre;

constexpr double nanoteslas = 1e5;  // in a Gauss

}  // namespace

constinit const toruvin::ReferenceSeries dgrf_ = buildSeries();
toruvin::Coefficients coeff_;
const std::int64_t dgrfbd_ = 0;

void readc_(const std::int32_t* model, const double* year, std::int32_t* nterms, double* epoch,
            char* label, toruvin::BModel* bmodel, const std::int32_t* momflag, double* colat,
            double* lon) {
    const bool older = *model == 1 || *model == 2;
    const int index = older ? epoch1960 : epochOf(*year);
    *epoch = dgrf_.epochs[index];
    loadCoefficients(*model, index, *year - *epoch);
    // coeff_ is shared, so the global bmodel_ is marked even if the caller passed another one.
    bmodel_.loaded = 0;  // until geo_bl_ says what it has loaded
    *nterms = coeff_.count;
    std::copy_n(dgrf_.labels[index], 32, label);
    if (*model == 1) std::copy_n("DGRF 1960 to degree 6", 21, label);
    if (*model == 2) std::copy_n("DGRF 1955 to 1965, parabola", 27, label);

    const double axial = coeff_.values[0][1];
    // Both terms carry the same turned sign, which cancels in the ratio. atan gives a longitude
    // from -90 to 90 degrees, which is the right half as long as towards0 is positive.
    const double towards0 = coeff_.values[1][1], towards90 = coeff_.values[1][0];
    *lon = angles::degrees(std::atan(towards90 / towards0));
    *colat = angles::degrees(std::atan(std::hypot(towards0, towards90) / axial));
    bmodel->moment = *momflag ? std::hypot(axial, towards0, towards90) / nanoteslas : 0.311653;
}

void allmag_(const double* r, const double* sinth, const double* costh, const double* sinph,
             const double* cosph, double* br, double* bth, double* bph) {
    // On the axis the eastward sum and the sine vanish together.
    const double sine = std::copysign(std::max(std::abs(*sinth), 1e-12), *sinth);
    // The arrays here end at degree 12, whatever count says.
    const int maxDegree = std::min(coeff_.count - 1, 12);
    double powers[13] = {1 / (*r * *r)};  // r^-(n + 2)
    for (int n = 1; n <= maxDegree; ++n) powers[n] = powers[n - 1] / *r;

    double up = 0, south = 0, east = 0;
    double sectoral = 1, sectoralSlope = 0;  // P(m, m) and its derivative by the colatitude
    double cosine = 1, sineOfOrder = 0;      // of m times the longitude
    for (int m = 0; m <= maxDegree; ++m) {
        // For each order the recursion starts at n = m with P(m, m) and climbs through the
        // degrees, keeping the last two functions and their slopes.
        double p = sectoral, slope = sectoralSlope, before = 0, slopeBefore = 0;
        for (int n = m;;) {
            const double g = coeff_.values[m][n], h = m ? coeff_.values[n][m - 1] : 0;
            const double along = powers[n] * (g * cosine + h * sineOfOrder);
            // Degree 0 would be a magnetic monopole, so it adds nothing, but the recursion still
            // has to pass through it.
            if (n > 0) {
                up -= (n + 1) * along * p;
                south += along * slope;
                east += m * powers[n] * (h * cosine - g * sineOfOrder) * p;
            }
            if (++n > maxDegree) break;
            const double factor = legendre.factors[m][n];
            const double next = *costh * p - factor * before;
            const double nextSlope = *costh * slope - sine * p - factor * slopeBefore;
            before = p;
            slopeBefore = slope;
            p = next;
            slope = nextSlope;
        }
        // The slope comes first because it needs P(m, m) from before the multiplication below.
        sectoralSlope = sine * sectoralSlope + *costh * sectoral;
        sectoral *= sine;
        // Adds one longitude to the angle by the addition theorem; the new cosine waits in turned
        // because the sine still needs the old one.
        const double turned = cosine * *cosph - sineOfOrder * *sinph;
        sineOfOrder = sineOfOrder * *cosph + cosine * *sinph;
        cosine = turned;
    }
    *br = up / nanoteslas;
    *bth = south / nanoteslas;
    *bph = east / sine / nanoteslas;
}

void bint_(const double* r, const double* theta, const double* phi, double* br, double* bth,
           double* bph) {
    const double sinth = std::sin(*theta), costh = std::cos(*theta);
    const double sinph = std::sin(*phi), cosph = std::cos(*phi);
    allmag_(r, &sinth, &costh, &sinph, &cosph, br, bth, bph);
}

void btot_(const double* point, const double* a1, const double* a2, const double* a3,
           const double* a4, const double* a5, const double* a6, const std::int32_t* iext,
           double* bvec, double* bmag) {
    bint_(&point[0], &point[1], &point[2], &bvec[0], &bvec[1], &bvec[2]);
    if (*iext > 0) {
        // bext_ may leave its outputs untouched, so they have to start at zero.
        double external[3] = {};
        bext_(&point[0], &point[1], &point[2], a1, a2, a3, a4, a5, a6, iext, &external[0],
              &external[1], &external[2]);
        for (int i = 0; i < 3; ++i) bvec[i] += external[i];
    }
    *bmag = length(vector3::fromArray(bvec));
}

void bext_(const double*, const double*, const double*, const double*, const double*, const double*,
           const double*, const double*, const double*, const std::int32_t*, double*, double*,
           double*) {}

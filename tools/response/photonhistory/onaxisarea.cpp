/*
 * Reads effective areas, checks that their energies suit those of the ray-traced photons, and
 * spreads ratios known at the traced energies over other energies. Nothing is shared between
 * calls: unusable data ends in fail, while smoothRatios tries a polynomial and falls back to
 * interpolation. Traced energies must be ascending and not empty, since their front and back serve
 * as the range.
 */
#include "onaxisarea.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <sstream>

#include "arithmetic/gridplace.h"
#include "libqorlog_1.0/report.h"
#include "merzoq.h"
#include "qormath.h"
#include "text/numbers.h"
#include "zwutils.h"
using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace photonhistory {
namespace {

/// Energies pass through files with single precision.
bool isSameEnergy(double a, double b) {
    // The tolerance is relative, about 1.2e-7 of b, or 7e-7 keV at 6 keV.
    return std::abs(a - b) <= std::numeric_limits<float>::epsilon() * std::abs(b);
}

/// Shortest text that tells it from any other energy in a file.
std::string textOf(double energy) { return text::shortest(static_cast<float>(energy)); }

// The lack starts with its own verb, as in "is no on-axis effective area", to complete the
// sentence.
[[noreturn]] void failAt(double energy, const std::string& lack) {
    std::ostringstream text;
    text << "there " << lack << " at " << energy << " keV";
    fail(text.str());
}

std::vector<double> fitPolynomial(const std::vector<double>& x, const std::vector<double>& y,
                                  int degree) {
    std::vector<double> coefficients(degree + 1);
    // Only the length of x is passed on, so y must have as many values.
    ZWpoly_fit(x.data(), y.data(), coefficients.data(), static_cast<int>(x.size()), degree);
    for (const double coefficient : coefficients)
        logDebug() << "Polycoeff = " << coefficient << std::endl;
    return coefficients;
}

std::vector<double> valuesAt(const std::vector<double>& places, std::vector<double>& coefficients) {
    std::vector<double> values(places.size());
    for (std::size_t i = 0; i < values.size(); ++i)
        qormath::evaluatepoly(places[i], values[i], static_cast<int>(coefficients.size()) - 1,
                              coefficients.data());
    return values;
}

struct Samples {
    std::vector<double> energies, values;
};

/// Whether any value lies off the known ratio. Where no photon arrives, a polynomial through the 0
/// is as far off as it is rounded.
bool misses(const TracedRatios& known, const std::vector<double>& values) {
    constexpr double leastAllowance = 0.05, rounding = 1e-6;
    for (std::size_t i = 0; i < values.size(); ++i) {
        // The relative scatter of a count N is taken as 1 / sqrt(N), with 0 photons treated as 1.
        // Three times that exceeds the least allowance below 3600 photons: 100 photons allow 30 %,
        // 10000 only 5 %.
        const double scatter = 1 / std::sqrt(std::max(1.0, static_cast<double>(known.photons[i])));
        const double allowance = std::max(leastAllowance, 3 * scatter);
        const double ratio = known.ratios[i];
        // Written as a negation so that NaN counts as a miss.
        if (!(std::abs(values[i] - ratio) <= allowance * std::abs(ratio) + rounding)) return true;
    }
    return false;
}

/// Whether a curve leaves the range between its values at neighbouring knots. A hundredth is
/// allowed: real ratios may have their highest one there, and traced ones aren't better known.
bool swings(const Samples& knots, const Samples& curve) {
    constexpr double allowance = 0.01;
    for (std::size_t i = 0; i < curve.values.size(); ++i) {
        const gridplace::Place place = gridplace::placeIn(knots.energies, curve.energies[i]);
        // The bounds are the curve's own values at the knots, not the traced ratios, which misses
        // compares. Between 0.5 and 0.6 the curve may run from 0.495 to 0.606.
        const auto [low, high] = std::minmax(knots.values[place.low], knots.values[place.high]);
        const double value = curve.values[i];
        if (!(value >= low - allowance * std::abs(low) &&
              value <= high + allowance * std::abs(high)))
            return true;  // also for NaN
    }
    return false;
}

}  // namespace

AreaPoints readArea(const std::string& file) {
    AreaPoints points;
    merzoq::geteadata(file, points.energies, points.areas);
    return points;
}

bool isWithin(const std::vector<double>& traced, double energy) {
    // The end points are compared with tolerance, so an energy rounded just past the range still
    // belongs to it.
    return (energy >= traced.front() && energy <= traced.back()) ||
           isSameEnergy(energy, traced.front()) || isSameEnergy(energy, traced.back());
}

AreaPoints pointsWithin(const std::vector<double>& traced, const AreaPoints& table) {
    AreaPoints points;
    for (std::size_t i = 0; i < table.energies.size(); ++i)
        if (isWithin(traced, table.energies[i])) {
            points.energies.push_back(table.energies[i]);
            points.areas.push_back(table.areas[i]);
        }
    return points;
}

AreaPoints pointsAtTraced(const std::vector<double>& traced, const AreaPoints& table,
                          const std::string& file) {
    const AreaPoints points = pointsWithin(traced, table);
    // Stops at the first unequal pair or at the end of the shorter list, so the energies agree
    // only if both ends are reached. If 1, 2 and 3 keV were traced and the table has 0.5, 1, 3 and
    // 4, the points within are 1 and 3, and the message names 2 against 3.
    const auto [other, energy] = std::ranges::mismatch(points.energies, traced, isSameEnergy);
    if (other == points.energies.end() && energy == traced.end()) return points;
    const auto nameOf = [](auto place, auto end) {
        return place == end ? "none" : textOf(*place) + " keV";
    };
    fail("the photons were traced at other energies than " + file + " has: " +
         nameOf(energy, traced.end()) + ", where it has " + nameOf(other, points.energies.end()));
}

AreaPoints readFineArea(const std::string& file, const std::vector<double>& traced) {
    const AreaPoints fine = readArea(file);
    const double first = fine.energies.front(), last = fine.energies.back();
    // A table that starts or ends within rounding of the traced range still covers it.
    if ((first > traced.front() && !isSameEnergy(first, traced.front())) ||
        (last < traced.back() && !isSameEnergy(last, traced.back())))
        fail(file + " doesn't cover the energies of the ray-traced photons");
    return fine;
}

void checkCoverage(const std::vector<double>& traced, const std::vector<double>& energies,
                   const std::string& response) {
    const auto covered =
        std::ranges::count_if(energies, [&](double energy) { return isWithin(traced, energy); });
    std::ostringstream range;
    range << "the ray-traced photons cover " << traced.front() << " to " << traced.back() << " keV";
    // Without any overlap there is nothing to compute, so this is fatal, whereas a partial overlap
    // is only reported.
    if (covered == 0) fail(range.str() + ", where " + response + " has no energies");
    if (covered < std::ssize(energies))
        logInfo(1) << range.str() << "; beyond them the effective area is 0, though " << response
                   << " goes on" << std::endl;
}

void checkTraced(double photons, double energy) {
    // The negated comparison also stops at NaN.
    if (!(photons > 0)) failAt(energy, "are no ray-traced photons");
}
void checkOnAxis(double area, double energy) {
    if (!(area > 0)) failAt(energy, "is no on-axis effective area");
}

std::vector<double> smoothRatios(const TracedRatios& traced, int highestDegree,
                                 const std::vector<double>& energies) {
    const auto& [knots, ratios, photons] = traced;
    std::vector<double> places;
    // Keeps the polynomial from being extrapolated: energies beyond the knots get the ratio of the
    // nearest end.
    for (const double energy : energies)
        places.push_back(std::clamp(energy, knots.front(), knots.back()));
    // n knots determine at most a degree of n - 1: three allow a parabola, a single one just a
    // constant.
    const int degree = std::min(static_cast<int>(knots.size()) - 1, highestDegree);
    std::vector<double> coefficients = fitPolynomial(knots, ratios, degree);
    std::vector<double> result = valuesAt(places, coefficients);
    const std::vector<double> atTraced = valuesAt(knots, coefficients);
    // Both tests are needed, as a polynomial can pass close to every knot and still swing between
    // them.
    if (misses(traced, atTraced) || swings({knots, atTraced}, {places, result})) {
        logInfo(2) << "no polynomial follows the ratios of off-axis to on-axis areas: they are "
                      "interpolated between the ray-traced energies"
                   << std::endl;
        // Replaces the whole curve, not just the stretch that failed, so that the two methods
        // never meet in a step.
        std::ranges::transform(places, result.begin(), [&](double energy) {
            return gridplace::interpolated(knots, ratios, energy);
        });
    }
    // A polynomial accepted near a ratio of 0 can dip slightly below it, and a negative ratio
    // would give a negative area.
    for (double& ratio : result) ratio = std::max(ratio, 0.0);
    return result;
}

}  // namespace photonhistory

#include "onaxisarea.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <sstream>

#include "libqorlog_1.0/report.h"
#include "merzoq.h"
#include "qormath.h"
#include "zwutils.h"

namespace {

/// Energies pass through files with single precision.
bool isSameEnergy(double a, double b) {
    return std::abs(a - b) <= std::numeric_limits<float>::epsilon() * std::abs(b);
}

std::string summaryOf(const std::vector<double>& energies) {
    std::ostringstream text;
    text << energies.size();
    if (!energies.empty()) text << " from " << energies.front() << " to " << energies.back();
    return text.str() + " keV";
}

[[noreturn]] void failAt(double energy, const std::string& lack) {
    std::ostringstream text;
    text << "there " << lack << " at " << energy << " keV";
    fail(text.str());
}

}  // namespace

AreaPoints readArea(const std::string& file) {
    AreaPoints points;
    merzoq::geteadata(file, points.energies, points.areas);
    return points;
}

AreaPoints pointsWithin(const std::vector<double>& traced, const AreaPoints& table) {
    const auto isIn = [&](double energy) {
        return (energy >= traced.front() && energy <= traced.back()) ||
               isSameEnergy(energy, traced.front()) || isSameEnergy(energy, traced.back());
    };
    AreaPoints points;
    for (std::size_t i = 0; i < table.energies.size(); ++i)
        if (isIn(table.energies[i])) {
            points.energies.push_back(table.energies[i]);
            points.areas.push_back(table.areas[i]);
        }
    return points;
}

AreaPoints pointsAtTraced(const std::vector<double>& traced, const AreaPoints& table,
                          const std::string& file) {
    const AreaPoints points = pointsWithin(traced, table);
    if (!std::ranges::equal(points.energies, traced, isSameEnergy))
        fail("the photons were traced at other energies (" + summaryOf(traced) + ") than " + file +
             " has between them (" + summaryOf(points.energies) + ")");
    return points;
}

AreaPoints readFineArea(const std::string& file, const std::vector<double>& traced) {
    const AreaPoints fine = readArea(file);
    const double first = fine.energies.front(), last = fine.energies.back();
    if ((first > traced.front() && !isSameEnergy(first, traced.front())) ||
        (last < traced.back() && !isSameEnergy(last, traced.back())))
        fail(file + " doesn't cover the energies of the ray-traced photons");
    return fine;
}

void checkTraced(double photons, double energy) {
    if (!(photons > 0)) failAt(energy, "are no ray-traced photons");
}
void checkOnAxis(double area, double energy) {
    if (!(area > 0)) failAt(energy, "is no on-axis effective area");
}

std::vector<double> smoothRatios(const std::vector<double>& traced,
                                 const std::vector<double>& ratios, int highestDegree,
                                 const std::vector<double>& energies) {
    const int count = static_cast<int>(traced.size());
    const int degree = std::min(count - 1, highestDegree);
    std::vector<double> coefficients(degree + 1);
    ZWpoly_fit(traced.data(), ratios.data(), coefficients.data(), count, degree);
    for (const double coefficient : coefficients)
        logDebug() << "Polycoeff = " << coefficient << std::endl;
    std::vector<double> result(energies.size());
    for (std::size_t i = 0; i < result.size(); ++i)
        qormath::evaluatepoly(energies[i], result[i], degree, coefficients.data());
    return result;
}

#include "effectivearea.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <sstream>

#include "qormath.h"
#include "report.h"
#include "zwutils.h"

namespace qorvkqarfgen {
namespace {

constexpr double radiansPerArcmin = 0.0002908882086657216;

[[noreturn]] void failAt(double energy, const std::string& lack) {
    std::ostringstream text;
    text << "there " << lack << " at " << energy << " keV";
    fail(text.str());
}

double areaAt(std::size_t energy, const RayTrace& trace, const std::vector<double>& weights) {
    double area = 0;
    for (std::size_t bin = 0; bin < weights.size(); ++bin) {
        const TracedDirection& direction = trace.directions[bin];
        const double traced = direction.photons[energy];
        if (!(traced > 0)) failAt(trace.coarse.energies[energy], "are no ray-traced photons");
        area += trace.geometricArea * trace.fractions[bin] * weights[bin] *
                std::cos(direction.theta * radiansPerArcmin) / traced;
    }
    return area;
}

/// The average that counts each group by its photons; 0 without any.
double meanOf(const std::vector<double>& transmissions, const std::vector<double>& photons) {
    const double all = std::accumulate(photons.begin(), photons.end(), 0.0);
    if (!(all > 0)) return 0;
    return std::inner_product(photons.begin(), photons.end(), transmissions.begin(), 0.0) / all;
}

}  // namespace

std::vector<double> offAxisRatios(const RayTrace& trace, const merzoq::Image<double>& weights) {
    const auto& [energies, areas] = trace.coarse;
    std::vector<double> ratios;
    for (std::size_t i = 0; i < energies.size(); ++i) {
        if (!(areas[i] > 0)) failAt(energies[i], "is no on-axis effective area");
        ratios.push_back(areaAt(i, trace, weights[i]) / areas[i]);
        logDebug() << "ecoarsecen[" << i << "], coarseEffareaRatio[" << i << "],  coarsearfeffarea["
                   << i << "]= " << energies[i] << ", " << ratios[i] << " " << areas[i]
                   << std::endl;
    }
    return ratios;
}

std::vector<double> smoothRatios(const std::vector<double>& energies,
                                 const std::vector<double>& ratios,
                                 const std::vector<double>& atEnergies) {
    constexpr int highestDegree = 10;
    const int count = static_cast<int>(energies.size());
    if (count <= 1)
        fail(
            "A wider energy range must be selected in order for the arf to be calculated "
            "correctly.");
    const int degree = std::min(count - 1, highestDegree);
    std::vector<double> coefficients(degree + 1);
    ZWpoly_fit(energies.data(), ratios.data(), coefficients.data(), count, degree);
    for (const double coefficient : coefficients)
        logDebug() << "Polycoeff = " << coefficient << std::endl;
    std::vector<double> result(atEnergies.size());
    for (std::size_t i = 0; i < result.size(); ++i)
        qormath::evaluatepoly(atEnergies[i], result[i], degree, coefficients.data());
    return result;
}

std::vector<double> meanTransmissions(const merzoq::Efficiencies& efficiencies,
                                      const PhotonSums& sums) {
    const auto& qe = efficiencies.qe.transmission;
    const auto& contamination = efficiencies.contamination.transmission;
    std::vector<double> result;
    for (std::size_t energy = 0; energy < qe.size(); ++energy)
        result.push_back(meanOf(qe[energy], sums.qeGroups) *
                         meanOf(contamination[energy], sums.contaminationGroups));
    return result;
}

}  // namespace qorvkqarfgen

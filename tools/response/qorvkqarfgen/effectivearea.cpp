/*
 * Weighs the photons that were accepted against those that were traced, which gives an area at
 * each coarse energy, and divides it by the area on the axis. Separately, it averages what the
 * quantum efficiency and the contamination let through over the groups of pixels that the photons
 * hit.
 */
#include "effectivearea.h"

#include <cmath>
#include <numeric>

#include "arithmetic/angles.h"
#include "libqorlog_1.0/report.h"

using qorlog::logDebug;

namespace qorvkqarfgen {
namespace {

double areaAt(std::size_t energy, const RayTrace& trace, const std::vector<double>& weights) {
    double area = 0;
    for (std::size_t bin = 0; bin < weights.size(); ++bin) {
        const photonhistory::TracedDirection& direction = trace.directions[bin];
        // Checked before it divides. With 1000 cm^2, a fraction of 1, theta 0 and a weight of 400
        // from 1000 traced photons, the bin adds 400 cm^2.
        const double traced = direction.photons[energy];
        photonhistory::checkTraced(traced, trace.coarse.energies[energy]);
        area += trace.geometricArea * trace.fractions[bin] * weights[bin] *
                std::cos(direction.theta * angles::radiansPerArcmin) / traced;
    }
    return area;
}

/// The average that counts each group by its photons; 0 without any.
double meanOf(const std::vector<double>& transmissions, const std::vector<double>& photons) {
    // Transmissions 0.5 and 0.9 with 30 and 10 photons give (15 + 9) / 40 = 0.6. There must be a
    // transmission for each group of photons.
    const double all = std::accumulate(photons.begin(), photons.end(), 0.0);
    if (!(all > 0)) return 0;
    return std::inner_product(photons.begin(), photons.end(), transmissions.begin(), 0.0) / all;
}

}  // namespace

std::vector<double> offAxisRatios(const RayTrace& trace, const merzoq::Image<double>& weights) {
    const auto& [energies, areas] = trace.coarse;
    std::vector<double> ratios;
    for (std::size_t i = 0; i < energies.size(); ++i) {
        // Comes first because the area is the divisor below: 400 cm^2 off the axis and 500 on it
        // make a ratio of 0.8.
        photonhistory::checkOnAxis(areas[i], energies[i]);
        ratios.push_back(areaAt(i, trace, weights[i]) / areas[i]);
        logDebug() << "ecoarsecen[" << i << "], coarseEffareaRatio[" << i << "],  coarsearfeffarea["
                   << i << "]= " << energies[i] << ", " << ratios[i] << " " << areas[i]
                   << std::endl;
    }
    return ratios;
}

std::vector<double> meanTransmissions(const merzoq::Efficiencies& efficiencies,
                                      const PhotonSums& sums) {
    const auto& qe = efficiencies.qe.transmission;
    const auto& contamination = efficiencies.contamination.transmission;
    std::vector<double> result;
    // The two effects group the pixels differently, so each is averaged over its own groups before
    // they are multiplied.
    for (std::size_t energy = 0; energy < qe.size(); ++energy)
        result.push_back(meanOf(qe[energy], sums.qeGroups) *
                         meanOf(contamination[energy], sums.contaminationGroups));
    return result;
}

}  // namespace qorvkqarfgen

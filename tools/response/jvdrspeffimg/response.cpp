/*
 * Turns the summed exposures of PhotonPairs into areas. tracedPairs tells what the sums have to be
 * measured against, offAxisRatios makes the telescope's area relative to the axis from it, and
 * layerShares weights the hits with the efficiencies of their pixels. layerAreas then joins a
 * telescope area and the shares at one energy. Sums, efficiencies and coarse areas must list the
 * same energies in the same order, because they are matched by index.
 */
#include "response.h"

#include <cmath>

#include "arithmetic/angles.h"
#include "arithmetic/gridplace.h"

namespace jvdrspeffimg {

TracedPairs tracedPairs(const photonhistory::TracedPhotons& traced,
                        const std::vector<double>& fractions,
                        const std::vector<std::vector<Moment>>& moments) {
    TracedPairs pairs{.atEnergy = std::vector<double>(traced.energies.size())};
    for (std::size_t bin = 0; bin < fractions.size(); ++bin) {
        const photonhistory::TracedDirection& direction = traced.directions[bin];
        pairs.projectedArea +=
            fractions[bin] * traced.geometricArea * std::cos(angles::radians(direction.theta / 60));
        // A direction without photons at this energy added nothing to the sums, so its time must
        // not count here either, or the area would come out too small.
        for (std::size_t energy = 0; energy < pairs.atEnergy.size(); ++energy)
            if (direction.photons[energy] > 0) pairs.atEnergy[energy] += exposureOf(moments[bin]);
    }
    for (std::size_t energy = 0; energy < pairs.atEnergy.size(); ++energy)
        photonhistory::checkTraced(pairs.atEnergy[energy], traced.energies[energy]);
    return pairs;
}

std::vector<double> offAxisRatios(const std::vector<PhotonPairs::AtEnergy>& sums,
                                  const TracedPairs& traced,
                                  const photonhistory::AreaPoints& coarse) {
    std::vector<double> ratios;
    for (std::size_t i = 0; i < sums.size(); ++i) {
        // If 50 of 100 photons took the regular way during 40 s, fromTelescope is 20 s and
        // atEnergy 40 s, which leaves half of the projected area.
        const double area = sums[i].fromTelescope * traced.projectedArea / traced.atEnergy[i];
        ratios.push_back(area / coarse.areas[i]);
    }
    return ratios;
}

merzoq::Curves layerShares(const std::vector<PhotonPairs::AtEnergy>& sums,
                           const EfficiencyMap& efficiencies, const std::vector<double>& energies) {
    merzoq::Curves shares{energies, {}};
    for (std::size_t energy = 0; energy < sums.size(); ++energy) {
        const auto& [fromTelescope, photonCount, hits, hitCount] = sums[energy];
        const merzoq::Image<merzoq::LayerEfficiency>& pixels = efficiencies[energy];
        std::vector<double> layers(merzoq::jvdLayers);
        // hits runs row by row, while pixels takes the column first: for eight columns, i = 17 is
        // column 1 of row 2.
        for (std::size_t i = 0; i < hits.size(); ++i)
            for (int layer = 0; layer < merzoq::jvdLayers; ++layer)
                layers[layer] += hits[i] * pixels[i % pixels.size()][i / pixels.size()][layer];
        // Without photons from the telescope the shares stay 0 instead of becoming 0 / 0.
        if (fromTelescope > 0)
            for (double& share : layers) share /= fromTelescope;
        shares.values.push_back(layers);
    }
    return shares;
}

std::vector<double> layerAreas(double energy, const photonhistory::AreaPoints& telescope,
                               const merzoq::Curves& shares) {
    // Interpolation needs an energy within the grid, so energies beyond it are answered before.
    if (!photonhistory::isWithin(shares.grid, energy))
        return std::vector<double>(merzoq::jvdLayers);
    const double area = gridplace::interpolated(telescope.energies, telescope.areas, energy);
    std::vector<double> layers = shares.at(energy);
    for (double& layer : layers) layer *= area;
    return layers;
}

}  // namespace jvdrspeffimg

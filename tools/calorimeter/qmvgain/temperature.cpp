/*
 * Turns a fitted pulse height into the gain temperature that would put it at the feature's
 * reference energy. It makes one point per temperature of the gain file, orders the points by
 * place and interpolates between them at the wanted place. Whether a place is an energy or a pulse
 * height is decided once, by fromEnergy, and the wanted value must be of the same kind.
 */
#include "temperature.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;

namespace engain = qorqmv::engain;

double qmvgain::computeTemperature(double pha, int pixel, int grade, bool fromEnergy,
                                   const engain::AllEnergyGainData& gain,
                                   const callines::CalLines& lines, bool extrapolate) {
    if (std::isnan(pha)) return NAN;
    std::vector<std::pair<double, double>> points;  // place and temperature
    for (const engain::EnergyGainData& entry : gain.entries) {
        double place = 0;
        char null = 0;
        // With gains of 0.4, 0.5 and 0.6 eV per channel, a pulse height of 12000 has the places
        // 4800, 6000 and 7200. A reference of 6000 then picks the middle temperature.
        if (fromEnergy)
            engain::applyGain(pha, pixel, grade, entry, place, null);
        else
            place = engain::reverseLookup(lines.reference, pixel, grade, entry, 1e-8);
        // Only applyGain can set this; the reverse lookup leaves it at 0.
        if (null) {
            qorlog::macro_trace();
            throw std::logic_error(qorlog::prepend(
                "gain lookup unexpectedly failed when constructing energy v temperature lookup "
                "table.",
                __PRETTY_FUNCTION__));
        }
        points.emplace_back(place, entry.temperature);
    }
    // Pairs keep each temperature with its place. Pulse heights may fall while temperatures rise:
    // 15000, 12000, 10000 become 10000, 12000, 15000.
    std::ranges::sort(points);
    std::vector<double> places, temperatures;
    for (const auto& [place, temperature] : points) {
        places.push_back(place);
        temperatures.push_back(temperature);
    }
    const double wanted = fromEnergy ? lines.reference : pha;
    const int count = static_cast<int>(places.size());
    bool outside = false;
    // Called only to learn whether the wanted place lies outside the table.
    qormath::search_npoint(wanted, places.data(), count, count, outside, 0);
    if (outside && !extrapolate)
        fail(
            "Cannot compute effective temperature; profile energy outside range tabulated using "
            "gain coefficients.");
    if (outside) logInfo(2) << "Using extrapolation to compute temperature." << std::endl;
    const double temperature =
        qormath::interpolate_point_npoint(wanted, places.data(), temperatures.data(), count, 0);
    if (qorlog::get_debug())
        logDebug() << "Temperature calculated for pixel " << pixel << ": " << temperature
                   << std::endl;
    return temperature;
}

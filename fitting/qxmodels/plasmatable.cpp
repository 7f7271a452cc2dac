/*
 * Parses the table of plasma features once and interpolates strengths in it. A TemperaturePlace
 * turns a temperature into four weights when it is made, so that each feature then costs just a
 * short sum over its logarithms.
 */
#include "qxmodels/plasmatable.h"

#include <algorithm>
#include <cmath>
#include <sstream>
#include <string>

namespace qxmodels {
namespace {

constexpr double firstLogTemperature = 5.6, logTemperatureStep = 0.1;  // K
constexpr double none = -99;
constexpr double kelvinPerKeV = 1.160451812e7;

// Each row has a kind, an energy, an element and 31 logarithms; kinds other than "line" go to the
// edges.
PlasmaTable parse(std::istringstream text) {
    PlasmaTable table;
    for (std::string line; std::getline(text, line);) {
        if (line.empty() || line.front() == '#') continue;
        std::istringstream words(line);
        std::string kind;
        PlasmaFeature feature;
        words >> kind >> feature.energy >> feature.element;
        for (double& value : feature.logStrength) words >> value;
        (kind == "line" ? table.lines : table.edges).push_back(feature);
    }
    // The walks through the bins in plasma.cpp rely on this order.
    for (std::vector<PlasmaFeature>* features : {&table.lines, &table.edges})
        std::ranges::sort(*features, {}, &PlasmaFeature::energy);
    return table;
}

}  // namespace

const PlasmaTable& plasmaTable() {
    // Parsed on the first call; the language lets one thread do so while others wait.
    static const PlasmaTable table = parse(std::istringstream(plasmaText));
    return table;
}

TemperaturePlace::TemperaturePlace(double kT) {
    constexpr int last = PlasmaFeature::temperatures - 1;
    // 1 keV is 10^7.065 K, so its place is 14.65, between entries 14 and 15.
    const double place =
        std::clamp((std::log10(kT * kelvinPerKeV) - firstLogTemperature) / logTemperatureStep, 0.,
                   static_cast<double>(last));
    // Starts one entry before the place, as far as all four entries fit: place 14.65 gives 13 and
    // t = 1.65, while place 30 gives 27 and t = 3.
    first_ = std::clamp(static_cast<int>(place) - 1, 0, last - 3);
    const double t = place - first_;  // Lagrange's cubic through the places 0 to 3
    weights_ = {-(t - 1) * (t - 2) * (t - 3) / 6, t * (t - 2) * (t - 3) / 2,
                -t * (t - 1) * (t - 3) / 2, t * (t - 1) * (t - 2) / 6};
}

double TemperaturePlace::strength(const PlasmaFeature& feature) const {
    double logarithm = 0;
    for (int i = 0; i < 4; ++i) {
        // The exact comparison works because -99 has an exact value as a double.
        const double value = feature.logStrength[first_ + i];
        // Next to temperatures without emission, there is too little to matter.
        if (value == none) return 0;
        logarithm += weights_[i] * value;
    }
    return std::exp(logarithm * std::log(10.));
}

}  // namespace qxmodels

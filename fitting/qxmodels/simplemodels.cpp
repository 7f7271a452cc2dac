#include <algorithm>
#include <cmath>
#include <numbers>

#include "qxmodels/binintegrals.h"

namespace {

void fillOneBin(const RealArray& energy, double lineEnergy, RealArray& flux) {
    const auto above = std::upper_bound(std::begin(energy), std::end(energy), lineEnergy);
    if (above != std::begin(energy) && above != std::end(energy))
        flux[above - std::begin(energy) - 1] = 1;
}

double binWidthAt(const RealArray& energy, double at) {
    // Beyond the bins, that of the nearest one.
    const auto above = std::upper_bound(std::begin(energy) + 1, std::end(energy) - 1, at);
    return *above - *(above - 1);
}

// If a bin held all of a line, a fit couldn't find the line's energy: where it lies in there would
// make no difference, and at the edge the flux would jump. So a narrow line has a part of its bin
// as its width, the least with which its energy is found, and becomes wider without a step.
double widthForBin(double deviation, double bin) {
    const double least = 0.4 * bin;
    return deviation < 2 * least ? least + deviation * deviation / (4 * least) : deviation;
}

}  // namespace

void powerLaw(const RealArray& energy, const RealArray& params, int, RealArray& flux,
              RealArray& fluxError, const std::string&) {
    fluxError.resize(0);
    flux.resize(energy.size() - 1);
    const double power = 1 - params[0];
    // Each bin by itself: in differences of an integral little would be left of a steep slope.
    for (size_t bin = 0; bin < flux.size(); ++bin) {
        const double width = std::log(energy[bin + 1] / energy[bin]), growth = power * width;
        const double mean = growth == 0 ? 1 : std::expm1(growth) / growth;
        flux[bin] = std::pow(energy[bin], power) * width * mean;
    }
    // Down to energy 0 it may have no end; the density in the middle stands for that bin.
    if (energy[0] <= 0) flux[0] = std::pow(energy[1] / 2, -params[0]) * energy[1];
}

void emissionLine(const RealArray& energy, const RealArray& params, int, RealArray& flux,
                  RealArray& fluxError, const std::string&) {
    fluxError.resize(0);
    flux.resize(energy.size() - 1);
    const double centre = params[0], deviation = params[1];
    if (deviation < 0) return fillOneBin(energy, centre, flux);
    const double width = widthForBin(deviation, binWidthAt(energy, centre));
    const auto shareBelow = [=](double at) {
        return std::erf((at - centre) / (width * std::numbers::sqrt2)) / 2;
    };
    double atLow = shareBelow(energy[0]);
    for (size_t bin = 0; bin < flux.size(); ++bin) {
        const double atHigh = shareBelow(energy[bin + 1]);
        flux[bin] = atHigh - atLow;
        atLow = atHigh;
    }
}

void blackBody(const RealArray& energy, const RealArray& params, int, RealArray& flux,
               RealArray& fluxError, const std::string&) {
    fluxError.resize(0);
    flux.resize(energy.size() - 1);
    const double kT = params[0];
    if (kT <= 0) return;
    constexpr double total = 2.404113806319188;  // of x^2 / (exp(x) - 1): 2 zeta(3)
    flux = qxmodels::binIntegrals(energy, [kT](double at) {
        const double x = at / kT;
        return x * x / (std::expm1(x) * total * kT);
    });
}

void constantFactor(const RealArray& energy, const RealArray& params, int, RealArray& flux,
                    RealArray& fluxError, const std::string&) {
    fluxError.resize(0);
    flux.resize(energy.size() - 1, params[0]);
}

#include "energy.h"

#include <algorithm>
#include <cmath>

#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;

namespace {

using Triple = std::array<double, qorqmv::usedTemperatures>;

/// Solves T = a e^2 + b e + c, which goes through the three points, for the energy e.
double energyAt(double temperature, const Triple& temperatures, const Triple& energies) {
    const auto [t0, t1, t2] = temperatures;
    const auto [low, high] = std::minmax({energies[0], energies[1], energies[2]});
    const double middle = std::max(std::min(energies[0], energies[1]),
                                   std::min(std::max(energies[0], energies[1]), energies[2]));
    double a = 0, b = 0, c = 0;
    bool ok = t0 != t1 && t1 != t2 && t0 != t2;
    // A pulse height of 0 has one energy at all temperatures, but for rounding.
    if (ok && high - low < 1e-9) return middle;
    // Counted from the middle energy, e is small and the root near 0 is the one between the points.
    // In this form it stays exact when a vanishes, as it does for a linear gain.
    if (ok)
        qormath::getQuadraticCoefficients(energies[0] - middle, t0, energies[1] - middle, t1,
                                          energies[2] - middle, t2, a, b, c, ok);
    if (!ok)
        fail<std::logic_error>(
            "Singular matrix in quadratic coefficient calculation; this should never happen if "
            "unless duplicate temperatures exist in the QMV gain file.");
    const double discriminant = b * b - 4 * a * (c - temperature);
    return middle + 2 * (temperature - c) / (b + std::copysign(std::sqrt(discriminant), b));
}

}  // namespace

double qorqmv::computeEPI(const Par& par, double pha, int pixel, int grade, double temperature,
                          int gainGrade, const engain::AllEnergyGainData& gain,
                          const EPIScaleFactors& scales) {
    Triple temperatures{}, energies{};
    // A gap in the gain of a temperature that isn't used would pass unseen.
    for (int i = 0; i < std::max(par.ntemp, usedTemperatures); ++i) {
        double energy = 0;
        char null = 0;
        engain::applyGain(pha, pixel, gainGrade, gain.entries[i], energy, null);
        if (null && i == 0)
            fail<std::logic_error>("NULL value found when applying gain: provide valid ITYPE");
        if (null)
            fail(par.gainfile + " has no gain for pixel " + std::to_string(pixel) + " and grade " +
                 std::to_string(gainGrade) + " in its table " + std::to_string(i + 1));
        if (i >= usedTemperatures) continue;
        temperatures[i] = gain.entries[i].temperature;
        energies[i] = energy;
    }
    const double energy = energyAt(temperature, temperatures, energies);
    return par.scaleepi ? energy * scales.factorOf(pixel, grade, par) : energy;
}

#include "bandflux.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "fit.h"
#include "parametervalues.h"

namespace zirvo {
namespace {

constexpr double ergPerKeV = 1.602176634e-9;
constexpr double cmPerMpc = 3.0856775814913673e24;
constexpr double lightSpeed = 299792.458;  // km/s
constexpr double hubble = 70, matter = 0.3;

struct Band {
    double energyFlux, photonFlux;
};

/// The error of each bin's mean energy is well below 1e-6 of it.
constexpr int bins = 2000;

Band sumsOf(const Model& model, int spectrum, double low, double high) {
    RealArray energies(bins + 1);
    for (int i = 0; i <= bins; ++i) energies[i] = low * std::pow(high / low, double(i) / bins);
    const RealArray flux = model.flux(energies, spectrum);
    Band band{0, 0};
    for (int i = 0; i < bins; ++i) {
        band.photonFlux += flux[i];
        band.energyFlux += flux[i] * (energies[i] + energies[i + 1]) / 2 * ergPerKeV;
    }
    return band;
}

/// By the derivatives for all fitted parameters.
Band errorsOf(const Model& model, int spectrum, double low, double high, const Band& here) {
    const std::vector<Parameter*> parameters = QXContainer::fit->parameters();
    const Matrix covariance = QXContainer::fit->covariance();
    const std::vector<Variable> variables = QXContainer::fit->variables(parameters);
    std::vector<Band> changes;
    for (std::size_t i = 0; i < covariance.size(); ++i) {
        if (covariance[i][i] == 0) {
            // Held at a limit, beyond which the model may have no values.
            changes.push_back({0, 0});
            continue;
        }
        // In a narrow band the effects of norm and index nearly cancel, but only for small steps.
        const double step = variables[i].step;
        const RestoredValues before({parameters[i]});
        parameters[i]->setValue(parameters[i]->value() + step);
        const Band there = sumsOf(model, spectrum, low, high);
        changes.push_back({(there.energyFlux - here.energyFlux) / step,
                           (there.photonFlux - here.photonFlux) / step});
    }
    Band variance{0, 0};
    for (std::size_t i = 0; i < changes.size(); ++i)
        for (std::size_t k = 0; k < changes.size(); ++k) {
            variance.energyFlux += changes[i].energyFlux * covariance[i][k] * changes[k].energyFlux;
            variance.photonFlux += changes[i].photonFlux * covariance[i][k] * changes[k].photonFlux;
        }
    return {std::sqrt(std::max(variance.energyFlux, 0.0)),
            std::sqrt(std::max(variance.photonFlux, 0.0))};
}

double inverseExpansion(double redshift) {
    return 1 / std::sqrt(matter * std::pow(1 + redshift, 3) + 1 - matter);
}

}  // namespace

FluxCalculation bandFlux(const Model& model, int spectrum, double low, double high) {
    const auto [energy, photons] = sumsOf(model, spectrum, low, high);
    if (QXContainer::fit->covariance().empty()) return {energy, 0, 0, photons, 0, 0};
    const Band errors = errorsOf(model, spectrum, low, high, {energy, photons});
    return {energy,  energy - errors.energyFlux,  energy + errors.energyFlux,
            photons, photons - errors.photonFlux, photons + errors.photonFlux};
}

FluxCalculation bandLuminosity(const Model& model, int spectrum, double low, double high,
                               double redshift) {
    FluxCalculation result = bandFlux(model, spectrum, low / (1 + redshift), high / (1 + redshift));
    const double distance = luminosityDistance(redshift) * cmPerMpc;
    const double area = 4 * std::numbers::pi * distance * distance;
    for (double* energy : {&result.energyFlux, &result.energyLow, &result.energyHigh})
        *energy *= area;
    // Photons arrive with less energy and less often; luminosity distances count both.
    for (double* photons : {&result.photonFlux, &result.photonLow, &result.photonHigh})
        *photons *= area / (1 + redshift);
    return result;
}

double luminosityDistance(double redshift) {
    // Simpson's rule.
    constexpr int steps = 1000;
    double sum = inverseExpansion(0) + inverseExpansion(redshift);
    for (int i = 1; i < steps; ++i) sum += (i % 2 ? 4 : 2) * inverseExpansion(redshift * i / steps);
    return lightSpeed / hubble * (1 + redshift) * sum * redshift / steps / 3;
}

}  // namespace zirvo

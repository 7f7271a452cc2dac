/*
 * Computes photons per energy bin for an emission and its one parameter, and multiplies spectra by
 * the transmission of gas. modelSpectrum cleans up what rawSpectrum gets from the model chosen
 * there. Apart from the power law, which stays in double precision, the models and the absorption
 * go through singleSpectrum and its floats.
 */
#include "spectralmodel.h"

#include <cmath>

#include "qxmodels/qxmodels.h"
#include "text/text.h"

namespace simulation {
namespace {

// Names are compared whole, apart from case, so each abbreviation needs its own entry.
constexpr struct {
    const char* name;
    Emission emission;
} names[] = {
    {"pl", powerLaw},
    {"plaw", powerLaw},
    {"pow", powerLaw},
    {"power", powerLaw},
    {"raymond-smith", thermalPlasma},
    {"raymond", thermalPlasma},
    {"ray", thermalPlasma},
    {"rs", thermalPlasma},
    {"blackbody", blackbody},
    {"black", blackbody},
    {"blac", blackbody},
    {"bl", blackbody},
    {"bbody", blackbody},
    {"bb", blackbody},
    {"bremsstrahlung", bremsstrahlung},
    {"brems", bremsstrahlung},
    {"brem", bremsstrahlung},
    {"br", bremsstrahlung},
    {"mono-energetic", line},
    {"mono", line},
};

using SingleModel = decltype(qxrays_);

std::vector<double> singleSpectrum(SingleModel* model, const std::vector<float>& parameters,
                                   std::span<const double> edges) {
    const std::vector<float> energies(edges.begin(), edges.end());
    // The model takes its integers by address, so they have to be variables.
    const int bins = static_cast<int>(edges.size()) - 1, spectrumNumber = 1;
    std::vector<float> photons(bins), errors(bins);
    model(energies.data(), &bins, parameters.data(), &spectrumNumber, photons.data(),
          errors.data());
    return {photons.begin(), photons.end()};
}

std::vector<double> powerLawSpectrum(double index, std::span<const double> edges) {
    std::vector<double> photons(edges.size() - 1), errors(photons.size());
    C_powerLaw(edges.data(), static_cast<int>(photons.size()), &index, 1, photons.data(),
               errors.data(), "pl");
    return photons;
}

std::vector<double> rawSpectrum(Emission emission, double parameter,
                                std::span<const double> edges) {
    const float value = static_cast<float>(parameter);
    switch (emission) {
        case powerLaw:
            return powerLawSpectrum(parameter, edges);
        case thermalPlasma:
            return singleSpectrum(qxrays_, {value, 1, 0}, edges);
        case blackbody:
            return singleSpectrum(qxblbd_, {value}, edges);
        case bremsstrahlung:
            return singleSpectrum(qxbrms_, {value}, edges);
        case line:
            return singleSpectrum(qxgaul_, {value, -0.1f}, edges);
        // There is no default, so a compiler that checks enum switches can report an Emission
        // without a case. An unknown one gets a spectrum of zeros.
        case unknownEmission:
            break;
    }
    return std::vector<double>(edges.size() - 1);
}

}  // namespace

Emission emissionNamed(std::string_view name) {
    for (const auto& [known, emission] : names)
        if (text::isEqualNoCase(known, name)) return emission;
    return unknownEmission;
}

std::vector<double> modelSpectrum(Emission emission, double parameter,
                                  std::span<const double> edges) {
    std::vector<double> photons = rawSpectrum(emission, parameter, edges);
    // A single NaN would make the sum over a band NaN too, and scaleToFlux would then set the
    // whole spectrum to 0.
    for (double& bin : photons)
        if (!std::isfinite(bin)) bin = 0;
    return photons;
}

Band lineBand(double energy, const Band& band) {
    // band_sum would count only the share of the bin inside the band. For a line at 2.1 keV in a
    // bin from 2 to 3 and a band from 2 to 2.5, that is half; the endless band counts all of it. A
    // band from 0 to 0 overlaps no bin.
    return {0, band.low <= energy && energy <= band.high ? HUGE_VAL : 0};
}

void absorb(std::span<double> photons, double column, double redshift,
            std::span<const double> edges) {
    // A column that is 0, negative or NaN leaves the spectrum as it is.
    if (!(column > 0)) return;
    // The model gets the column in columnUnit, so 5e21 cm^-2 becomes 0.5.
    const std::vector<double> transmission = singleSpectrum(
        qxphab_, {static_cast<float>(column / columnUnit), static_cast<float>(redshift)}, edges);
    for (std::size_t bin = 0; bin < photons.size(); ++bin) photons[bin] *= transmission[bin];
}

}  // namespace simulation

/*
 * Reads the photon energies and grazing angles that the output covers. Energies come from a table
 * or from a list in the parameter itself; either way they reach Photon in eV, which works out the
 * wavelength and the factors derived from it once. Neither grid may be empty.
 */
#include "grids.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"
#include "mirrortools/inputtable.h"
#include "parametervalues/numberlist.h"

using qorlog::fail;

namespace vmqreftable {
namespace {

std::vector<double> readEnergies(const std::string& file) {
    const std::string extension = "ENERGYGRID";
    const mirrortools::InputTable table(file, extension, "opening " + extension + " extension in");
    const std::vector<double> energies = table.energies("Energy", "eV");
    return energies;
}

std::vector<double> energiesInList(const std::string& text) {
    std::vector<double> energies;
    parametervalues::listStringsToDoubles(text, energies);
    for (double& energy : energies) energy *= 1000;  // keV
    return energies;
}

}  // namespace

// m_lambdaCmSq relies on m_lambdaCm being declared, and so initialized, before it. An energy of
// 12398.5 eV gives 1 Angstrom, 1e-8 cm and a last factor of about 78.96, because 153722802.25 is
// 12398.5 squared.
Photon::Photon(double energy)
    : m_energy(energy),
      m_lambda(12398.5 / energy),
      m_lambdaCm(0.000123985 / energy),
      m_lambdaCmSq(m_lambdaCm * m_lambdaCm),
      m_lambdaSqFac(energy * (78.956839603063 * energy) / 153722802.25) {}

void initialize_energy(const std::string& energyfile, Energy& energy) {
    const std::vector<double> values =
        mirrortools::isDiskFile(energyfile) ? readEnergies(energyfile) : energiesInList(energyfile);
    if (values.empty()) fail("There are no energies in the energyfile parameter, " + energyfile);
    // Appends to the photons that are there already.
    for (const double value : values) energy.m_photons.emplace_back(value);
}

void initialize_angle(const std::string& anglefile, Angle& angle) {
    const mirrortools::InputTable table(anglefile, "ANGLEGRID", "opening");
    table.requireUnit("Angle", "rad", "Angles need to be in radians", "be");
    angle.m_angle = table.column<double>("Angle");
    if (angle.m_angle.empty()) fail("There are no angles in " + anglefile);
    // Negated so that NaN is caught along with negative angles; 0 is allowed.
    if (std::ranges::any_of(angle.m_angle, [](double value) { return !(value >= 0); }))
        fail("An angle is missing or negative in " + anglefile);
}

}  // namespace vmqreftable

#include "grids.h"

#include "inputtable.h"
#include "numberlist.h"
#include "report.h"

namespace vmqreftable {
namespace {

/// A long list of numbers is no file name for CFITSIO, and "-" stands for the standard input.
bool isFile(const std::string& name) {
    int exists = 0, status = 0;
    fits_write_errmark();
    fits_file_exists(name.c_str(), &exists, &status);
    fits_clear_errmark();
    return status == 0 && exists == 1;
}

std::vector<double> readEnergies(const std::string& file) {
    const std::string extension = "ENERGYGRID";
    InputTable table(file, extension, "opening " + extension + " extension in");
    logInfo(2) << "Processing file: " << file << std::endl;
    const std::vector<double> energies = table.energies(table.columns({"Energy"})[0]);
    table.close();
    return energies;
}

std::vector<double> energiesInList(const std::string& text) {
    std::vector<double> energies;
    listStringsToDoubles(text, energies);
    for (double& energy : energies) energy *= 1000;  // keV
    return energies;
}

}  // namespace

Photon::Photon(double energy)
    : m_energy(energy),
      m_lambda(12398.5 / energy),
      m_lambdaCm(0.000123985 / energy),
      m_lambdaCmSq(m_lambdaCm * m_lambdaCm),
      m_lambdaSqFac(energy * (78.956839603063 * energy) / 153722802.25) {}

void initialize_energy(const std::string& energyfile, Energy& energy) {
    const std::vector<double> values =
        isFile(energyfile) ? readEnergies(energyfile) : energiesInList(energyfile);
    if (values.empty()) fail("There are no energies in the energyfile parameter, " + energyfile);
    for (const double value : values) energy.m_photons.emplace_back(value);
}

void initialize_angle(const std::string& anglefile, Angle& angle) {
    InputTable table(anglefile, "ANGLEGRID", "opening");
    logInfo(2) << "Processing file: " << anglefile << std::endl;
    const int column = table.columns({"Angle"})[0];
    table.requireUnit(column, "rad", "Angles need to be in radians", "be");
    angle.m_angle = table.numbers(column);
    table.close();
    if (angle.m_angle.empty()) fail("There are no angles in " + anglefile);
}

}  // namespace vmqreftable

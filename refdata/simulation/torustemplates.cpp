#include <cmath>
#include <numbers>

#include "files.h"
#include "qxmodels/modelfunctions.h"

namespace {

// The axes, in the order of the table; the last runs fastest.
struct Axis {
    const char* name;
    const char* unit;
    std::vector<double> values;
};
const std::vector<Axis> axes{
    {"nH", "10^22", {0.01, 0.03, 0.1, 0.3, 1, 3, 10, 30, 100, 300, 1000, 3000, 10000}},
    {"PhoIndex", "", {1.6, 1.8, 2.0, 2.2, 2.4}},
    // Beyond 85 degrees hardly any gas is left that could reflect.
    {"theta_op", "deg", {0, 15, 30, 45, 60, 75, 85}},
    {"theta_ob", "deg", {0, 15, 30, 45, 60, 75, 90}},
};

constexpr int energies = 200;
constexpr double lowest = 0.1, highest = 120;  // keV
constexpr double thomson = 0.0066524587;       // cross-section, 1e-22 cm2

RealArray edges() {
    RealArray values(energies + 1);
    for (int i = 0; i <= energies; ++i)
        values[i] = lowest * std::pow(highest / lowest, static_cast<double>(i) / energies);
    return values;
}

// The cross-section in each bin of energy, in 1e-22 cm2.
RealArray photoelectricCrossSections(const RealArray& energy) {
    constexpr double thinColumn = 1e-4;  // lets enough through at all energies
    RealArray transmission, errors;
    photoAbsorption(energy, {thinColumn, 0}, 1, transmission, errors, "");
    return -std::log(transmission) / thinColumn;
}

// A power law, of which the torus takes away what crosses it, and adds what its inner side
// reflects: the more, the more of the sky it covers as seen from the nucleus. Reflection follows
// the two-stream approximation for a thick layer.
double photonDensity(double energy, double absorption, double column, double index, double opening,
                     double viewing) {
    const double extinction = absorption + thomson;
    const double transmitted = viewing > opening ? std::exp(-column * extinction) : 1;
    const double root = std::sqrt(absorption / extinction);
    const double reflected = (1 - root) / (1 + root) * (1 - std::exp(-column * thomson)) *
                             std::cos(opening * std::numbers::pi / 180);
    return std::pow(energy, -index) * (transmitted + reflected);
}

void writeParameters(FitsOutput& file) {
    file.startTable("PARAMETERS", {{"NAME", "12A", ""},
                                   {"METHOD", "1J", ""},
                                   {"INITIAL", "1E", ""},
                                   {"DELTA", "1E", ""},
                                   {"MINIMUM", "1E", ""},
                                   {"BOTTOM", "1E", ""},
                                   {"TOP", "1E", ""},
                                   {"MAXIMUM", "1E", ""},
                                   {"NUMBVALS", "1J", ""},
                                   {"VALUE", "13D", ""},
                                   {"UNITS", "8A", ""}});
    file.writeKey("HDUCLASS", "OGIP");
    file.writeKey("HDUDOC", "OGIP/92-009");
    long row = 0;
    std::vector<const char*> names, units;
    for (const Axis& axis : axes) {
        const double first = axis.values.front(), last = axis.values.back();
        const bool logarithmic = last > 100 * first && first > 0;
        ++row;
        file.writeColumn(2, std::vector{logarithmic ? 1 : 0}, row);
        int column = 3;
        for (double value : {axis.values[1], (last - first) / 100, first, first, last, last})
            file.writeColumn(column++, std::vector{value}, row);
        file.writeColumn(9, std::vector{static_cast<int>(axis.values.size())}, row);
        file.writeColumn(10, axis.values, row);
        names.push_back(axis.name);
        units.push_back(axis.unit);
    }
    file.writeTexts(1, names);
    file.writeTexts(11, units);
}

void writeEnergies(FitsOutput& file, const RealArray& energy) {
    // Readers subtract the power law again, which takes all digits.
    file.startTable("ENERGIES", {{"ENERG_LO", "1D", "keV"}, {"ENERG_HI", "1D", "keV"}});
    file.writeColumn(1, std::vector(std::begin(energy), std::end(energy) - 1));
    file.writeColumn(2, std::vector(std::begin(energy) + 1, std::end(energy)));
}

}  // namespace

void writeTorusTemplates(FitsOutput& file) {
    const RealArray energy = edges(), absorption = photoelectricCrossSections(energy);
    writeParameters(file);
    writeEnergies(file, energy);
    const std::string form = std::to_string(energies) + "D";
    file.startTable("SPECTRA",
                    {{"PARAMVAL", "4E", ""}, {"INTPSPEC", form.c_str(), "photons/cm^2/s"}});
    long row = 0;
    for (double column : axes[0].values)
        for (double index : axes[1].values)
            for (double opening : axes[2].values)
                for (double viewing : axes[3].values) {
                    std::vector<double> photons(energies);
                    for (int bin = 0; bin < energies; ++bin)
                        photons[bin] =
                            (energy[bin + 1] - energy[bin]) *
                            photonDensity((energy[bin] + energy[bin + 1]) / 2, absorption[bin],
                                          column, index, opening, viewing);
                    file.writeColumn(1, std::vector{column, index, opening, viewing}, ++row);
                    file.writeColumn(2, photons, row);
                }
}

/*
 * Loads quadratic gain curves from the binary tables of a FITS file, one table per temperature,
 * and converts pulse heights to energies and back. loadEnergyGainData has each table read and its
 * temperature compared with the earlier ones before counting it. reverseLookup searches with
 * applyGain itself, so both directions follow the same curve. Bad tables and energies out of reach
 * throw, whereas applyGain answers with NaN and a null flag.
 */
#include <algorithm>
#include <bitset>
#include <cmath>
#include <sstream>
#include <stdexcept>

#include "fitscalls/unittexts.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "qorqmv.h"

namespace {

constexpr const char* resolutionColumns[] = {"H", "M", "L"};

// Integer division maps grade 0 to 0, grades 1 and 2 to 1, and 3 and 4 to 2, in the order of
// resolutionColumns.
int resolutionOf(int grade) { return (grade + 1) / 2; }  // Hp; Mp and Ms; Lp and Ls

bool hasGain(int pixel, int grade) {
    return pixel >= 0 && pixel < qorqmv::pixelCount && grade >= 0 && grade < qorqmv::gradeCount;
}

qorqmv::engain::EnergyGainData readTable(qorfits::FilePtr table, const std::string& place) {
    qorqmv::engain::EnergyGainData gain;
    gain.temperature = qorfits::getKeyValDbl(table, "TEMP");
    // Coefficients of several powers may as well have a unit that isn't an energy's.
    for (const char* column : resolutionColumns)
        if (fitscalls::unitFactor(qorfits::columnUnits(table, column), "eV"))
            qorfits::convertColumns(table, {column}, "eV");

    int pixel = 0;
    // Refilled for each row: the first index is the resolution, the second the power of the pulse
    // height.
    std::array<std::array<double, 3>, 3> coefficients{};
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
    for (int i = 0; i < 3; ++i)
        row.connectFixedLengthArray(qorfits::readOnly, resolutionColumns[i], coefficients[i].data(),
                                    nullptr, 3);
    std::bitset<qorqmv::pixelCount> found;
    qorfits::forEachRow(table, [&] {
        // The range check must come first, as found[pixel] checks nothing itself. A null PIXEL
        // arrives as -1 and fails it; grade 0 is there only to test the pixel alone.
        if (!hasGain(pixel, 0) || found[pixel])
            throw std::runtime_error(place + ": PIXEL " + std::to_string(pixel) +
                                     " is out of range or given twice");
        gain.coefficients[pixel] = coefficients;
        found.set(pixel);
    });
    // Repeated and stray pixels have thrown by now, so a full set means exactly one row for each
    // pixel.
    if (!found.all())
        throw std::runtime_error(place + ": a row for each of the 36 pixels is needed");
    return gain;
}

/// Between two versions of a gain there is nothing to interpolate.
void requireNewTemperature(const std::string& file,
                           const std::vector<qorqmv::engain::EnergyGainData>& gains) {
    const auto temperatureOf = [](const auto& gain) {
        return static_cast<float>(gain.temperature);  // some headers have no more digits
    };
    const float latest = temperatureOf(gains.back());
    // The newest table is in the list already and counts itself, so 1 means that no other has its
    // temperature.
    if (std::ranges::count(gains, latest, temperatureOf) == 1) return;
    std::ostringstream message;
    message << file << " has two gain tables for " << latest
            << " K; each version needs a file of its own";
    throw std::runtime_error(message.str());
}

}  // namespace

void qorqmv::engain::loadEnergyGainData(const std::string& file, AllEnergyGainData& gain) {
    // Loading replaces what was there instead of adding to it.
    gain = {};
    const qorfits::OpenFile table(file);
    for (bool found = qorfits::firstHDU(table, qorfits::binaryTable); found;
         found = qorfits::nextHDU(table, qorfits::binaryTable)) {
        const std::string number = std::to_string(gain.count + 1);
        gain.entries.push_back(readTable(table, file + ", gain table " + number));
        requireNewTemperature(file, gain.entries);
        ++gain.count;
    }
    if (gain.count == 0) throw std::runtime_error(file + ": no gain tables");
}

// Coefficients 1, 2 and 0.5 turn a pulse height of 4 into 1 + 4 * (2 + 4 * 0.5) = 17. The null
// flag covers an unknown pixel or grade as well as a result that isn't finite.
void qorqmv::engain::applyGain(double pha, int pixel, int grade, const EnergyGainData& gain,
                               double& energy, char& null) {
    energy = NAN;
    if (hasGain(pixel, grade)) {
        const auto& [constant, linear, quadratic] = gain.coefficients[pixel][resolutionOf(grade)];
        energy = constant + pha * (linear + pha * quadratic);
    }
    null = !std::isfinite(energy);
}

// With a gain of 1 eV per unit, 5 eV doubles high to 8; halving then tries 4, 6 and 5. At 5 the
// energy isn't below the target, so high becomes 5 and stays there.
double qorqmv::engain::reverseLookup(double energy, int pixel, int grade,
                                     const EnergyGainData& gain, double tolerance) {
    const auto energyOf = [&](double pha) {
        double result = 0;
        char null = 0;
        applyGain(pha, pixel, grade, gain, result, null);
        return result;
    };
    // The gain rises with the pulse height wherever it is used: double the range, then halve it.
    double low = 0, high = 1;
    while (high < 1e9 && energyOf(high) < energy) high *= 2;
    // Negated so that NaN, which applyGain gives for a pixel or grade without gain, throws as
    // well.
    if (!(energyOf(low) <= energy && energyOf(high) >= energy))
        throw std::runtime_error("the gain of pixel " + std::to_string(pixel) +
                                 " gives no pulse height for " + std::to_string(energy) + " eV");
    while (high - low > tolerance) {
        const double middle = (low + high) / 2;
        // Where the tolerance is finer than the spacing of doubles, the middle falls on an end and
        // the loop would never finish.
        if (middle <= low || middle >= high) break;  // neighbouring numbers
        (energyOf(middle) < energy ? low : high) = middle;
    }
    return high;  // where a whole pulse height has just that energy, it's this end that found it
}

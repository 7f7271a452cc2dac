/*
 * Loads a table of scattering factors and interpolates them at a photon's energy. Loading checks
 * the energy unit, the sorting and the atomic numbers, then notes for each element which rows hold
 * f1 and which hold f2. The interpolation uses these ranges to refuse energies outside the data
 * and to stay within one element's rows, so initialize_scattering has to run first.
 */
#include "scattering.h"

#include "libqorlog_1.0/report.h"
#include "mirrortools/inputtable.h"
#include "text/numbers.h"

using qorlog::fail;

namespace vmqreftable {
namespace {

// The index may start again with a new element: Z 1 with 1, 2, 3 and then Z 2 with 1, 2 passes,
// but Z 2 before Z 1 doesn't.
bool isSorted(const std::vector<int>& z, const std::vector<int>& rowIndex) {
    int currentZ = 0, currentIndex = 0;
    for (size_t row = 0; row < z.size(); ++row) {
        if (z[row] < currentZ) return false;
        // The first row of an element is compared with nothing.
        if (z[row] == currentZ && rowIndex[row] < currentIndex) return false;
        currentIndex = z[row] > currentZ ? 0 : rowIndex[row];
        currentZ = z[row];
    }
    return true;
}

/// The rows of each element; it begins where rowindex is 1.
std::array<RowRange, numZ> findElements(const std::vector<int>& z,
                                        const std::vector<int>& rowIndex) {
    // Elements without rows keep the default RowRange, which counts as empty. The last row is
    // overwritten until the element ends.
    std::array<RowRange, numZ> elements;
    for (size_t row = 0; row < z.size(); ++row) {
        RowRange& element = elements[z[row]];
        if (rowIndex[row] == 1) element.first = row;
        element.last = row;
    }
    return elements;
}

/// Some tables have -9999 where they know no factor.
bool isKnown(double factor) { return factor > -9999; }

/// Leaves out the rows without a factor at either end. There may be none between others.
RowRange knownPart(RowRange range, const std::vector<double>& factors,
                   const std::string& fileName) {
    if (range.isEmpty()) return range;
    while (range.first <= range.last && !isKnown(factors[range.first])) ++range.first;
    while (range.first <= range.last && !isKnown(factors[range.last])) --range.last;
    // With factors -9999, 3, 4 the range starts at the 3; with 3, -9999, 4 the run fails here,
    // since interpolation would mix the -9999 into its result.
    for (long row = range.first; row <= range.last; ++row)
        if (!isKnown(factors[row]))
            fail("Row " + std::to_string(row + 1) + " of " + fileName +
                 " lacks a scattering factor, but the rows around it have one");
    return range.first <= range.last ? range : RowRange();
}

}  // namespace

std::string initialize_scattering(const std::string& atmscafile, Scattering& scattering) {
    const mirrortools::InputTable table(atmscafile, "opening to the specified extension in");
    const std::string extension = table.text("EXTNAME", "reading extension name in");
    table.requireUnit("energy", "eV", "Energy needs to be in eV");
    const std::vector<int> z = table.column<int>("Z"), rowIndex = table.column<int>("rowindex");
    scattering.m_energy = table.numbers("energy");
    scattering.m_f1 = table.column<double>("f1real");
    scattering.m_f2 = table.column<double>("f2img");

    if (!isSorted(z, rowIndex))
        fail("Input scattering file (" + atmscafile + ") must be sorted by Z then RowIndex.");
    // Must precede findElements, which uses Z as an array index.
    for (size_t row = 0; row < z.size(); ++row) checkZ(z[row], row, atmscafile);
    const std::array<RowRange, numZ> elements = findElements(z, rowIndex);
    for (int element = 0; element < numZ; ++element) {
        // The two factors may be known over different rows, hence two ranges for each element.
        scattering.m_zRowsF1[element] = knownPart(elements[element], scattering.m_f1, atmscafile);
        scattering.m_zRowsF2[element] = knownPart(elements[element], scattering.m_f2, atmscafile);
    }
    return extension;
}

ScatteringFactors interpolatef1f2(int z, double energy, const Scattering& scattering) {
    const std::vector<double>& energies = scattering.m_energy;
    const RowRange f1 = scattering.m_zRowsF1[z], f2 = scattering.m_zRowsF2[z];
    if (f1.isEmpty() || f2.isEmpty())
        fail("The scattering file does not have an entry for element Z = " + std::to_string(z));
    const auto refuse = [&](const std::string& problem) {
        fail("Photon energy (" + text::precise(energy) + ") is " + problem +
             " value exists for Z = " + std::to_string(z));
    };
    // Asked this way round, they refuse an energy that is no number too.
    if (!(energy >= energies[f1.first])) refuse("below minimum for which a valid f1");
    if (!(energy >= energies[f2.first])) refuse("below minimum for which a valid f2");
    if (!(energy <= energies[f1.last])) refuse("above maximum for which a valid f1");
    if (!(energy <= energies[f2.last])) refuse("above maximum for which a valid f2");

    const auto factorsAt = [&](long row) {
        return ScatteringFactors{scattering.m_f1[row], scattering.m_f2[row]};
    };
    // The loop below stops before the last row, as it looks at row + 1.
    if (energy == energies[f1.last]) return factorsAt(f1.last);
    // At an absorption edge two rows may stand in the wrong order, so that several pairs hold the
    // energy; the last one is above the edge.
    long below = f1.first;
    // Energies 100, 202, 200, 300 hold 201 between 100 and 202 and again between 200 and 300;
    // below ends at the row of the 200.
    for (long row = f1.first; row < f1.last; ++row) {
        // A tabulated energy gets its row's own factors, without interpolation.
        if (energy == energies[row]) return factorsAt(row);
        if (energies[row] < energy && energy < energies[row + 1]) below = row;
    }
    const auto between = [&](const std::vector<double>& factors) {
        // The pair found rises strictly, so the divisor isn't zero. Factors of 4 at 1000 eV and 6
        // at 2000 eV give 4 + 0.002 * 500 = 5 at 1500 eV.
        const double slope =
            (factors[below + 1] - factors[below]) / (energies[below + 1] - energies[below]);
        return factors[below] + slope * (energy - energies[below]);
    };
    return {between(scattering.m_f1), between(scattering.m_f2)};
}

}  // namespace vmqreftable

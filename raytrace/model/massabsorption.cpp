/*
 * Works out how strongly each surface group absorbs per mm, by energy, from the materials' mass
 * absorption coefficients and the layers in the telescope description. The coefficients are first
 * picked for exactly the energies of the reflectivities, by energy where the table has such a
 * column and else by row number. Each layer then finds its material by name and adds its share to
 * its group, on the front or the rough side. Column 0 of the rough table is kept for the
 * pre-collimator, so groups use their own number from 1 as index. The same pass over the layers'
 * table tells each shell its group.
 */
#include "massabsorption.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "fitscalls/fitscalls.h"
#include "fitscalls/unittexts.h"
#include "libqorlog_1.0/report.h"
#include "reflectivitytables.h"
#include "utilities.h"

using mirrortools::InputTable;
using qorlog::fail;

namespace model {
namespace {

/// The layers of all surface groups, by row; thicknesses in Angstrom, densities in g/cm^3. Negative
/// layers are on the rough side.
struct TDF_Surface {
    // These columns run in parallel, one element a row. Groups and shells count from 1.
    std::vector<long> m_group, m_firstShell, m_lastShell, m_layer;
    std::vector<std::string> m_material;
    vector1Ddbl m_density, m_thickness;
    // Found at group - 1, unlike the absorption tables, whose column 0 is taken.
    vector1Ddbl m_totalThickness;  ///< mm, by group
};

// An index here is also the material's index in m_massAbsCoeff, so both vectors must grow in the
// order of the coefficient columns.
struct Materials {
    std::vector<std::string> names;
    vector1Ddbl densities;
};

TDF_Surface readSurfaces(const std::string& mirrorfile, long numGroups) {
    const InputTable table(otherTable(mirrorfile, "SURFACE"));
    table.requireRows();
    TDF_Surface surf;
    surf.m_group = table.column<long>("GROUP");
    surf.m_firstShell = table.column<long>("FIRSTSHELL");
    surf.m_lastShell = table.column<long>("LASTSHELL");
    surf.m_layer = table.column<long>("LAYER");
    surf.m_material = table.column<std::string>("MATERIAL");
    surf.m_density = table.column<double>("DENSITY");
    surf.m_thickness = table.column<double>("THICKNESS");

    const double mmPerAngstrom = 1e-7;
    surf.m_totalThickness.assign(numGroups, 0);
    for (size_t row = 0; row < surf.m_group.size(); ++row) {
        const long group = surf.m_group[row];
        // Group and first shell become indices after subtracting 1, so both are checked before any
        // use. The last shell needs no check, as setShellGroups cuts it off.
        if (group < 1 || group > numGroups || surf.m_firstShell[row] < 1)
            fail("Row " + toString(row + 1) + " of " + table.name() +
                 " has a GROUP or FIRSTSHELL out of range");
        // Layers of both sides count. One of 2,000,000 Angstrom adds 0.2 mm.
        surf.m_totalThickness[group - 1] += surf.m_thickness[row] * mmPerAngstrom;
    }
    // addLayer divides by this sum. Written as a negation, the test also catches a sum that is not
    // a number.
    for (long group = 0; group < numGroups; ++group)
        if (!(surf.m_totalThickness[group] > 0))
            fail("Surface group " + toString(group + 1) + " has no thickness in " + table.name());
    return surf;
}

// The vector must already have one element a shell. Where rows overlap the later one wins, and
// shells without a row keep their value.
void setShellGroups(const TDF_Surface& surf, std::vector<int>& shellGroup) {
    const long shellCount = shellGroup.size();
    for (size_t row = 0; row < surf.m_group.size(); ++row) {
        // The description may name more shells than there are: a row for 1 to 300 fills 1 to 200
        // when there are 200.
        const long last = std::min(surf.m_lastShell[row], shellCount);
        for (long shell = surf.m_firstShell[row]; shell <= last; ++shell)
            shellGroup[shell - 1] = surf.m_group[row];
    }
}

/// Adds a layer to its group, averaged over the group's thickness.
void addLayer(const TDF_Surface& surf, size_t row, size_t material, ReflectTransGrids& grids) {
    const double cmPerAngstrom = 1e-8;
    const long group = surf.m_group[row];
    // Both sides are divided by the thickness of the whole group, so front and rough values add up
    // to the average over the foil.
    vector2Ddbl& tau = surf.m_layer[row] < 0 ? grids.m_roughTauPermm : grids.m_frontTauPermm;
    // A coefficient of 10 cm^2/g, a density of 2 g/cm^3 and a layer of 1e7 Angstrom, or 0.1 cm,
    // give 2. In a group 1 mm thick that is 2 per mm.
    for (long energy = 0; energy < grids.m_numFrontEnergies; ++energy)
        tau[energy][group] += grids.m_massAbsCoeff[energy][material] * surf.m_thickness[row] *
                              surf.m_density[row] * cmPerAngstrom /
                              surf.m_totalThickness[group - 1];
}

// Overwrites column 0 of the rough table for all energies. A column number of 0 means that the
// blades' material isn't known.
void addPrecollimator(const Materials& materials, int columnNumber, ReflectTransGrids& grids) {
    if (columnNumber == 0) {
        // Unknown blades let nothing pass. Unlike infinity, this can be interpolated.
        for (vector1Ddbl& tau : grids.m_roughTauPermm) tau[0] = std::numeric_limits<double>::max();
        return;
    }
    // Columns count from 1, so column 2 is material 0 and column 4 is material 2.
    const long material = columnNumber - 2;  // the first column holds the energies
    if (material < 0 || material >= long(materials.densities.size()))
        fail("PCOLMTRL is " + toString(columnNumber) + ", which is no material's column");
    const double cmPermm = 0.1;
    for (long energy = 0; energy < grids.m_numFrontEnergies; ++energy)
        grids.m_roughTauPermm[energy][0] =
            grids.m_massAbsCoeff[energy][material] * materials.densities[material] * cmPermm;
}

/// Whether no value is missing or negative, which would let more photons out than come in.
bool isSound(const vector2Ddbl& table) {
    // A missing value is not a number and fails this comparison too, so one test finds both cases.
    return std::ranges::all_of(table, [](const vector1Ddbl& row) {
        return std::ranges::all_of(row, [](double value) { return value >= 0; });
    });
}

void setupTDFSurface(const Param& param, long numGroups, int pcolMaterialIndex,
                     const Materials& materials, ReflectTransGrids& grids,
                     std::vector<int>& shellGroup) {
    // One column more than there are groups, for the pre-collimator. Both tables must start at 0
    // because addLayer adds to them.
    grids.m_frontTauPermm.assign(grids.m_numFrontEnergies, vector1Ddbl(numGroups + 1));
    grids.m_roughTauPermm = grids.m_frontTauPermm;
    const TDF_Surface surf = readSurfaces(param.m_mirrorfile, numGroups);
    setShellGroups(surf, shellGroup);
    for (size_t row = 0; row < surf.m_group.size(); ++row) {
        // Of two with one name the last counts.
        const auto found =
            std::find(materials.names.rbegin(), materials.names.rend(), surf.m_material[row]);
        // The search runs backwards, so the index is turned round: among 3 names a match at the
        // last has distance 3 from rend and gives 2. A layer of unknown material is fatal only
        // where a transmission mode is given; otherwise it adds no absorption but still counts in
        // the group's thickness.
        if (found != materials.names.rend())
            addLayer(surf, row, materials.names.rend() - found - 1, grids);
        else if (isGiven(param.m_transmode))
            fail("The reflectivity file " + param.m_frontreffile + " has no material '" +
                 surf.m_material[row] + "', which the SURFACE extension of the TDF names");
    }
    if (param.m_doPcolRefl) addPrecollimator(materials, pcolMaterialIndex, grids);
    if (!isSound(grids.m_frontTauPermm) || !isSound(grids.m_roughTauPermm))
        fail("A DENSITY in the SURFACE extension of the TDF or a mass absorption coefficient in " +
             param.m_frontreffile + " is missing or negative");
}

/// The rows that the reflectivities have in their own table, counted from 0.
std::vector<size_t> sameRows(const ReflectivityRows& reflectivities, const InputTable& table) {
    // Without energies only the row number links the two tables, so they must be equally long.
    if (table.rowCount() != reflectivities.all)
        fail("The MASS_ABSORPTION extension of " + table.name() +
             " has no column Energy, and not as many rows as the reflectivities");
    std::vector<size_t> rows(reflectivities.count);
    // The first row counts from 1: first 5 and count 3 give 4, 5 and 6.
    std::iota(rows.begin(), rows.end(), reflectivities.first - 1);
    return rows;
}

/// The row of each energy, counted from 0; those up to the first energy without one.
std::vector<size_t> matchingRows(const vector1Ddbl& energies, const vector1Ddbl& own) {
    std::vector<size_t> rows;
    // Takes the nearest energy, with missing ones infinitely far away, and stops where even that
    // is too far off. The length of the result then points to the culprit: 3 rows for 5 energies
    // mean that energies[3] has none.
    for (const double energy : energies) {
        const auto row = std::ranges::min_element(own, {}, [energy](double other) {
            return std::isnan(other) ? INFINITY : std::fabs(other - energy);
        });
        // They may have been written with fewer digits.
        if (row == own.end() || !isNearlyEqual(energy, *row, 0.001)) break;
        rows.push_back(row - own.begin());
    }
    return rows;
}

/// The rows for the energies of the reflectivities, counted from 0. A selection may have left out
/// some of those.
std::vector<size_t> rowsAt(const vector1Ddbl& energies, const ReflectivityRows& reflectivities,
                           const InputTable& table) {
    const int column = fitscalls::findColumn(table.file(), "ENERGY");
    if (column == 0) return sameRows(reflectivities, table);
    vector1Ddbl own = table.column<double>("ENERGY", "keV");
    std::vector<size_t> rows = matchingRows(energies, own);
    // A column without a unit may hold the unit of the reflectivities, so the match is tried again
    // after converting from that. If theirs is eV, a bare 1500 becomes 1.5 keV.
    if (rows.size() < energies.size() && table.textOr("", "TUNIT" + toString(column)).empty()) {
        const double factor = fitscalls::unitFactor(reflectivities.energyUnit, "keV").value();
        for (double& energy : own) energy *= factor;
        rows = matchingRows(energies, own);
    }
    if (rows.size() < energies.size())
        fail("The MASS_ABSORPTION extension of " + table.name() + " has no row for " +
             toString(energies[rows.size()]) + " keV, unlike the reflectivities");
    return rows;
}

}  // namespace

// The table must stand at the absorption extension, and the grids must already hold the energies
// and the number of materials.
void getMassAbsorptionData(const InputTable& table, const Param& param, long numGroups,
                           int pcolMaterialIndex, const ReflectivityRows& reflectivities,
                           ReflectTransGrids& grids, std::vector<int>& shellGroup) {
    Materials materials;
    grids.m_massAbsCoeff.assign(grids.m_numFrontEnergies, vector1Ddbl(grids.m_numMaterials));
    const std::vector<size_t> rows = rowsAt(grids.m_frontReflEnergies, reflectivities, table);
    for (long i = 0; i < grids.m_numMaterials; ++i) {
        // The keywords and columns are numbered from 01 with at least two digits, so i = 2 gives
        // 03 and i = 11 gives 12.
        const std::string suffix = (i + 1 < 10 ? "0" : "") + toString(i + 1);
        materials.densities.push_back(table.number("DENSIT" + suffix, "reading density keywords"));
        materials.names.push_back(table.text("MATERI" + suffix, "reading MATERInn keywords"));
        const std::string column = "mabscoef" + suffix;
        // The number isn't used; the call makes an absent column fail with a message of its own.
        table.columnNumber(column, "getting mass absorption column number");
        const vector1Ddbl coefficients = table.column<double>(column);
        // Only the matched rows are kept, so the first index means the same energy here as in the
        // reflectivity grids.
        for (size_t energy = 0; energy < rows.size(); ++energy)
            grids.m_massAbsCoeff[energy][i] = coefficients[rows[energy]];
    }
    // Comes last, as it needs the coefficients and densities of all materials.
    setupTDFSurface(param, numGroups, pcolMaterialIndex, materials, grids, shellGroup);
}

}  // namespace model

/*
 * Reads one reflectivity per energy and angle for the back sides and for the blades, keeping only
 * the rows that the run's energies need. The row range is found first and the cells are read for
 * those rows alone, so energies and values stay aligned. Both results go into the same
 * ReflectTransGrids, and the back sides must be read first, because the blades' angle grid is
 * compared with what they left there. Bad input ends in fail before the grids are touched.
 */
#include "reflectivitytables.h"

#include <algorithm>

#include "arithmetic/gridplace.h"
#include "libqorlog_1.0/report.h"
#include "mirrortools/inputtable.h"
#include "utilities.h"

using qorlog::fail;

namespace model {
namespace {

/// One reflectivity for each energy and angle.
struct ReflectivityTable {
    // Just the rows that bracket the run's energies; values has one row for each of them.
    vector1Ddbl energies;
    double firstAngle = 0, angleStep = 0;
    long numAngles = 0;
    vector2Ddbl values;
};

/// kind is the table's in messages.
ReflectivityTable readReflectivity(const std::string& name, const std::string& kind,
                                   const Param& param, const Photons& photons) {
    const mirrortools::InputTable table(name);
    table.checkOrigin(kind + " reflectivity", param.m_telescop, param.m_instrume);
    ReflectivityTable result;
    long firstRow = 0, lastRow = 0;
    result.energies = getRowsInEnergyRange(table, photons, firstRow, lastRow);
    const long rows = lastRow - firstRow + 1;
    result.firstAngle = table.number("1CRVL2");
    result.angleStep = table.number("1CDLT2");
    result.numAngles = table.cellLength(2);
    // The cells come as one flat block, row after row: 3 rows of 4 angles are 12 numbers, which
    // the loop below cuts into three vectors of 4.
    const vector1Ddbl cells = table.cells(2, firstRow, rows * result.numAngles,
                                          "reading " + kind + " reflectivity column in");
    checkProbabilities(cells, "2", name);
    for (auto cell = cells.begin(); cell != cells.end(); cell += result.numAngles)
        result.values.emplace_back(cell, cell + result.numAngles);
    return result;
}

// Multiplies the step instead of adding it up, so that rounding errors don't grow along the grid:
// start 0, step 0.5 and 3 angles give 0, 0.5 and 1.
vector1Ddbl anglesOf(const ReflectivityTable& table) {
    vector1Ddbl angles;
    for (long i = 0; i < table.numAngles; ++i)
        angles.push_back(table.firstAngle + i * table.angleStep);
    return angles;
}

}  // namespace

vector1Ddbl getRowsInEnergyRange(const mirrortools::InputTable& table, const Photons& photons,
                                 long& firstRow, long& lastRow) {
    const std::string& fileName = table.name();
    if (table.rowCount() == 0) fail("There are no rows in the file " + fileName);
    table.columnNumber("ENERGY", "getting energy column number in");
    const vector1Ddbl energies = table.energies("ENERGY", "keV");
    // Equal neighbours fail too, so that an energy stands for one row in the searches below.
    if (std::adjacent_find(energies.begin(), energies.end(), std::greater_equal<>()) !=
        energies.end())
        fail("The energies in " + fileName + " must ascend");

    const double minimum = photons.m_minPhotonEnergy, maximum = photons.m_maxPhotonEnergy;
    // Moves a limit that misses a table energy by rounding onto it. Otherwise a limit one digit
    // below the first row would be refused, and the exact comparison for firstRow would fail.
    const auto ofRow = [&energies](double energy) {
        const double nearest = energies[gridplace::nearestIn(energies, energy)];
        return isNearlyEqual(nearest, energy, sameEnergy) ? nearest : energy;
    };
    const double lowest = ofRow(minimum), highest = ofRow(maximum);
    if (lowest < energies.front())
        fail("The provided minimum energy of " + toString(minimum) +
             " is below the valid energy range in " + fileName);
    if (highest > energies.back())
        fail("The provided maximum energy of " + toString(maximum) +
             " is above the valid energy range in " + fileName);
    // Negated so that it also catches NaN, for which both comparisons above are false.
    if (!(lowest <= highest))
        fail("There are no rows in the file " + fileName + " which are in the valid energy range.");
    // With energies 1, 2, 3, 4 and limits 2.5 to 3, atOrAbove is at index 2, which as a row from 1
    // is the one below, 2; lastRow is 3. A lower limit of exactly 2 gives row 2 as well, through
    // the added 1. The checks above keep both searches from ending behind the last row.
    const auto begin = energies.begin();
    const auto atOrAbove = std::lower_bound(begin, energies.end(), lowest);
    firstRow = atOrAbove - begin + (*atOrAbove == lowest);
    lastRow = std::lower_bound(begin, energies.end(), highest) - begin + 1;
    return {begin + firstRow - 1, begin + lastRow};
}

void checkProbabilities(const vector1Ddbl& values, const std::string& column,
                        const std::string& file) {
    // Lets 1.0000005 pass but not 1.00001.
    constexpr double rounding = 1e-6;
    const auto wrong = std::ranges::find_if(values, [](double v) { return v > 1 + rounding; });
    if (wrong != values.end())
        fail("Column " + column + " in " + file + " holds " + toString(*wrong) +
             ", which is no probability");
}

void getMirrorBackData(const Param& param, const Photons& photons, ReflectTransGrids& grids) {
    const ReflectivityTable table = readReflectivity(param.m_backreffile, "back", param, photons);
    grids.m_numBackEnergies = table.energies.size();
    grids.m_backEnergies = table.energies;
    grids.m_firstBackAngle = table.firstAngle;
    grids.m_deltaBackAngle = table.angleStep;
    grids.m_numBackAngles = table.numAngles;
    grids.m_backAngles = anglesOf(table);
    grids.m_backRefl = table.values;
}

void getMirrorPcolData(const Param& param, const Photons& photons, ReflectTransGrids& grids) {
    const ReflectivityTable table =
        readReflectivity(param.m_pcolreffile, "pre-collimator", param, photons);
    // Compared exactly, because back sides and blades later share one angle index in the remapped
    // table.
    if (table.firstAngle != grids.m_firstBackAngle || table.angleStep != grids.m_deltaBackAngle ||
        table.numAngles != grids.m_numBackAngles)
        fail(
            "Angle grids for the back-sides of mirror foils and for pre-collimator foils must be "
            "identical");
    grids.m_numPcolEnergies = table.energies.size();
    grids.m_pcolEnergies = table.energies;
    grids.m_firstPcolAngle = table.firstAngle;
    grids.m_deltaPcolAngle = table.angleStep;
    grids.m_numPcolAngles = table.numAngles;
    grids.m_pcolAngles = anglesOf(table);
    grids.m_pcolRefl = table.values;
}

}  // namespace model

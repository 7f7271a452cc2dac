/*
 * Fills the grids of reflection and transmission probabilities by energy, angle and surface group,
 * and adds what the materials absorb where transmission or external objects need it. The energies
 * decide which rows are read and the angles how long a cell must be, so both come before the
 * probabilities. Absorption comes from another table of the same file and is matched to the
 * energies already chosen. If the file lacks these data, the features that depend on them are
 * switched off in the parameters and the returned properties.
 */
#include <algorithm>
#include <optional>

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "massabsorption.h"
#include "mirrortools/fitscheck.h"
#include "mirrortools/inputtable.h"
#include "reflectivitytables.h"
#include "surfacetables.h"
#include "text/text.h"
#include "utilities.h"

using mirrortools::checkForFITSError, mirrortools::InputTable;
using qorlog::fail;

namespace model {
namespace {

/// Nothing when the keyword has no value, as where the file's maker had no such data.
std::optional<long> integerIfSet(const InputTable& table, const std::string& keyword) {
    int status = 0;
    const auto value = fitscalls::readKey<long long>(table.file(), keyword, &status);
    // CFITSIO gives this status for a keyword that is there without a value. A keyword that is
    // absent gives another status, which goes to the check below.
    if (status == VALUE_UNDEFINED) return {};
    checkForFITSError(status, "reading keyword " + keyword + " in", table.name());
    return *value;
}

// Three counts must agree: the groups of the reflectivity file, those of the telescope description
// and the distinct front surface names. The probability grids are sized by the names, the
// absorption tables by the telescope's groups.
void checkGroups(const InputTable& table, const Param& param, const Telescope& telescope) {
    const long groups = table.whole("NGROUPS");
    if (telescope.m_numGroups == groups &&
        telescope.m_numGroups == static_cast<long>(telescope.m_uniqueFrontNames.size()))
        return;
    fail("NGROUPS keywords in the reflectivity file " + table.name() +
         " and in the telescope description file " + param.m_mirrorfile +
         " do not match. ABORTING.");
}

/// Vector cells of consecutive rows, one behind the other.
vector1Ddbl readCells(const InputTable& table, const std::string& column, long firstRow,
                      long rowCount, long cellLength, const std::string& what) {
    const int number = table.columnNumber(column, "getting " + what + " column number in");
    const long length = table.cellLength(number);
    // The values of all rows come as one run, so a cell of another length would shift every row
    // after the first. With 100 angles, the value for row 2 and angle 5, counted from 0, is at
    // 205.
    if (length != cellLength)
        fail("Column " + column + " in " + table.name() + " has " + toString(length) +
             " values in a row instead of " + toString(cellLength));
    return table.cells(number, firstRow, rowCount * cellLength, "reading " + what + " column in");
}

// The first row, the count, the size of the whole table and the unit are passed on, so that the
// absorption table can be matched to the same energies later.
ReflectivityRows readEnergies(const InputTable& table, const Photons& photons,
                              ReflectTransGrids& grids) {
    long first = 0, last = 0;
    grids.m_frontReflEnergies = getRowsInEnergyRange(table, photons, first, last);
    grids.m_numFrontEnergies = grids.m_frontReflEnergies.size();
    const std::string unit = table.text("TUNIT" + toString(table.columnNumber("ENERGY")));
    return {first, grids.m_numFrontEnergies, table.rowCount(), unit};
}

void readAngles(const InputTable& table, ReflectTransGrids& grids) {
    grids.m_numFrontAngles =
        table.cellLength(table.columnNumber("ANGLE", "getting angle column number in"));
    table.convert("ANGLE", "rad");
    vector1Ddbl& angles = grids.m_frontAngles;
    angles = readCells(table, "ANGLE", 1, 1, grids.m_numFrontAngles, "angle");
    // Equal neighbours are refused as well as falling ones, since they would leave a step of no
    // width between two angles. Only the first row is read; its angles stand for all energies.
    if (std::adjacent_find(angles.begin(), angles.end(), std::greater_equal<>()) != angles.end())
        fail("The angles in " + table.name() + " must ascend");
}

/// One surface group's probabilities, by energy and angle.
void storeGroup(const vector1Ddbl& cells, size_t group, vector3Ddbl& grid) {
    // The cells run through the angles of one energy before the next energy. With 3 angles, cell 4
    // goes to energy 1 and angle 1, all counted from 0.
    auto cell = cells.begin();
    for (vector2Ddbl& angles : grid)
        for (vector1Ddbl& groups : angles) groups[group] = *cell++;
}

void readProbabilities(const InputTable& table, const ReflectivityRows& rows,
                       const std::vector<std::string>& names, ReflectTransGrids& grids) {
    // Both grids get their full size here, because storeGroup fills one group at a time and never
    // resizes.
    grids.m_frontRefl.assign(rows.count,
                             vector2Ddbl(grids.m_numFrontAngles, vector1Ddbl(names.size())));
    grids.m_frontTran = grids.m_frontRefl;
    const auto store = [&](const std::string& column, const char* what, size_t group,
                           vector3Ddbl& grid) {
        const vector1Ddbl cells =
            readCells(table, column, rows.first, rows.count, grids.m_numFrontAngles, what);
        checkProbabilities(cells, column, table.name());
        storeGroup(cells, group, grid);
    };
    for (size_t group = 0; group < names.size(); ++group) {
        const std::string& name = names[group];
        // The first three characters give way to Tran, so Ref01 leads to Tran01. The minimum keeps
        // substr from throwing for a shorter name.
        const std::string transmission = "Tran" + name.substr(std::min<size_t>(3, name.size()));
        store(name, "reflectivity", group, grids.m_frontRefl);
        store(transmission, "transmission", group, grids.m_frontTran);
    }
}

/// Reads what the materials absorb, if the file tells.
void readAbsorption(const InputTable& table, const ReflectivityRows& rows, Param& param,
                    Telescope& telescope, ReflectTransGrids& grids, SurfaceProperties& properties) {
    // A reference, so that each change below reaches the properties that the caller returns.
    bool& doTransmission = properties.m_doThickTransmission;
    doTransmission = !text::isNone(param.m_transmode);
    if (!doTransmission && !param.m_doExtObjects) return;

    const std::optional<long> materials = integerIfSet(table, "NMATERIA");
    grids.m_numMaterials = materials.value_or(0);
    // Transmission needs both keywords to have a value. The second is read only if the first has
    // one.
    if (!materials || !integerIfSet(table, "NSUBSTRA")) doTransmission = false;
    // Tested again because transmission may just have been switched off. External objects alone
    // still need the coefficients.
    if (!doTransmission && !param.m_doExtObjects) return;

    // This keyword belongs to the table of the reflectivities and must be read before the move
    // below changes the current table of the shared file handle.
    const long pcolMaterial =
        param.m_doPcolRefl ? table.whole("PCOLMTRL", "reading PCOLMTRL keyword in") : 0;
    int status = 0;
    fitscalls::moveToTable(table.file(), "MASS_ABSORPTION", &status);
    // A file without this extension is accepted. The objects above and below that were already
    // sorted in are dropped along with their switches, so that the two stay in step.
    if (status == BAD_HDU_NUM) {
        doTransmission = false;
        param.m_doExtObjects = param.m_doTopExtObjects = param.m_doBottomExtObjects = false;
        telescope.m_topExtObjects = telescope.m_bottomExtObjects = {};
        return;
    }
    checkForFITSError(status, "moving to MASS_ABSORPTION extension in", table.name());
    // Groups count from 1, so 0 remains for a shell that no row of the surface table names.
    properties.m_shellGroup.assign(telescope.m_sectorsShells.m_numShells, 0);
    getMassAbsorptionData(table, param, telescope.m_numGroups, pcolMaterial, rows, grids,
                          properties.m_shellGroup);
}

}  // namespace

SurfaceProperties readReflectTrans(Param& param, const Photons& photons, Telescope& telescope,
                                   ReflectTransGrids& reflectTransGrids) {
    const InputTable table(param.m_frontreffile);
    table.checkOrigin("front reflectivity", param.m_telescop, param.m_instrume);
    checkGroups(table, param, telescope);
    SurfaceProperties properties;
    properties.m_isMultilayer = table.flag("MULTLAYR");
    const ReflectivityRows rows = readEnergies(table, photons, reflectTransGrids);
    readAngles(table, reflectTransGrids);
    readProbabilities(table, rows, telescope.m_uniqueFrontNames, reflectTransGrids);
    // This may leave the file at another extension, so whatever comes from the table of the
    // reflectivities has to be read before.
    readAbsorption(table, rows, param, telescope, reflectTransGrids, properties);
    getMirrorBackData(param, photons, reflectTransGrids);
    if (param.m_doPcolRefl) getMirrorPcolData(param, photons, reflectTransGrids);
    return properties;
}

}  // namespace model

/*
 * Turns the table of mirror layers into groups of foils and a list of distinct materials that the
 * groups' layers point into by index. initialize_surface opens the table, has readRows copy its
 * columns, compares the keyword for the number of groups, tests the order and passes the rows to
 * arrangeRows. There, checkRow must accept a row before it is added, because it derives the group
 * and layer that are due from what Surface already holds. Surface therefore has to arrive without
 * groups, and a refusal can leave it partly filled.
 */
#include "surface.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "mirrortools/inputtable.h"

using qorlog::fail;
using qorlog::logWarning;

namespace vmqreftable {
namespace {

std::vector<SurfaceRow> readRows(const mirrortools::InputTable& table) {
    // Thickness and roughness are copied as they stand, so another unit would give wrong lengths
    // without any further sign.
    table.requireUnit("thickness", "Angstrom", "Thickness needs to be in Angstrom");
    table.requireUnit("roughness", "Angstrom", "Roughness need to be in Angstrom");
    const auto groups = table.column<int>("group"), layers = table.column<int>("layer");
    const auto materials = table.column<std::string>("material");
    const auto densities = table.column<double>("density"),
               thicknesses = table.column<double>("thickness"),
               roughnesses = table.column<double>("roughness");
    // The shell columns are only looked up. Their values go into no row.
    for (const char* column : {"firstshell", "lastshell"}) table.columnNumber(column);
    std::vector<SurfaceRow> rows;
    for (size_t row = 0; row < groups.size(); ++row)
        rows.push_back({groups[row], layers[row], materials[row], densities[row], thicknesses[row],
                        roughnesses[row]});
    return rows;
}

/// A layer's place in its group, from 1.
long place(const SurfaceRow& row) { return std::labs(row.m_layer); }

// Equal neighbours pass, so a layer that is listed twice gets through here. checkRow refuses it
// later, since it wants the exact next number.
bool isSorted(const std::vector<SurfaceRow>& rows) {
    int group = 0;
    long layer = 0;
    for (const SurfaceRow& row : rows) {
        if (row.m_group < group || (row.m_group == group && place(row) < layer)) return false;
        // The first layer of a group is compared with nothing.
        layer = row.m_group > group ? 0 : place(row);
        group = row.m_group;
    }
    return true;
}

/// Refuses a row that doesn't continue its group, and a group's first row after one without a
/// substrate.
void checkRow(const std::vector<SurfaceRow>& rows, size_t index, const Surface& surface,
              const std::string& fileName) {
    // The numbers due come from the groups built so far. After rows 1/1 and 1/-2, a row of group 2
    // makes group 2 and layer 1 due, while another row of group 1 makes layer 3 due.
    const SurfaceRow& row = rows[index];
    const auto refuse = [&](size_t badIndex, const std::string& problem) {
        fail("Row " + std::to_string(badIndex + 1) + " of " + fileName + " " + problem);
    };
    const bool startsGroup = index == 0 || row.m_group != rows[index - 1].m_group;
    // A group's end shows only when the next one begins, so the row to blame is the previous one.
    if (startsGroup && index > 0 && rows[index - 1].m_layer > 0)
        refuse(index - 1, "ends a group that has no substrate layer");
    const size_t group = surface.m_groups.size() + startsGroup;
    const size_t layer = startsGroup ? 1 : surface.m_groups.back().m_layers.size() + 1;
    if (row.m_group != static_cast<long>(group) || place(row) != static_cast<long>(layer))
        refuse(index, "has group " + std::to_string(row.m_group) + " and layer " +
                          std::to_string(row.m_layer) + " where group " + std::to_string(group) +
                          " and layer " + std::to_string(layer) + " are due");
    // Films have positive layers and the substrate negative ones. Once a group has turned negative
    // it must stay so, which lets m_numFilms alone mark where the substrate begins.
    if (!startsGroup && row.m_layer > 0 && rows[index - 1].m_layer < 0)
        refuse(index, "has a thin film below a substrate layer");
    // The test for finite values is needed because NaN < 0 is false, so NaN would pass the second
    // test.
    for (const double value : {row.m_density, row.m_thickness, row.m_roughness})
        if (!std::isfinite(value) || value < 0)
            refuse(index, "has a density, thickness or roughness that is missing or negative");
}

// Materials are matched by the text of their formula, so "Al2O3" and "Al2 O3" would be two
// entries. A later layer with another density shares the entry, which keeps the first density,
// while the layer keeps its own.
size_t findMaterial(const SurfaceRow& row, const AtomicData& atomic, Surface& surface) {
    std::vector<Material>& materials = surface.m_materials;
    const auto known = std::ranges::find(materials, row.m_material, &Material::m_name);
    // Taken before push_back, which may move the vector and invalidate the iterator. For a new
    // material this is the old size, which is the place where it lands.
    const size_t index = known - materials.begin();
    if (known == materials.end()) {
        materials.push_back({.m_name = row.m_material,
                             .m_density = row.m_density,
                             .m_formula = decomposeMaterial(row.m_material, atomic),
                             .m_startsAsFilm = row.m_layer > 0});
        // A null in the table of elements gives NaN.
        if (!(materials.back().m_formula.m_weight > 0))
            fail("The material '" + row.m_material + "' has no weight");
    }
    return index;
}

}  // namespace

void arrangeRows(const std::vector<SurfaceRow>& rows, const AtomicData& atomic,
                 const std::string& fileName, Surface& surface) {
    for (size_t index = 0; index < rows.size(); ++index) {
        checkRow(rows, index, surface, fileName);
        const SurfaceRow& row = rows[index];
        // checkRow has made sure that place 1 occurs just where a group starts, so m_groups isn't
        // empty when back() is called.
        if (place(row) == 1) surface.m_groups.emplace_back();
        Group& group = surface.m_groups.back();
        const size_t materialIndex = findMaterial(row, atomic, surface);
        // This reference may only be taken after findMaterial, which can make the vector grow.
        Material& material = surface.m_materials[materialIndex];
        group.m_layers.push_back({materialIndex, row.m_density, row.m_thickness, row.m_roughness});
        if (row.m_layer > 0) {
            ++group.m_numFilms;
            ++material.m_filmcount;
        } else if (material.m_substratecount++ == 0) {
            material.m_substratethickness = row.m_thickness;
        }
    }
    // No row follows the last group, so checkRow can't notice that its substrate is missing. A
    // table without rows is refused here too.
    if (rows.empty() || rows.back().m_layer > 0)
        fail(fileName + " doesn't end in a substrate layer");
}

void initialize_surface(const std::string& mirrorfile, const std::string& telescop,
                        const std::string& instrume, const AtomicData& atomic, Surface& surface) {
    const mirrortools::InputTable table(mirrorfile, "opening to the specified extension in");
    table.checkOrigin("mirror", telescop, instrume);
    surface.m_detnam = table.textOr(noDetector, "DETNAM", "reading DETNAM keyword in");
    const std::vector<SurfaceRow> rows = readRows(table);
    const long expectedGroups = table.whole("NGROUPS");

    // The number of the last row's group serves as the count. That holds because arrangeRows
    // refuses groups that don't run 1, 2, 3 without a gap.
    const int numGroups = rows.empty() ? 0 : rows.back().m_group;
    if (expectedGroups != numGroups)
        logWarning(3) << qorlog::format_chatter(3) << "NGROUPS keyword in surface file is "
                      << expectedGroups << ", which does not match the number groups found in "
                      << "the file, " << numGroups
                      << ".  Using the number of groups from the file, " << numGroups << std::endl;
    // Tested before the rows are arranged, so that an unsorted table gets this message and not one
    // about a single row.
    if (!isSorted(rows))
        fail("Input surface file (" + mirrorfile + ") must be sorted by Group then Layer.");
    if (numGroups > 99) fail("Cannot have more than 99 groups for reflectivity.");
    arrangeRows(rows, atomic, mirrorfile, surface);
}

}  // namespace vmqreftable

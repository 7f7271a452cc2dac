/*
 * Derives from a telescope's list of objects the tables that tell where things stand: a grid of
 * foils by part, sector and shell, the radii between shells, the azimuths between sectors, the
 * obstructions' intervals and the z levels. The grid comes first, and the boundaries are read from
 * it. It holds indices into m_objects, so that list must keep its order afterwards. Input that
 * breaks the numbering or the order of shells and sectors ends in an exception that names the TDF.
 */
#include "arrangement.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "libqorlog_1.0/report.h"
#include "utilities.h"

using qorlog::fail;

namespace model {
namespace {

std::string nameOf(const VMQObject& foil) {
    const char* const parts[] = {"pre-collimator", "primary", "secondary"};
    return std::string(parts[foil.m_part]) + " foil of shell " + toString(foil.m_shell) +
           " in sector " + toString(foil.m_sectorNumber) + " of segment " +
           toString(foil.m_assembly);
}

/// How far the foils' numbers count from 1. One that leaves a gap would make a grid beyond all
/// memory.
int countNumbers(const char* column, int VMQObject::* number, const Telescope& telescope) {
    // The set drops repeats and sorts, so the numbers are free of gaps just when the first is 1
    // and the last equals the count. With 1, 2 and 4 the count is 3 but the last is 4, which
    // fails. At least one foil must exist, since the first element is read unasked.
    std::set<int> numbers;
    for (size_t i = telescope.m_firstMirrorIndex; i < telescope.m_objects.size(); ++i)
        numbers.insert(telescope.m_objects[i].*number);
    const int count = numbers.size();
    if (*numbers.begin() != 1 || *numbers.rbegin() != count)
        fail(std::string(column) + " in the TDF must count from 1 without gaps, but of its " +
             toString(count) + " values the last is " + toString(*numbers.rbegin()));
    return count;
}

void fillGrid(int numSegments, Telescope& telescope) {
    SectorsShells& layout = telescope.m_sectorsShells;
    layout.m_numShells = countNumbers("NUMBER", &VMQObject::m_shell, telescope);
    layout.m_sectorsPerSegment =
        countNumbers("SECTORNUMBER", &VMQObject::m_sectorNumber, telescope);
    layout.m_numSegments = numSegments;
    layout.m_numApertureSectors = layout.m_sectorsPerSegment * numSegments;
    // The grid is indexed by part, sector and shell, and -1 marks a place without a foil.
    layout.m_objectGrid.assign(
        3, vector2Dint(layout.m_numApertureSectors, std::vector<int>(layout.m_numShells, -1)));
    for (size_t i = telescope.m_firstMirrorIndex; i < telescope.m_objects.size(); ++i) {
        const VMQObject& foil = telescope.m_objects[i];
        // Sectors are numbered through all segments from 0. With 4 sectors per segment, sector 3
        // of segment 2 gets 1 * 4 + 3 - 1 = 6. The segment must lie in 1 to numSegments for the
        // index to stay within the grid.
        const int sector =
            (foil.m_assembly - 1) * layout.m_sectorsPerSegment + foil.m_sectorNumber - 1;
        int& cell = layout.m_objectGrid[foil.m_part][sector][foil.m_shell - 1];
        // A cell already taken means two rows with the same numbers. Without this the later row
        // would silently displace the earlier one.
        if (cell >= 0) fail("The TDF has two rows for the " + nameOf(foil));
        cell = i;
    }
}

/// The foils of a sector from the inside.
std::vector<VMQObject*> foilsOf(const std::vector<int>& cells, std::vector<VMQObject>& objects) {
    // The pointers lead into objects and hold only as long as that vector isn't resized.
    std::vector<VMQObject*> foils;
    for (const int cell : cells)
        if (cell >= 0) foils.push_back(&objects[cell]);
    return foils;
}

void checkShellOrder(Telescope& telescope) {
    for (const vector2Dint& sectors : telescope.m_sectorsShells.m_objectGrid)
        for (const std::vector<int>& cells : sectors) {
            const auto foils = foilsOf(cells, telescope.m_objects);
            // Empty cells are left out, so each foil is compared with the next one present. The
            // negated comparison also refuses equal radii and NaN.
            for (size_t i = 1; i < foils.size(); ++i)
                if (!(foils[i - 1]->m_geometry[9] < foils[i]->m_geometry[9]))
                    fail("Shells in the TDF must count from the inside, not as the " +
                         nameOf(*foils[i]));
        }
}

void setGapBoundaries(bool hasPrecollimator, Telescope& telescope) {
    SectorsShells& layout = telescope.m_sectorsShells;
    vector1Ddbl& radii = layout.m_gapradialboundaries;
    // The list becomes the inner housing radius, one radius per shell and the outer housing
    // radius. Housings at 50 and 100 with shells at 60, none and 80 give 50, 60, 60, 80, 100, and
    // the outer gap index is 4.
    radii = {telescope.m_general.m_innerhousingradius};
    for (int shell = 0; shell < layout.m_numShells; ++shell) {
        // Shells without a foil there have no gap of their own.
        double radius = radii.back();
        for (const auto& sector : layout.m_objectGrid[hasPrecollimator ? PCOL : PRIMARY])
            if (sector[shell] >= 0) {
                // The first sector that has the shell decides its radius. The maximum keeps the
                // list from falling, even below the inner housing.
                radius = std::max(radius, telescope.m_objects[sector[shell]].m_geometry[9]);
                break;
            }
        radii.push_back(radius);
    }
    radii.push_back(telescope.m_general.m_outerhousingradius);
    layout.m_outerGapIndex = radii.size() - 1;
}

void setSectorBoundaries(Telescope& telescope) {
    SectorsShells& layout = telescope.m_sectorsShells;
    vector1Ddbl starts;
    bool wraps = false;
    for (int sector = 0; sector < layout.m_numApertureSectors; ++sector) {
        const auto foils = foilsOf(layout.m_objectGrid[PRIMARY][sector], telescope.m_objects);
        if (foils.empty()) fail("The TDF has no primary foils in sector " + toString(sector + 1));
        const auto& angles = foils[0]->m_angles;
        // A start at a full turn is the same azimuth as 0. The tolerance takes in values that
        // rounding has moved slightly off the full turn.
        const bool startsWithTurn = angles[4] == 0 || std::fabs(angles[4] / fullTurn - 1) < 1e-6;
        starts.push_back(startsWithTurn ? 0 : angles[4]);
        // A sector brackets azimuth 0 if it starts there or if its start lies beyond its end. Only
        // in the second case does azimuth 0 fall inside the sector and need a boundary of its own.
        if (startsWithTurn || angles[4] > angles[5]) layout.m_zeroSector = sector;
        if (!startsWithTurn && angles[4] > angles[5]) wraps = true;
    }
    // This works only if m_zeroSector is negative before the loop.
    if (layout.m_zeroSector < 0) fail("*** ERROR *** No sector found that brackets 0 degrees ***");
    // From the sector behind azimuth 0 on they rise to the end.
    std::rotate(starts.begin(), starts.begin() + (layout.m_zeroSector + wraps) % starts.size(),
                starts.end());
    // Equal neighbours fail as well, since they would leave a sector without width.
    if (std::adjacent_find(starts.begin(), starts.end(), std::greater_equal<>()) != starts.end())
        fail("Sectors in the TDF must count by rising azimuth");
    layout.m_sectorboundaries = starts;
    if (wraps) layout.m_sectorboundaries.insert(layout.m_sectorboundaries.begin(), 0);
    layout.m_sectorboundaries.push_back(fullTurn);
}

void setObstructionIntervals(Telescope& telescope) {
    // The start values lose against real heights: any lower edge below 1e30 replaces the bottom,
    // and the top only ever rises from 0.
    std::array<double, 3> top{}, bottom{1e30, 1e30, 1e30};
    for (int i = telescope.m_firstMirrorIndex; i <= telescope.m_lastMirrorIndex; ++i) {
        const VMQObject& foil = telescope.m_objects[i];
        top[foil.m_part] = std::max(top[foil.m_part], foil.m_geometry[0]);
        bottom[foil.m_part] = std::min(bottom[foil.m_part], foil.m_geometry[1]);
    }
    // Interval 0 is above the primary foils, 1 between primary and secondary, and 2 below the
    // secondary. A height within the foils' own range gives -1, and the object is passed over.
    const auto interval = [&](double z) {
        if (z >= top[PRIMARY]) return 0;
        if (top[SECONDARY] <= z && z <= bottom[PRIMARY]) return 1;
        return z <= bottom[SECONDARY] ? 2 : -1;
    };
    // A low index of -1 marks an interval without obstructions; the high index alone doesn't tell.
    telescope.m_obsIndexLow.assign(3, -1);
    telescope.m_obsIndexHigh.assign(3, 0);
    for (int i = 0; i < telescope.m_firstMirrorIndex; ++i) {
        const int place = interval(telescope.m_objects[i].m_bbox.m_zMin);
        if (place < 0) continue;
        if (telescope.m_obsIndexLow[place] < 0) telescope.m_obsIndexLow[place] = i;
        telescope.m_obsIndexHigh[place] = i;
    }
}

/// The top of the telescope and every height at which an object ends.
void setLevels(Telescope& telescope) {
    vector1Ddbl& levels = telescope.m_zLevels;
    double top = telescope.m_objects.at(0).m_bbox.m_zMax;
    for (const VMQObject& object : telescope.m_objects) {
        top = std::max(top, object.m_bbox.m_zMax);
        levels.push_back(object.m_bbox.m_zMin);
    }
    levels.push_back(top);
    // Sorting must come first, because std::unique removes only neighbours that are equal. The
    // levels run from the top down.
    std::sort(levels.begin(), levels.end(), std::greater<>());
    levels.erase(std::unique(levels.begin(), levels.end()), levels.end());
}

}  // namespace

void requireSound(const VMQObject& foil) {
    const auto areNumbers = [](const auto& values) {
        return std::all_of(values.begin(), values.end(),
                           [](double value) { return std::isfinite(value); });
    };
    // The sign of the angles is dropped, as it is where the foil's corners are computed, so the
    // limits apply to the magnitudes.
    const double start = std::fabs(foil.m_angles[0]), end = std::fabs(foil.m_angles[1]);
    if (!areNumbers(foil.m_geometry) || !areNumbers(foil.m_angles) ||
        !areNumbers(foil.m_misalignValues) || foil.m_geometry[0] <= foil.m_geometry[1])
        fail("The TDF lacks a number for the " + nameOf(foil) +
             ", or its TOPD isn't above its BOTD");
    constexpr double rounding = 1e-6;
    // The end may pass one full turn so that a foil can cross azimuth 0, for example from 6.0 to
    // 6.6 radians. NaN never gets here, since it would slip through these comparisons.
    if (start > end || end > 2 * fullTurn + rounding)
        fail("FSTART and FEND of the " + nameOf(foil) + " aren't radians within a turn");
}

// The order matters: all steps up to the sector boundaries use the grid, and the shells must be
// known to ascend before their radii become boundaries. The objects' m_bbox must be set
// beforehand, as the last two steps read it. Call this once per telescope, because the z levels
// are appended to what is there.
void arrange(bool hasPrecollimator, int numSegments, Telescope& telescope) {
    fillGrid(numSegments, telescope);
    checkShellOrder(telescope);
    setGapBoundaries(hasPrecollimator, telescope);
    setSectorBoundaries(telescope);
    setObstructionIntervals(telescope);
    setLevels(telescope);
}

}  // namespace model

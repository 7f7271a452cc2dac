/*
 * Builds the telescope from its description tables. vmqSetup reads them, then fills one object
 * list in a fixed order: obstructions by falling distance, mirror foils, blades. addFoils turns
 * each table row into one object and keeps the rows' order, and setSurfaces relies on this when it
 * walks the list beside the tables. Arrangement and external objects follow, then the transforms,
 * and last the boxes in the telescope's frame, which take the transforms. setSurfaceGroups is a
 * later, separate step that works on the finished telescope once the groups by shell are known.
 */
#include "telescopesetup.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "arrangement.h"
#include "boxes.h"
#include "externalobjects.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"
#include "transforms.h"
#include "utilities.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logOut;

namespace model {
namespace {

// Layers 1 and 2 take the shift of the primary's housing, higher ones that of the secondary's.
// m_part keeps the layer here, so it must not be used as an index of housings for an obstruction.
// The misalignment values stay zero: only the housing's shift can displace an obstruction.
VMQObject obstructionObject(const Obstruction& obstruction,
                            const std::vector<HousingGeometry>& housings) {
    // Two of the four layers belong to each mirror.
    const HousingGeometry& housing = housings[obstruction.m_layer <= 2 ? PRIMARY : SECONDARY];
    VMQObject object;
    object.m_objectType = OBSTRUCTION;
    object.m_part = obstruction.m_layer;
    object.m_xShift = housing.m_xShift;
    object.m_yShift = housing.m_yShift;
    object.m_vertices = obstruction.m_vertices;
    object.m_bbox = pointListBoundingBox(obstruction.m_vertices);
    object.m_angles[0] = object.m_angles[1] = -9999;
    return object;
}

surfaceGeometryTypes_e geometryType(long function) {
    if (function < FLAT || function > CONE)
        fail("Only values of 1 and 2 are supported for the 'function' column in the TDF");
    return static_cast<surfaceGeometryTypes_e>(function);
}

// Brings the start into one turn and the end above it, so that end - start is the foil's width. A
// foil from -0.1 to 0.1 becomes 6.183 to 6.383, and so does one given as 6.183 to 0.1; the last
// two values are then 6.183 and 0.1. The crossing flags travel in the sign bit, which even a start
// of 0 can carry as -0.0, so a test for < 0 would miss it.
std::array<double, 6> foilAngles(const TDF_Foil& foils, long row) {
    double start = foils.m_fStart[row], end = foils.m_fEnd[row];
    if (start < 0) {
        start += fullTurn;
        end += fullTurn;
    }
    // A foil across azimuth 0 may be given either way.
    if (end < start) end += fullTurn;
    // An end at the full turn must not go through fmod, which would make it about 0 and put it
    // before the start. The tolerance catches an end that misses fullTurn by rounding only.
    const bool endsWithTurn = std::fabs(end / fullTurn - 1) < 1e-6;
    return {std::copysign(start, foils.m_sCross[row] ? -1. : 1.),
            std::copysign(end, foils.m_eCross[row] ? -1. : 1.),
            std::tan(start),
            std::tan(end),
            std::fmod(start, fullTurn),
            endsWithTurn ? end : std::fmod(end, fullTurn)};
}

// Strips the crossing flags from the signs first. The end may lie above one turn, which the
// middle's cosine and sine don't mind: 6.183 to 6.383 gives a middle at azimuth 0 and a half width
// of 0.1. The half width stops at pi, as beyond it the cosine rises again and a full ring would
// look like a narrower foil.
Sector foilSector(const std::array<double, 6>& angles) {
    const double start = std::fabs(angles[0]), end = std::fabs(angles[1]);
    const double middle = (start + end) / 2;
    const double halfWidth = std::min((end - start) / 2, std::numbers::pi);
    return {std::cos(middle), std::sin(middle), std::cos(halfWidth)};
}

// A widening is the radius at the top less that at the bottom. With a height of 100 and a widening
// of 2 the slope is 50 and its square 2500. A widening of 0 would divide by zero and gets the
// marker instead.
Slopes foilSlopes(double height, double outerWidening, double innerWidening) {
    const auto slope = [height](double widening) {
        return widening == 0 ? Slopes::noSlope : height / widening;
    };
    // The marker stays itself, so that a cylinder is recognised by the squares as well; squared it
    // would be 1e60.
    const auto square = [](double value) {
        return value == Slopes::noSlope ? Slopes::noSlope : value * value;
    };
    const double outer = slope(outerWidening), inner = slope(innerWidening);
    return {outer, inner, square(outer), square(inner)};
}

// Fills in the foil's shape as designed, from the radii and z of its two ends. The order matters:
// the sector comes from the angles, and the check, the corners and the box take the foil with all
// that was set before them.
void setShape(const TDF_Foil& foils, long row, VMQObject& foil) {
    const double top = foils.m_topD[row], bottom = foils.m_botD[row];
    const double bottomIn = foils.m_botInR[row], bottomOut = foils.m_botOutR[row];
    const double topIn = foils.m_topInR[row], topOut = foils.m_topOutR[row];
    foil.m_slopes = foilSlopes(top - bottom, topOut - bottomOut, topIn - bottomIn);
    // How far the face's line falls in z from the bottom radius to the axis, which leads to the
    // apex. With bottom 0, top 100 and outer radii 50 and 52 the slope is 50 and the rise 2500;
    // the apex is at -2500 and the top 2600 above it. For a cylinder the marker makes these
    // numbers huge and without meaning as places.
    const double outerRise = foil.m_slopes.m_outerSlope * bottomOut;
    const double innerRise = foil.m_slopes.m_innerSlope * bottomIn;
    foil.m_geometry = {top,
                       bottom,
                       bottom * bottom,
                       bottomIn,
                       bottomOut,
                       bottomIn * bottomIn,
                       bottomOut * bottomOut,
                       bottom * bottomIn,
                       bottom * bottomOut,
                       topIn,
                       topOut,
                       topIn * topIn,
                       topOut * topOut,
                       outerRise,
                       innerRise,
                       bottom - outerRise,
                       bottom - innerRise,
                       top - (bottom - outerRise),
                       top - (bottom - innerRise)};
    // Either end may be the wider one, so both count for each limit.
    foil.m_innerLimit = std::min(bottomIn, topIn);
    foil.m_outerLimit = std::max(bottomOut, topOut);
    foil.m_angles = foilAngles(foils, row);
    foil.m_sector = foilSector(foil.m_angles);
    requireSound(foil);
    foil.m_vertices = foilCorners(foil);
    foil.m_bbox = sectorBoundingBox(foil);
}

/// A number by which foils are counted. One that no int holds is as wrong as the nearest one.
int toInt(long number) {
    // A plain conversion could wrap: where int has 32 bits and long 64, 4294967297 would turn into
    // 1 and pass as a good segment number. Clamped, it becomes 2147483647 and fails the check.
    return std::clamp<long>(number, std::numeric_limits<int>::min(),
                            std::numeric_limits<int>::max());
}

// Needs m_part to be set, as it picks the misalignment switches and the placement. The check of
// the segment also guards the lookups by m_assembly - 1, here and in setScattering.
void setPlace(const TDF_Foil& foils, long row, const HousingGeometry& housing,
              const Misalignment& misalign, const TDF_Segment& segments, VMQObject& foil) {
    foil.m_assembly = toInt(foils.m_assembly[row]);
    foil.m_sectorNumber = toInt(foils.m_sectorNumber[row]);
    foil.m_shell = toInt(foils.m_number[row]);
    if (foil.m_assembly < 1 || foil.m_assembly > segments.m_maxSegment)
        fail("A foil's ASSEMBLY is " + toString(foil.m_assembly) +
             ", but the segments in the TDF are 1 to " + toString(segments.m_maxSegment));
    foil.m_xShift = housing.m_xShift;
    foil.m_yShift = housing.m_yShift;
    foil.m_misalignValues[0] = foils.m_sectorShift[row];
    // A tilt or twist that is switched off for the housing stays 0, so that it doesn't make the
    // foil count as displaced.
    if (misalign.m_doTilt[foil.m_part]) foil.m_misalignValues[1] = foils.m_sysTilt[row];
    if (misalign.m_doTwist[foil.m_part]) foil.m_misalignValues[2] = foils.m_sysTwist[row];
    // Goes behind the sector shift, tilt and twist; with nine values in all, a placement can have
    // six at most.
    const auto& placement = segments.m_placement[foil.m_part][foil.m_assembly - 1];
    std::copy(placement.begin(), placement.end(), foil.m_misalignValues.begin() + 3);
}

/// Position of the first name that fits, or -1.
template <typename Fits>
int findColumn(const std::vector<std::string>& names, Fits fits) {
    const auto found = std::find_if(names.begin(), names.end(), fits);
    return found == names.end() ? -1 : found - names.begin();
}

bool contains(const std::vector<std::string>& names, const std::string& name) {
    return findColumn(names, [&](const std::string& known) {
               return text::isEqualNoCase(known, name);
           }) >= 0;
}

/// Whether a treatment, such as scattering, is on for the foils of this kind.
bool isOnFor(const std::string& mode, const std::string& kind) {
    return text::isEqualNoCase(mode, "all") || text::isEqualNoCase(mode, kind);
}

// Call it after setPlace, which makes sure that the segment is at least 1; only the upper end is
// checked here. The name picks the front's column, while a mirror's back takes the first column
// with BACK in its name.
void setScattering(const Scattering& scattering, const std::string& name, VMQObject& foil) {
    if (foil.m_assembly > int(scattering.m_columnNames.size()))
        fail("The scattering file has no extension for segment " + toString(foil.m_assembly));
    const std::vector<std::string>& columns = scattering.m_columnNames[foil.m_assembly - 1];
    foil.m_frontScatterColumn = findColumn(
        columns, [&](const std::string& column) { return text::isEqualNoCase(column, name); });
    // Both faces of a blade are alike.
    foil.m_backScatterColumn = foil.m_part == PCOL
                                   ? foil.m_frontScatterColumn
                                   : findColumn(columns, [](const std::string& column) {
                                         return containsNoCase(column, "BACK");
                                     });
    // A name without a column is no error: the foil then reflects without scattering, as it does
    // when only one face has a profile.
    foil.m_doScattering = foil.m_frontScatterColumn >= 0 && foil.m_backScatterColumn >= 0;
}

/// What the description tables hold, while the telescope is built from them.
struct Description {
    TDF_Foil mirrors, blades;
    TDF_Segment segments;
    std::vector<Obstruction> obstructions;
    Misalignment misalign;
};

// Appends one object for each row, without skipping any, so that a row's object is found by its
// offset from the first of its kind.
void addFoils(const Param& param, const Scattering& scattering, const Description& description,
              bool areBlades, Telescope& telescope) {
    const TDF_Foil& foils = areBlades ? description.blades : description.mirrors;
    const std::string kind = areBlades ? "pcol" : "mirror";
    for (long row = 0; row < foils.m_numRows; ++row) {
        VMQObject foil;
        foil.m_objectType = FOIL;
        foil.m_geometryType = geometryType(foils.m_function[row]);
        if (areBlades && foils.m_layer[row] != 1)
            fail("ERROR: code cannot handle more than one precollimator layer");
        if (!areBlades && foils.m_layer[row] != PRIMARY && foils.m_layer[row] != SECONDARY)
            fail("LAYER of a mirror foil must be 1 or 2, not " + toString(foils.m_layer[row]));
        // Blades have layer 1 in their table but housing 0, whereas a mirror's layer is the
        // housing's index already. This has to precede setPlace and setScattering, which both look
        // at m_part.
        foil.m_part = areBlades ? long{PCOL} : foils.m_layer[row];
        setPlace(foils, row, telescope.m_housings[foil.m_part], description.misalign,
                 description.segments, foil);
        setShape(foils, row, foil);
        foil.m_doTransmission = isOnFor(param.m_transmode, kind);
        if (isOnFor(param.m_scattermode, kind))
            setScattering(scattering, foils.m_scatterName[row], foil);
        telescope.m_objects.push_back(foil);
    }
}

/// Gives each name its place in a list without repetitions, upper or lower case, that grows by
/// the new ones.
void indexUniqueNames(const std::vector<std::string>& names, std::vector<std::string>& uniqueNames,
                      std::vector<int>& indices) {
    // Only the indices start afresh; names already in the list keep their places. With an empty
    // list, "A", "b", "a" give the indices 0, 1, 0 and the list "A", "b".
    indices.clear();
    for (const std::string& name : names) {
        const int known = findColumn(uniqueNames, [&](const std::string& other) {
            return text::isEqualNoCase(other, name);
        });
        // The size before the new name is added is the place that it will get.
        indices.push_back(known < 0 ? uniqueNames.size() : known);
        if (known < 0) uniqueNames.push_back(name);
    }
}

/// Mirror fronts have a table with a column for each name. All other faces share one with two
/// columns: the mirrors' backs, and the blades.
void setSurfaces(const Description& description, Telescope& telescope) {
    // One iterator runs through the mirrors and on into the blades. It arrives at the first blade
    // only because there is one front name for each mirror row.
    const std::vector<std::string>& backs = description.mirrors.m_backReflName;
    auto foil = telescope.m_objects.begin() + telescope.m_firstMirrorIndex;
    std::vector<int> fronts;
    indexUniqueNames(description.mirrors.m_frontReflName, telescope.m_uniqueFrontNames, fronts);
    for (const int front : fronts) (foil++)->m_frontSurfaceIndex = front;
    for (long row = 0; row < description.blades.m_numRows; ++row, ++foil) {
        // 0 is the column of the mirrors' backs, 1 that of the blades: a blade face named like
        // some mirror's back shares the backs' column. The mirrors themselves keep their default
        // of 0 for the rough side.
        foil->m_frontSurfaceIndex = !contains(backs, description.blades.m_frontReflName[row]);
        foil->m_roughSurfaceIndex = !contains(backs, description.blades.m_backReflName[row]);
    }
}

// The test is for exactly 0, so even the smallest shift counts.
bool isDisplaced(const VMQObject& object) {
    const auto& values = object.m_misalignValues;
    return object.m_xShift != 0 || object.m_yShift != 0 ||
           std::any_of(values.begin(), values.end(), [](double value) { return value != 0; });
}

void reportSize(const Description& description) {
    logDebug() << "Number of obstructions: " << description.obstructions.size() << std::endl;
    logDebug() << "Number of mirror objects: " << description.mirrors.m_numRows << std::endl;
    logDebug() << "Number of precollimator objects: " << description.blades.m_numRows << std::endl;
}

}  // namespace

Telescope vmqSetup(Param& param, const Scattering& scattering, Misalignment misalign) {
    logOut() << "Setting up telescope structure" << std::endl;
    Telescope telescope;
    Description description;
    setupTDFPrecol(param, description.blades, telescope.m_housings, misalign);
    setupTDFMirror(param, description.mirrors, telescope.m_housings, misalign,
                   telescope.m_numGroups, telescope.m_general);
    if (isGiven(param.m_obstructfile)) setupTDFObstruct(param, description.obstructions);
    setupTDFSegment(param, description.segments);
    // Copied only after both foil tables have been read, as those calls are given the misalignment
    // too.
    description.misalign = misalign;
    if (!param.m_doPrecollimator) param.m_doPcolRefl = false;
    if (qorlog::get_debug()) reportSize(description);

    // Then the obstructions above the mirrors stand together, those between and those below, too.
    std::ranges::stable_sort(description.obstructions, std::greater<>(), &Obstruction::m_distance);
    for (const Obstruction& obstruction : description.obstructions)
        telescope.m_objects.push_back(obstructionObject(obstruction, telescope.m_housings));
    telescope.m_firstMirrorIndex = telescope.m_objects.size();
    addFoils(param, scattering, description, false, telescope);
    // Inclusive, so without mirror foils it lies one below the first index and loops over the
    // mirrors do nothing.
    telescope.m_lastMirrorIndex = telescope.m_objects.size() - 1;
    addFoils(param, scattering, description, true, telescope);
    setSurfaces(description, telescope);

    arrange(param.m_doPrecollimator, description.segments.m_maxSegment, telescope);
    setupExternalObjects(param, telescope);

    logOut() << "Setting up misalignment transformations" << std::endl;
    std::vector<VMQObject>& objects = telescope.m_objects;
    Transforms& transforms = telescope.m_transforms;
    // One displaced object is enough to give transforms to the whole list.
    transforms.m_doTransforms = std::any_of(objects.begin(), objects.end(), isDisplaced);
    if (transforms.m_doTransforms)
        setupVMQTransform(objects, telescope.m_general.m_focalLength, misalign, transforms);
    // Runs for an undisplaced telescope too, whose transform lists are empty, since the boxes are
    // needed either way.
    telescopeFrameBoxes(transforms, objects);
    return telescope;
}

// The list must reach up to the highest shell of a mirror foil, so an empty one won't do. It
// counts from 0 and shells from 1; a group of 0 means that the shell has none. Blades and
// obstructions are left at 0.
void setSurfaceGroups(const std::vector<int>& shellGroup, Telescope& telescope) {
    for (int i = telescope.m_firstMirrorIndex; i <= telescope.m_lastMirrorIndex; ++i) {
        VMQObject& foil = telescope.m_objects[i];
        if (shellGroup[foil.m_shell - 1] == 0)
            fail("The SURFACE extension of the TDF has no group for shell " +
                 toString(foil.m_shell));
        foil.m_tauPermmIndexBack = shellGroup[foil.m_shell - 1];
    }
}

}  // namespace model

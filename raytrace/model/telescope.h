/// The telescope as the photons find it: built once, then only read.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "vectors.h"

namespace model {

enum objectTypes_e { OBSTRUCTION = 0, FOIL = 1 };
enum surfaceGeometryTypes_e { FLAT = 0, CYLINDER = 1, CONE = 2 };
/// Index of a housing, of its foils' layer, and of their component in the segments.
enum housings_e { PCOL = 0, PRIMARY = 1, SECONDARY = 2 };

/// dz/dr of a foil's faces, and the squares; noSlope for a cylinder.
struct Slopes {
    static constexpr double noSlope = -1e30;
    double m_outerSlope = 0, m_innerSlope = 0;
    double m_outerSlopeSq = 0, m_innerSlopeSq = 0;
};

/// The azimuths that a foil covers: its middle, and half its width.
struct Sector {
    double m_cosMiddle = 0, m_sinMiddle = 0, m_cosHalfWidth = 0;
};

struct ObjectBoundingBox {
    double m_xMin = 0, m_xMax = 0, m_yMin = 0, m_yMax = 0, m_zMin = 0, m_zMax = 0;
};

/// An obstruction, a mirror foil or a blade of the pre-collimator.
struct VMQObject {
    objectTypes_e m_objectType = OBSTRUCTION;
    int m_part = 0;  ///< the housing; of an obstruction its layer
    surfaceGeometryTypes_e m_geometryType = FLAT;

    /// Column of the front tables for a mirror foil; of the back and pre-collimator tables, 0 or 1,
    /// for a blade.
    int m_frontSurfaceIndex = 0;
    int m_roughSurfaceIndex = 0;  ///< column of the back and pre-collimator tables, 0 or 1
    bool m_doScattering = false;
    int m_backScatterColumn = -1, m_frontScatterColumn = -1;

    std::vector<CartesianCoord> m_vertices;  ///< corners of the foil, outline of an obstruction

    int m_sectorNumber = 0;  ///< in its segment, from 1
    int m_assembly = 0;      ///< segment, from 1
    int m_shell = 0;         ///< from 1, the innermost

    /// Sector shift (mm); tilt and twist (arcsec); shift of the segment in x, y, z (mm) and its
    /// rotation about them.
    std::array<double, 9> m_misalignValues{};
    double m_xShift = 0, m_yShift = 0;  ///< of the housing

    ObjectBoundingBox m_bbox;           ///< in the object's own frame
    ObjectBoundingBox m_bboxTelescope;  ///< where it really stands
    /// Radii between which a photon can meet the foil where it really stands.
    double m_innerLimit = 0, m_outerLimit = 0;

    /// [0], [1] start, within one turn, and end, above it, with the sign bit set on a side that
    /// photons can cross; [2], [3] their tangents; [4], [5] start and end within one turn, where an
    /// end at the full turn stays there.
    std::array<double, 6> m_angles{};
    Sector m_sector;
    Slopes m_slopes;
    /// With top and bottom z T and B, and the inner and outer radii there: [0] T, [1] B, [2] B^2,
    /// [3] inner and [4] outer radius at B, [5] and [6] their squares, [7] and [8] their products
    /// with B, [9] to [12] the same radii and squares at T. For the outer and then the inner face:
    /// [13], [14] slope times radius at B, [15], [16] z of the cone's apex, [17], [18] T above it.
    std::array<double, 19> m_geometry{};
    bool m_doTransmission = false;
    int m_tauPermmIndexBack = 0;  ///< surface group of the foil's shell; 0 for blades
};

struct HousingGeometry {
    double m_rInner = 0, m_rInnerSq = 0, m_rOuter = 0, m_rOuterSq = 0;
    double m_zLower = 0, m_zUpper = 0;
    double m_xShift = 0, m_yShift = 0;  ///< of its axis
};

struct GenTelescope {
    std::string m_telescop, m_instrume, m_detnam;
    double m_focalLength = 0;
    double m_innerhousingradius = 0, m_outerhousingradius = 0;
    /// A photon passes the central object within the radius; without one these are the telescope's
    /// top and the inner housing's radius.
    int m_numcentralextobjectparts = 0;
    double m_centralextobjectz = 0, m_centralextobjectradius = 0;
};

/// Parts of the structures above or below the telescope, all at one z.
struct ExternalObjectsStructure {
    bool m_haveExtObjects = false;
    int m_numExtObjectParts = 0;
    vector1Ddbl m_radMin, m_radMax, m_azimMinRad, m_azimMaxRad;
    vector1Ddbl m_thickness, m_density;  ///< mm, g/cm^3
    std::vector<int> m_mabsIndex;        ///< material, from 1
    double m_zcoord = 0;
};

/// How the foils are arranged. Aperture sectors count by rising azimuth.
struct SectorsShells {
    int m_numShells = 0;
    int m_sectorsPerSegment = 0;
    int m_numSegments = 0;
    int m_numApertureSectors = 0;
    /// The inner housing, the primary shells' (or the blades') inner top radii, the outer housing.
    vector1Ddbl m_gapradialboundaries;
    int m_outerGapIndex = 0;
    /// From 0 to the full turn. Where the first sector holds azimuth 0 and lies on both sides of
    /// it, it has the first interval and the last one.
    vector1Ddbl m_sectorboundaries;
    int m_zeroSector = -1;  ///< index of the sector that holds azimuth 0
    /// Index of the foil by housing, aperture sector and shell, from 0; -1 where there is none.
    std::vector<vector2Dint> m_objectGrid;
};

/// A rotation, row by row, and the translation that follows it.
using Transform = std::array<double, 12>;

/// Between the frame of each object, where it stands as designed, and the telescope's. Empty lists
/// unless m_doTransforms.
struct Transforms {
    bool m_doTransforms = true;
    std::vector<Transform> m_forward;  ///< from the object's frame to the telescope's
    std::vector<Transform> m_inverse;
    std::vector<Transform> m_inversePlacement;  ///< without the foil's own tilt and twist
};

struct Telescope {
    GenTelescope m_general;
    std::vector<HousingGeometry> m_housings;  ///< by housings_e
    /// Obstructions, mirror foils, blades.
    std::vector<VMQObject> m_objects;
    int m_firstMirrorIndex = 0, m_lastMirrorIndex = -1;
    long m_numGroups = 0;
    std::vector<std::string> m_uniqueFrontNames;  ///< a surface group's reflectivity column
    SectorsShells m_sectorsShells;
    vector1Ddbl m_zLevels;  ///< descending
    /// First and last object among the obstructions above, between and below the mirrors; the
    /// first is -1 where there are none.
    std::vector<int> m_obsIndexLow, m_obsIndexHigh;
    ExternalObjectsStructure m_topExtObjects, m_bottomExtObjects;
    Transforms m_transforms;
};

}  // namespace model

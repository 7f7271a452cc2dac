/// What the telescope description and obstruction files hold, as they hold it.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "param.h"
#include "telescope.h"

namespace model {

/// The foils of a MIRROR or COLLIMATOR table, by row: mm and radians; tilt and twist in arcsec.
struct TDF_Foil {
    long m_numRows = 0;
    std::vector<long> m_layer, m_assembly, m_number, m_sectorNumber, m_function;
    vector1Ddbl m_sectorShift, m_sysTilt, m_sysTwist;
    std::vector<std::string> m_scatterName, m_frontReflName, m_backReflName;
    vector1Ddbl m_fStart, m_fEnd;
    vector1Ddbl m_topInR, m_topOutR, m_botInR, m_botOutR, m_topD, m_botD;
    std::vector<bool> m_sCross, m_eCross;
};

/// What is misaligned, by housing.
struct Misalignment {
    std::array<bool, 3> m_doTilt{}, m_doTwist{};
    /// Height of the point that a foil turns about: 0 is its bottom edge, 1 its top edge.
    std::array<double, 3> m_tiltPivot{};
};

/// The telescope's segments.
struct TDF_Segment {
    int m_maxSegment = 0;
    /// Offsets in x, y and z (mm) and rotations about them (radians), by component and segment,
    /// both counted from 0.
    std::vector<std::vector<std::array<double, 6>>> m_placement;
};

/// Pieces of the structures outside the mirrors, by row; azimuths in degrees.
struct TDF_External {
    long m_numRows = 0;
    vector1Ddbl m_radMin, m_radMax, m_startAngle, m_endAngle, m_zMin, m_zMax;
    vector1Ddbl m_effDensity;
    std::vector<long> m_mabsIndex;  ///< material, from 1
};

/// A flat polygon at one z.
struct Obstruction {
    int m_layer = 0;
    double m_distance = 0;
    std::vector<CartesianCoord> m_vertices;
};

/// Reads the MIRROR table, the housings of both mirrors and the number of surface groups. Whether
/// there is a pre-collimator must be known.
void setupTDFMirror(const Param& param, TDF_Foil& tdfFoil, std::vector<HousingGeometry>& housings,
                    Misalignment& misalign, long& numGroups, GenTelescope& genTelescope);
/// Reads the COLLIMATOR table and its housing; without one there are no rows.
void setupTDFPrecol(Param& param, TDF_Foil& tdfFoil, std::vector<HousingGeometry>& housings,
                    Misalignment& misalign);
void setupTDFSegment(const Param& param, TDF_Segment& tdfSegment);
void setupTDFExternalObjects(const Param& param, TDF_External& tdfExtObjects);
void setupTDFObstruct(const Param& param, std::vector<Obstruction>& obstructions);

}  // namespace model

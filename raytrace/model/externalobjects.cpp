/*
 * Sorts the pieces of structure around the mirrors by height into those above the telescope, those
 * below it and those within its height. The telescope's levels, which run from top to bottom, and
 * its inner housing radius must be set before. Pieces above or below are appended to lists, one
 * element a piece, while those in the centre are merged into a single ring. At the end the
 * switches in param tell what was found instead of what was asked for.
 */
#include "externalobjects.h"

#include <algorithm>

#include "description.h"
#include "libqorlog_1.0/report.h"

using qorlog::logWarning;

namespace model {
namespace {

void addPart(const TDF_External& pieces, long row, ExternalObjectsStructure& structure) {
    structure.m_zcoord = structure.m_haveExtObjects
                             ? std::max(structure.m_zcoord, pieces.m_zMax[row])
                             : pieces.m_zMax[row];
    structure.m_haveExtObjects = true;
    ++structure.m_numExtObjectParts;
    structure.m_radMin.push_back(pieces.m_radMin[row]);
    structure.m_radMax.push_back(pieces.m_radMax[row]);
    const double start = pieces.m_startAngle[row], end = pieces.m_endAngle[row];
    // Both limits become radians. A piece from 350 to 10 degrees is stored as 350 to 370, so that
    // the end stays beyond the start and may exceed a full turn.
    structure.m_azimMinRad.push_back(start * singleRadiansPerDegree);
    // A piece across azimuth 0 may be given either way.
    structure.m_azimMaxRad.push_back((end < start ? end + 360 : end) * singleRadiansPerDegree);
    structure.m_thickness.push_back(pieces.m_zMax[row] - pieces.m_zMin[row]);
    structure.m_density.push_back(pieces.m_effDensity[row]);
    structure.m_mabsIndex.push_back(pieces.m_mabsIndex[row]);
}

/// The central object is a ring, of which the photons need the opening.
void addToCentral(const TDF_External& pieces, long row, GenTelescope& general) {
    const bool isFirst = general.m_numcentralextobjectparts == 0;
    general.m_centralextobjectz =
        isFirst ? pieces.m_zMax[row] : std::max(general.m_centralextobjectz, pieces.m_zMax[row]);
    // The narrowest opening counts. It starts as the inner housing radius: with 50 there and
    // pieces of inner radius 40 and 45, 40 remains.
    general.m_centralextobjectradius =
        std::min(general.m_centralextobjectradius, pieces.m_radMin[row]);
    // Set and not counted up, since all central pieces make one ring. It also tells the next call
    // that the height has been set.
    general.m_numcentralextobjectparts = 1;
}

void sortPieces(const Param& param, const TDF_External& pieces, Telescope& telescope) {
    const double top = telescope.m_zLevels.front(), bottom = telescope.m_zLevels.back();
    GenTelescope& general = telescope.m_general;
    for (long row = 0; row < pieces.m_numRows; ++row) {
        // A piece that just touches the top or bottom level counts as outside. One that is outside
        // but not asked for must be skipped before the test for the centre, which looks at the
        // radius alone.
        const bool isAbove = pieces.m_zMin[row] >= top, isBelow = pieces.m_zMax[row] <= bottom;
        if (isAbove && param.m_doTopExtObjects)
            addPart(pieces, row, telescope.m_topExtObjects);
        else if (isBelow && param.m_doBottomExtObjects)
            addPart(pieces, row, telescope.m_bottomExtObjects);
        else if (isAbove || isBelow)
            continue;
        else if (pieces.m_radMax[row] <= general.m_innerhousingradius)
            addToCentral(pieces, row, general);
        else
            logWarning(1) << "The external object in row " << row + 1
                          << " of the AZIMUTHALSTRUCT extension is neither above nor below the "
                             "telescope, nor in its centre. It is left out."
                          << std::endl;
    }
}

}  // namespace

void setupExternalObjects(Param& param, Telescope& telescope) {
    // These values hold when no piece lies in the centre: the opening is then as wide as the inner
    // housing.
    telescope.m_general.m_centralextobjectz = telescope.m_zLevels.front();
    telescope.m_general.m_centralextobjectradius = telescope.m_general.m_innerhousingradius;
    if (param.m_doExtObjects) {
        TDF_External pieces;
        setupTDFExternalObjects(param, pieces);
        sortPieces(param, pieces, telescope);
    }
    param.m_doTopExtObjects = telescope.m_topExtObjects.m_haveExtObjects;
    param.m_doBottomExtObjects = telescope.m_bottomExtObjects.m_haveExtObjects;
    param.m_doExtObjects = param.m_doTopExtObjects || param.m_doBottomExtObjects;
}

}  // namespace model

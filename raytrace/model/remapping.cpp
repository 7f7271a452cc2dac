/*
 * Interpolates the surface tables from the energies of their files to those of the run. For each
 * run energy, remapReflectTrans finds the two neighbouring front rows once and uses them for all
 * tables that stand on the front energies. Back sides and blades have energies of their own and
 * get separate searches, but end up side by side in one table. What the run doesn't need keeps the
 * default set before the loop.
 */
#include <limits>

#include "arithmetic/gridplace.h"
#include "libqorlog_1.0/report.h"
#include "surfacetables.h"
#include "utilities.h"

using qorlog::fail;

namespace model {
namespace {

/// Where an energy lies between two rows of a table.
gridplace::Place locate(const vector1Ddbl& energies, double energy) {
    const gridplace::Place place = gridplace::placeIn(energies, energy);
    // A table for a single energy has one row, which conversions may have missed by a digit.
    for (const size_t row : {place.high, place.low})
        if (isNearlyEqual(energies[row], energy, sameEnergy)) return {row, row, 0};
    // Reached only when neither neighbour matches the energy. Without two distinct rows there is
    // nothing to interpolate between, so the energy is refused rather than given the value of the
    // nearest row.
    if (place.low == place.high)
        fail("error while interpolating value " + toString(energy) + " between " +
             toString(energies.front()) + " and " + toString(energies.back()));
    return place;
}

// The row at rows.high must be at least as long as the one at rows.low, which sets the size of the
// result.
void blendRows(const vector2Ddbl& table, const gridplace::Place& rows, vector1Ddbl& out) {
    const vector1Ddbl &low = table[rows.low], &high = table[rows.high];
    out.resize(low.size());
    for (size_t i = 0; i < low.size(); ++i) out[i] = rows.between(low[i], high[i]);
}

void blendRows(const vector3Ddbl& table, const gridplace::Place& rows, vector2Ddbl& out) {
    const vector2Ddbl &low = table[rows.low], &high = table[rows.high];
    out.resize(low.size());
    for (size_t angle = 0; angle < low.size(); ++angle) {
        out[angle].resize(low[angle].size());
        for (size_t group = 0; group < low[angle].size(); ++group)
            out[angle][group] = rows.between(low[angle][group], high[angle][group]);
    }
}

// Each angle gets two numbers, and the one for blades stays 0 without doPcol. The blades' tables
// aren't touched then, so they may be empty.
void remapBackSides(const ReflectTransGrids& grids, double energy, bool doPcol, vector2Ddbl& out) {
    const gridplace::Place back = locate(grids.m_backEnergies, energy);
    out.assign(grids.m_numBackAngles, {0, 0});
    for (size_t angle = 0; angle < out.size(); ++angle)
        out[angle][0] =
            back.between(grids.m_backRefl[back.low][angle], grids.m_backRefl[back.high][angle]);
    if (!doPcol) return;
    // The energy rows are searched anew, but the angle index is that of the back sides:
    // getMirrorPcolData has made sure that both grids agree.
    const gridplace::Place pcol = locate(grids.m_pcolEnergies, energy);
    for (size_t angle = 0; angle < out.size(); ++angle)
        out[angle][1] =
            pcol.between(grids.m_pcolRefl[pcol.low][angle], grids.m_pcolRefl[pcol.high][angle]);
}

}  // namespace

void remapReflectTrans(const ReflectTransGrids& reflGrids, const vector1Ddbl& outEnergies,
                       bool doPcol, bool doThickTransmission, RemappedReflectTransGrids& out) {
    const size_t energies = outEnergies.size();
    // Needs at least one front energy and angle; at() throws on an empty table.
    const size_t groups = reflGrids.m_frontRefl.at(0).at(0).size();
    const double opaque = std::numeric_limits<double>::infinity();
    out.m_remappedFrontRefl.resize(energies);
    out.m_remappedFrontTran.resize(energies);
    out.m_remappedBackPcolRefl.resize(energies);
    // One entry more than there are groups, as index 0 is the pre-collimator's: 3 groups need 4
    // entries.
    out.m_remappedFrontTauPermm.assign(energies, vector1Ddbl(groups + 1, 0));
    out.m_remappedRoughTauPermm.assign(energies, vector1Ddbl(groups + 1, opaque));
    out.m_remappedTopExtObjectsTransProb.resize(energies);
    out.m_remappedBottomExtObjectsTransProb.resize(energies);

    for (size_t i = 0; i < energies; ++i) {
        // These rows also index the transmission, attenuation and external object tables, which
        // must therefore have one row for each front energy.
        const gridplace::Place rows = locate(reflGrids.m_frontReflEnergies, outEnergies[i]);
        blendRows(reflGrids.m_frontRefl, rows, out.m_remappedFrontRefl[i]);
        remapBackSides(reflGrids, outEnergies[i], doPcol, out.m_remappedBackPcolRefl[i]);
        if (reflGrids.m_numTopExtObjectParts > 0)
            blendRows(reflGrids.m_topExtObjectsTransProb, rows,
                      out.m_remappedTopExtObjectsTransProb[i]);
        if (reflGrids.m_numBottomExtObjectParts > 0)
            blendRows(reflGrids.m_bottomExtObjectsTransProb, rows,
                      out.m_remappedBottomExtObjectsTransProb[i]);
        if (!doThickTransmission) continue;
        blendRows(reflGrids.m_frontTran, rows, out.m_remappedFrontTran[i]);
        blendRows(reflGrids.m_frontTauPermm, rows, out.m_remappedFrontTauPermm[i]);
        blendRows(reflGrids.m_roughTauPermm, rows, out.m_remappedRoughTauPermm[i]);
        // Has to follow blendRows, which has just overwritten the default at index 0.
        if (!doPcol) out.m_remappedRoughTauPermm[i][0] = opaque;
    }
}

}  // namespace model

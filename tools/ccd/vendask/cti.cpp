/*
 * Restores pulse heights by dividing them by the share of charge that survives the transfers. For
 * an event, correctCTI() looks up the calibration row, the column on the far side of a segment
 * boundary and the terms for the grade. It then takes the pixels in turn: pixelOf() locates one,
 * columnOf() picks its calibration column, and the loss laws there, the anomalous rows and the
 * number of transfers give the share. PHA and grade are inputs, so they must be set beforehand
 * when the grade terms are switched on.
 */
#include "cti.h"

#include <algorithm>
#include <string>

#include "debugvalues.h"
#include "libqorlog_1.0/report.h"
#include "losses.h"
#include "missingcalibration.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logError;

namespace vendasklib {
namespace {

struct Pixel {
    int rawx, actx, acty;

    bool isOnCcd() const { return actx >= 1 && actx <= ccdColumns; }
};

// The order is the centre, three pixels of the row before, the two beside the centre, three of the
// row after. For RAWX 220 and ACTX 100 on segment 0 with read node 1, pixel 1 has RAWX 219 but
// ACTX 101.
Pixel pixelOf(const Event& event, int index) {
    constexpr int columns[] = {0, -1, 0, 1, -1, 1, -1, 0, 1};
    constexpr int rows[] = {0, -1, -1, -1, 0, 0, 1, 1, 1};
    // RAWX counts from the read node, ACTX always upwards.
    const int direction = event.readNode == event.segment ? 1 : -1;
    return {event.rawx + columns[index], event.actx + direction * columns[index],
            event.acty + rows[index]};
}

/// A column in the calibration.
struct Column {
    int row, rawx;
};

/// The column next to the event's on the other side of the segment boundary.
Column columnAcross(const CTIData& cti, const Event& event, const Keywords& keywords) {
    // Both segments need a calibration row, as searchCTI() throws without one. The active node of
    // CCD 2, segment 1 is at index 2 * 2 + 1 = 5.
    const int segment = event.segmentAcrossBoundary();
    const int readNode = keywords.m_actvnode[2 * event.ccdId + segment];
    // RAWX counts away from the boundary for read node 1 and towards it for read node 0.
    return {searchCTI(cti, event.ccdId, segment, readNode), readNode == 1 ? 0 : segmentColumns - 1};
}

/// The event's row and the column across the boundary are what the calibration has for the event.
Column columnOf(const Pixel& pixel, const Event& event, int row, const Column& across) {
    // With 320 columns a segment, an event at ACTX 320 has its pixel at 321 across. Counted on
    // from the event, that pixel's RAWX would be 320 or -1, outside the segment's values, which is
    // why the column across replaces it.
    const bool isAcross = event.atSegmentBoundary() &&
                          (pixel.actx <= segmentColumns) != (event.actx <= segmentColumns);
    if (qorlog::get_debug()) {
        logDebug() << (isAcross ? "  Pixel is on the other segment from event center, using other "
                                : "  Pixel is on the same segment as event center, using same ")
                   << "CTI params" << std::endl;
        if (isAcross) logDebug() << "    rawxOther = " << across.rawx << std::endl;
    }
    return isAcross ? across : Column{row, pixel.rawx};
}

// Row and RAWX index the vectors unchecked, so the caller has to test RAWX first.
ColumnLaws lawsOf(const CTIData& cti, const Column& column) {
    const auto [row, rawx] = column;
    return {{cti.m_para_f_norm[row][rawx], cti.m_para_f_prob[row][rawx],
             cti.m_para_f_scale[row][rawx], cti.m_para_f_index[row][rawx]},
            {cti.m_para_s_norm[row][rawx], cti.m_para_s_prob[row][rawx],
             cti.m_para_s_scale[row][rawx], cti.m_para_s_index[row][rawx]},
            {cti.m_para_a_norm[row][rawx], cti.m_para_a_prob[row][rawx],
             cti.m_para_a_scale[row][rawx], cti.m_para_a_index[row][rawx]}};
}

/// What depends on the grade: a factor on all losses and an addition to the centre.
struct GradeTerms {
    double factor = 1, offset = 0;
};

// Grades 0 and 1 share class 0, 2 is class 1, 3 to 5 are class 2, 6 and up class 3. Grade 5 thus
// takes the third of the four values.
int gradeClass(int grade) { return grade <= 1 ? 0 : grade == 2 ? 1 : grade <= 5 ? 2 : 3; }

// Repeats the choice that gradeTerms() makes, so both have to change together.
void logOffsetCase(const CTIData& cti, int row, const Event& event) {
    const int c = gradeClass(event.grade);
    const double pha = event.pha;
    if (pha <= cti.m_gOffsetEBL[row]) {
        logDebug() << "GOFFSET Case 1 found" << std::endl;
        logDebugValues({{"phaEVT = ", pha},
                        {"goffset_al0 = ", cti.m_gOffsetAL0[row][c]},
                        {"goffset_al1 = ", cti.m_gOffsetAL1[row][c]},
                        {"goffset_al2 = ", cti.m_gOffsetAL2[row][c]},
                        {"goffset_al3 = ", cti.m_gOffsetAL3[row][c]}});
    } else if (pha <= cti.m_gOffsetEBH[row]) {
        logDebug() << "GOFFSET Case 2 found" << std::endl;
        logDebugValues({{"phaEVT = ", pha},
                        {"goffset_am0 = ", cti.m_gOffsetAM0[row][c]},
                        {"goffset_am1 = ", cti.m_gOffsetAM1[row][c]},
                        {"goffset_am2 = ", cti.m_gOffsetAM2[row][c]},
                        {"goffset_am3 = ", cti.m_gOffsetAM3[row][c]}});
    } else if (pha > cti.m_gOffsetEBH[row]) {
        logDebug() << "GOFFSET Case 3 found" << std::endl;
        logDebugValues({{"goffset_ah0 = ", cti.m_gOffsetAH0[row][c]}});
    }
}

// A limit belongs to the range below it: with limits of 500 and 1500, a PHA of 500 takes the low
// polynomial, 1500 the medium one and 1501 the constant.
GradeTerms gradeTerms(const CTIData& cti, int row, const Event& event) {
    if (qorlog::get_debug()) logOffsetCase(cti, row, event);
    const int c = gradeClass(event.grade);
    const double pha = event.pha, factor = cti.m_gFactor[row][c];
    const auto cubic = [=](const auto& a0, const auto& a1, const auto& a2, const auto& a3) {
        return a0[row][c] + a1[row][c] * pha + a2[row][c] * pha * pha +
               a3[row][c] * pha * pha * pha;
    };
    if (pha <= cti.m_gOffsetEBL[row])
        return {factor,
                cubic(cti.m_gOffsetAL0, cti.m_gOffsetAL1, cti.m_gOffsetAL2, cti.m_gOffsetAL3)};
    if (pha <= cti.m_gOffsetEBH[row])
        return {factor,
                cubic(cti.m_gOffsetAM0, cti.m_gOffsetAM1, cti.m_gOffsetAM2, cti.m_gOffsetAM3)};
    // The test fails only for a NaN, which fails the two above as well. The offset is then 0, and
    // correctCTI() checks the limits afterwards.
    return {factor, pha > cti.m_gOffsetEBH[row] ? cti.m_gOffsetAH0[row][c] : 0};
}

// Away from a boundary the values marked (other) are 0 as a filler and don't stand for segment 0
// or node 0.
void logEvent(const Event& event, const Keywords& keywords, const GradeTerms& terms) {
    const int across = event.atSegmentBoundary() ? event.segmentAcrossBoundary() : 0;
    const int readNodeAcross =
        event.atSegmentBoundary() ? keywords.m_actvnode[2 * event.ccdId + across] : 0;
    logDebugValues({{"CCD_ID ", event.ccdId},
                    {"SEGMENT ", event.segment},
                    {"READNODE ", event.readNode},
                    {"SEGMENT (other) ", across},
                    {"READNODE (other) ", readNodeAcross},
                    {"gfactor_evt = ", terms.factor},
                    {"goffset_evt = ", terms.offset},
                    {"rawxEvt = ", event.rawx},
                    {"actxEvt = ", event.actx},
                    {"actyEvt = ", event.acty}});
}

void logPixel(int index, const Pixel& pixel, double ph, double phCut) {
    logDebug() << "Calculating CTI parameters for pixel " << index << std::endl;
    logDebugValues(
        {{"  rawx = ", pixel.rawx}, {"  actx = ", pixel.actx}, {"  acty = ", pixel.acty}});
    if (!pixel.isOnCcd())
        logDebug() << "  Pixel is outside the allowed actx, using dummy CTI params" << std::endl;
    logDebug() << "  Pixel PH is " << ph << (ph >= phCut ? ", greater" : ", less")
               << " than ph_cut = " << phCut << ". Using ph_cti = " << std::max(ph, phCut)
               << std::endl;
}

void logRestored(int index, double ph, const GradeTerms& terms) {
    if (index == 0)
        logDebug() << "  Central pixel, adding goffset_evt = " << terms.offset << std::endl;
    logDebug() << "Final phasCTI = " << ph << std::endl;
}

}  // namespace

int searchCTI(const CTIData& cti, int ccdId, int segment, int readNode) {
    const int row = findRow(cti, ccdId, segment, readNode);
    if (row < 0) fail("CTI file has no row for " + partOfChip(ccdId, segment, readNode));
    return row;
}

RowRange searchAnomReg(const AnomRegData& anomalies, int ccdId, int actx) {
    return {anomalies.m_anomalyMin[ccdId][actx - 1], anomalies.m_anomalyMax[ccdId][actx - 1]};
}

// On badEvent the pixels before the bad one are already corrected, so the pulse heights are a
// mixture. On nullRow nothing has changed, because the first pixel above 0 ends the loop; an event
// without such a pixel counts as corrected whatever the header says.
CTIResult correctCTI(Phas& phas, const Event& event, const Params& par, const Keywords& keywords,
                     const CTIData& cti, const AnomRegData& anomalies) {
    const bool debug = qorlog::get_debug();
    if (debug) logDebug() << "Start correctCTI." << std::endl;
    const int row = searchCTI(cti, event.ccdId, event.segment, event.readNode);
    // The empty column is a filler, as columnOf() turns to the column across at a boundary only.
    const Column across = event.atSegmentBoundary() ? columnAcross(cti, event, keywords) : Column{};
    const GradeTerms terms = par.ctigrade ? gradeTerms(cti, row, event) : GradeTerms{};
    const double phCut = par.phcutvalue.value_or(cti.m_phCut[row]);
    if (!par.phcutvalue) requireNumbers({phCut}, "CTI", event);
    if (par.ctigrade) requireNumbers({cti.m_gOffsetEBL[row], cti.m_gOffsetEBH[row]}, "CTI", event);
    if (debug) logEvent(event, keywords, terms);

    for (size_t i = 0; i < phas.size(); ++i) {
        // Written this way round to skip NaN as well as 0 and below.
        if (!(phas[i] > 0)) continue;
        if (keywords.m_ciStatus != 0 && keywords.m_ciStatus != 1) return CTIResult::nullRow;
        const Pixel pixel = pixelOf(event, i);
        if (debug) logPixel(i, pixel, phas[i], phCut);
        if (pixel.isOnCcd()) {
            const Column column = columnOf(pixel, event, row, across);
            if (column.rawx < 0 || column.rawx >= segmentColumns) {
                logError() << "Pixel RAWX value out of range in CTI correction" << std::endl;
                return CTIResult::badEvent;
            }
            const RowRange anomaly = searchAnomReg(anomalies, event.ccdId, pixel.actx);
            const Transfers transfers =
                countTransfers(pixel.acty, anomaly, event.segmentIndex(), keywords);
            // The cut raises only what the laws see. With a cut of 100 and a reference of 1000, a
            // pixel of 40 is looked up at 0.1, but 40 itself is divided.
            phas[i] /= arrivingShare(lawsOf(cti, column), terms.factor,
                                     std::max(phas[i], phCut) / cti.m_keyPHRef, transfers);
        }
        // Added after the division, so the offset isn't scaled: 1000 at a share of 0.98 with an
        // offset of 50 gives 1020.4 + 50 = 1070.4. A centre at or below 0 gets none.
        if (i == 0) phas[0] += terms.offset;
        if (debug) logRestored(i, phas[i], terms);
    }
    if (debug) logDebug() << "end Correct CTI" << std::endl;
    return CTIResult::corrected;
}

}  // namespace vendasklib

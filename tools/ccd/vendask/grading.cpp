/*
 * Grades events by the pattern of pixels above a split threshold. applyMask has to come first: it
 * marks or rejects masked pixels and turns away events with NaN, which the later steps don't test
 * for. gradePHA then settles the threshold and calls gradeWithThreshold once or twice, where the
 * second threshold depends on the first sum. Each call builds a bit pattern, looks up a
 * provisional grade in the calibration table, and lets gradePattern refine it and choose which
 * pixels to sum.
 */
#include "grading.h"

#include <algorithm>
#include <cmath>

#include "libqorlog_1.0/report.h"
#include "missingcalibration.h"

using qorlog::logDebug;

namespace vendasklib {
namespace {

// Far below a usual split threshold, so a masked pixel doesn't count as hit. sumOfSplit compares
// with exactly this value, which is stored unchanged.
constexpr double maskedPixel = -32768;

constexpr bool isHit(HitPattern hits, int pixel) { return hits >> pixel & 1; }

/// A corner of the 3x3 pixels and the two sides that it touches.
struct Corner {
    int pixel, sideA, sideB;
};
// In the order in which their sides decide an event's sum.
constexpr Corner corners[] = {{1, 2, 4}, {3, 2, 5}, {6, 4, 7}, {8, 5, 7}};
constexpr int sides[] = {2, 4, 5, 7};

// A pixel equal to the threshold is hit. Centre and pixel 2 alone give 1 + 4 = 5, and nine bits
// stay below the 512 entries of the grade table.
HitPattern hitPattern(const Phas& phas, double threshold) {
    HitPattern hits = 0;
    for (size_t i = 0; i < phas.size(); ++i) hits |= HitPattern{phas[i] >= threshold} << i;
    return hits;
}

bool cornerDominates(HitPattern hits, const Corner& corner, const Phas& phas) {
    const auto [pixel, sideA, sideB] = corner;
    return isHit(hits, pixel) && isHit(hits, sideA) && isHit(hits, sideB) &&
           phas[pixel] > phas[sideA] && phas[pixel] > phas[sideB];
}

/// The bits of outer pixels, which are numbered from 9 to 24.
constexpr unsigned outerBits(int a, int b = 0) { return 1u << (24 - a) | (b ? 1u << (24 - b) : 0); }

/// Whether the charge goes on outside the 3x3 pixels, next to a side that is hit or a corner that
/// is hit together with both its sides.
bool hasOuterHit(HitPattern hits, unsigned outerMost) {
    // Indexed by the pixel's number in the 3x3. Corner 1 touches outer pixels 10 and 14, which
    // outerBits turns into bits 24 - 10 = 14 and 24 - 14 = 10. The centre touches none, hence the
    // 0.
    constexpr unsigned neighbours[] = {0,
                                       outerBits(10, 14),
                                       outerBits(11),
                                       outerBits(12, 15),
                                       outerBits(16),
                                       outerBits(17),
                                       outerBits(18, 21),
                                       outerBits(22),
                                       outerBits(19, 23)};
    for (const int side : sides)
        if (isHit(hits, side) && (outerMost & neighbours[side])) return true;
    for (const auto& [pixel, sideA, sideB] : corners)
        if (isHit(hits, pixel) && isHit(hits, sideA) && isHit(hits, sideB) &&
            (outerMost & neighbours[pixel]))
            return true;
    return false;
}

/// The centre with the side that is hit, or with two that meet and the corner between them.
double sumOfSplit(HitPattern hits, const Phas& phas) {
    // The first corner with both sides hit decides. With sides 2, 5 and 7 hit that is corner 3,
    // and side 7 isn't added. Opposite sides such as 2 and 7 share no corner, so the loop below
    // takes side 2 alone.
    for (const auto& [pixel, sideA, sideB] : corners)
        if (isHit(hits, sideA) && isHit(hits, sideB)) {
            // The corner is added even when it is below the threshold. Only the mark of a masked
            // pixel is replaced, as -32768 would swamp the sum.
            const double corner = phas[pixel] == maskedPixel ? 0 : phas[pixel];
            return phas[sideA] + phas[0] + phas[sideB] + corner;
        }
    for (const int side : sides)
        if (isHit(hits, side)) return phas[side] + phas[0];
    return 0;
}

double sumOfHits(HitPattern hits, const Phas& phas) {
    double sum = phas[0];
    for (size_t i = 1; i < phas.size(); ++i)
        if (isHit(hits, i)) sum += phas[i];
    return sum;
}

// The grade passed in is the table's, not yet the event's. Table grade 7 stays 7 with a hit
// outside the 3x3 and becomes 9 without; table grade 8 comes out as 6, or as 10 with a hit
// outside.
Grading gradePattern(HitPattern hits, const Phas& phas, unsigned outerMost, int grade) {
    switch (grade) {
        case 0:
        case 1:
            return {grade, phas[0]};
        case 7:
            return {hasOuterHit(hits, outerMost) ? 7 : 9, sumOfHits(hits, phas)};
        case 6:
            // This test comes before the one for outer hits, so a corner brighter than both its
            // sides gives 11 whatever lies outside.
            if (std::any_of(std::begin(corners), std::end(corners), [&](const Corner& corner) {
                    return cornerDominates(hits, corner, phas);
                }))
                return {11, sumOfSplit(hits, phas)};
            [[fallthrough]];
        case 2:
        case 3:
        case 4:
        case 5:
        case 8:
            return {hasOuterHit(hits, outerMost) ? 10
                    : grade == 8                 ? 6
                                                 : grade,
                    sumOfSplit(hits, phas)};
        default:
            return {};
    }
}

}  // namespace

bool applyMask(Phas& phas, const int* phasMask, int badpixopt) {
    const bool debug = qorlog::get_debug();
    // Other values of badpixopt leave the mask unused.
    if (badpixopt == 2 || badpixopt == 3)
        for (size_t i = 0; i < phas.size(); ++i) {
            if (phasMask[i] != 1) continue;
            if (debug)
                logDebug() << "Pixel " << i << " has phasMask==1, badpixopt==" << badpixopt
                           << (badpixopt == 3 ? ", set all to NULL" : ", set to -32768")
                           << std::endl;
            if (badpixopt == 3) return false;
            phas[i] = maskedPixel;
        }
    // This also rejects an event whose centre was just masked, since its mark is negative. A
    // centre of NaN passes the comparison and is caught by the search below.
    if (phas[0] < 0) {
        if (debug) logDebug() << "PHAS[0] < 0, set all to NULL" << std::endl;
        return false;
    }
    const auto nan =
        std::find_if(phas.begin(), phas.end(), [](double ph) { return std::isnan(ph); });
    if (nan != phas.end() && debug)
        logDebug() << "Pixel " << nan - phas.begin() << " has NaN PHAS_CTICORR" << std::endl;
    return nan == phas.end();
}

Grading gradeWithThreshold(const Phas& phas, unsigned outerMost, const GradeData& grades,
                           double threshold) {
    const HitPattern hits = hitPattern(phas, threshold);
    const auto [grade, pha] = gradePattern(hits, phas, outerMost, grades.m_grade[hits]);
    // The upper limit keeps a sum below nullPha. A table grade that gradePattern doesn't know ends
    // as grade -1 with a pulse height of 0.
    return {grade, std::clamp(pha, 0.0, 4095.0)};
}

Gradings gradePHA(const Phas& phas, unsigned outerMost, const Event& event, const Params& par,
                  const GradeData& grades, const SpThData& splitThresholds) {
    double offset = par.spthoffset, linr = par.spthiter ? par.spthslope : 0;
    if (par.spthquirn) {
        // The calibration replaces both parameters. Without a row for the read-out the threshold
        // is 0.
        const int row = findRowOf(event, splitThresholds, "Split threshold");
        offset = row < 0 ? 0 : splitThresholds.m_spthOffset[row];
        linr = row < 0 ? 0 : splitThresholds.m_spthLinr[row];
        // The slope is checked only where a second grading will use it.
        requireNumbers({offset, par.spthiter ? linr : 0}, "Split threshold", event);
    }
    const Grading first = gradeWithThreshold(phas, outerMost, grades, offset);
    // With an offset of 5, a slope of 0.02 and a first sum of 1000, the second threshold is 5 +
    // 0.02 * 1000 = 25. Pixels between 5 and 25 then drop out of the pattern, so both grade and
    // sum can change.
    const Grading final =
        par.spthiter ? gradeWithThreshold(phas, outerMost, grades, offset + linr * first.pha)
                     : first;
    if (qorlog::get_debug()) {
        logDebug() << (par.spthiter ? "Using energ-dep" : "Using contant")
                   << " spth: spthOffset = " << offset << ", spthLinr = " << linr << std::endl;
        logDebug() << "After Iter 1: phaEvt = " << first.pha << ", gradeEvt = " << first.grade
                   << std::endl;
        if (par.spthiter)
            logDebug() << "After Iter 2: phaEvt = " << final.pha << ", gradeEvt = " << final.grade
                       << std::endl;
        logDebug() << "End gradePHA." << std::endl;
    }
    return {first, final};
}

}  // namespace vendasklib

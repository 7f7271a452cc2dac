/*
 * Turns one event row after another into a final PHA, GRADE and PI, or nulls it. process() takes
 * the start values, lets acceptEvent() judge the row, and then runs correct(), grade() and the
 * gain in that order. The pixel values travel through the columns of the row: each correction
 * works on a copy of the column before it, and grading starts from phasCtiCorr. A row that drops
 * out on the way has its outputs nulled and is counted, under a total as well as a reason.
 */
#include "processing.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "rejection.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logRow;

namespace vendasklib {
namespace {

// Also called ahead of a step, where both columns are still equal because the second has just been
// copied from the first.
void logPixels(const char* title, const Phas& before, const Phas& after) {
    if (!qorlog::get_debug()) return;
    logDebug() << title << std::endl;
    for (size_t i = 0; i < before.size(); ++i)
        logDebug() << before[i] << ", " << after[i] << std::endl;
}

}  // namespace

EventProcessor::EventProcessor(const Params& par, const Keywords& keywords,
                               Calibration& calibration)
    : par_(par), keywords_(keywords), calibration_(calibration), start_(stageOf(par.startcol)) {}

void EventProcessor::process(EventRow& row) {
    counts_.add(Counts::read);
    if (qorlog::get_debug())
        logDebug() << "######## Processing event " << counts_[Counts::read] << std::endl;
    renewNulls(row);
    // row.event keeps the PHA and GRADE that were read, which the CTI correction and the gain
    // receive, while grade() may overwrite row.pha and row.grade.
    row.event.pha = row.phaCopy = row.pha;
    row.event.grade = row.gradeCopy = row.grade;

    // Random numbers are drawn for rejected events too: the others don't depend on them.
    const Phas phas = startValues(row);
    if (!acceptEvent(row, par_, start_, keywords_, counts_)) {
        counts_.add(Counts::nulls);
        nullDebugColumns(row);
        nullOutputs(row);
        return;
    }
    if (!correct(phas, row)) {
        logRow() << "CTI correction resulted in null row " << row.number << '\n';
        // correct() has already put the trail-corrected values into this column, so they must go
        // when the CTI correction gives none.
        row.phasCtiCorr.fill(std::numeric_limits<double>::quiet_NaN());
        return rejectCorrected(row, Counts::nullFromCti);
    }
    if (!grade(row)) {
        logRow() << "Grade and PHA determination resulted in null row " << row.number << '\n';
        return rejectCorrected(row, Counts::nullFromGrading);
    }
    // The gain sees the PHA before its fraction is cut off. With a curve bound at 100, a PHA of
    // 100.3 belongs to the next curve, but 100 wouldn't.
    row.pi = par_.gaincor ? applyGain(row.pha, row.event, calibration_.gains) : row.pha;
    // A scaled column would round, and one of reals keep the fraction.
    row.pha = std::trunc(row.pha);
    row.pi = std::trunc(row.pi);
    counts_.add(Counts::processed);
}

// A start from PHA takes the pixels from PHAS too, as there are no others to correct. Only these
// raw values are randomized, each of the nine with a number of its own.
Phas EventProcessor::startValues(const EventRow& row) const {
    Phas phas;
    const bool raw = start_ == Stage::phas || start_ == Stage::pha;
    std::copy_n(valuesOf(row, raw ? Stage::phas : start_), phas.size(), phas.begin());
    if (raw && par_.randomize)
        for (double& ph : phas) ph += qorgen::getRandom();
    return phas;
}

// Fills all three columns even if no correction is switched on, since grade() reads the last one.
// False means that the row must be nulled.
bool EventProcessor::correct(const Phas& phas, EventRow& row) {
    row.phasEvenOdd = phas;
    if (par_.evnoddcor) {
        logPixels("Performing even odd correction phasTmp, phasEvenOdd: ", phas, row.phasEvenOdd);
        const EvenOddData& evenOdd = calibration_.evenOdd;
        const VideoTemperature temperature =
            searchVT(row.event.time, row.event.ccdId, par_.deltatime, evenOdd.m_keyVtMin,
                     evenOdd.m_keyVtMax, calibration_.hk);
        // Only counted: the correction still runs and is told the status, so that it can flag the
        // event and do without the temperature.
        if (temperature.status == VTStatus::missing) counts_.add(Counts::noVideoTemperature);
        correctEvenOdd(row.phasEvenOdd, row.event, temperature, keywords_, evenOdd, row.status);
        logPixels("After even odd correction phasTmp, phasEvenOdd: ", phas, row.phasEvenOdd);
    }
    row.phasTrailCorr = row.phasEvenOdd;
    if (par_.chtrailcor) {
        logPixels("Performing charge trail correction phasTmp, phasEvenOdd: ", row.phasEvenOdd,
                  row.phasTrailCorr);
        correctChargeTrail(row.phasTrailCorr, row.event, keywords_, calibration_.chargeTrail,
                           row.status);
        logPixels("After charge trail correction phasTmp, phasChTrail: ", row.phasEvenOdd,
                  row.phasTrailCorr);
    }
    row.phasCtiCorr = row.phasTrailCorr;
    if (!par_.cticor) return true;
    logPixels("Performing CTI correction phasTmp, phasEvenOdd: ", row.phasTrailCorr,
              row.phasCtiCorr);
    const CTIResult result = correctCTI(row.phasCtiCorr, row.event, par_, keywords_,
                                        calibration_.cti, calibration_.anomalies);
    logPixels("After CTI correction phasTmp, phasCTI: ", row.phasTrailCorr, row.phasCtiCorr);
    // A bad event goes to fail() instead of becoming a null row like CTIResult::nullRow.
    if (result == CTIResult::badEvent)
        fail("Bad event during CTI correction at row " + std::to_string(row.number) +
             ". Error status 2");
    return result == CTIResult::corrected;
}

bool EventProcessor::grade(EventRow& row) {
    nullFirstGrading(row);
    // The mask may change pixels, so it works on a copy and phasCtiCorr keeps the corrected
    // values.
    Phas phas = row.phasCtiCorr;
    if (qorlog::get_debug()) {
        logDebug() << "Performing GRADE and PHA assigment on phasTmp" << std::endl;
        for (const double ph : phas) logDebug() << ph << std::endl;
        logDebug() << "Start gradePHA." << std::endl;
    }
    if (!applyMask(phas, row.phasMask, par_.badpixopt)) return false;
    // An event that starts from its PHA keeps that and its GRADE.
    if (start_ == Stage::pha) return true;

    // The first result comes from the split threshold's offset alone, the final one from a
    // threshold that may also grow with the first PHA. With offset 10, slope 0.1 and a first PHA
    // of 155, the second threshold is 25.5.
    const auto [first, final] = gradePHA(phas, row.outerMost, row.event, par_, calibration_.grades,
                                         calibration_.splitThresholds);
    row.phaSpth = first.pha;
    row.gradeSpth = first.grade;
    row.pha = final.pha;
    row.grade = final.grade;
    return true;
}

// For events that acceptEvent() let through. Unlike process() for a refused event, it doesn't call
// nullDebugColumns().
void EventProcessor::rejectCorrected(EventRow& row, Counts::Counter reason) {
    counts_.add(reason);
    counts_.add(Counts::nulls);
    row.status.set(ccdstatus::nullCorrection);
    nullFirstGrading(row);
    nullOutputs(row);
}

}  // namespace vendasklib

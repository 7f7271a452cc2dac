/*
 * Estimates with a power law how much charge a pixel leaves in the one behind it, and moves it
 * back in place. Once an event has passed the tests for an injected row and a calibration row,
 * findTrails() turns that row and the event's position into a law for each direction, and
 * giveBack() applies both. What pixels 4 and 2 left in the centre is settled before what the
 * centre left in 5 and 7, because the second step needs the centre without foreign charge.
 */
#include "chargetrail.h"

#include <algorithm>
#include <cmath>

#include "debugvalues.h"
#include "libqorlog_1.0/report.h"
#include "missingcalibration.h"

using qorlog::logDebug;

namespace vendasklib {
namespace {

// With a first row of 1, no offset and a period of 160, ACTY 161 gives 160 % 160 = 0 and is
// injected, ACTY 200 gives 39 and is not. Rows before the first need their own test, since a
// negative multiple also has remainder 0. The period must not be 0 when the status is 1.
bool isOnInjectedRow(int acty, const Keywords& keywords) {
    const int rows = acty - keywords.m_ciFirst - keywords.m_ciOffset;
    return keywords.m_ciStatus == 1 && rows >= 0 && rows % keywords.m_ciPeriod == 0;
}

/// The trails that transfers in one direction leave.
struct Trail {
    double norm, index, phCut, phRef;
    int transfers;  ///< of the centre pixel's packet
    double offset;  ///< added to the transfers

    // Below phCut the rate stays what it is at phCut; with a negative index it would otherwise
    // grow without limit towards pulse height 0.
    double rate(double ph) const { return norm * std::pow(std::max(ph, phCut) / phRef, index); }
    /// What a packet with so many transfers more than the centre's leaves behind.
    double amount(double ph, int more) const {
        // At a rate of 1e-5, 108 transfers and no offset, 1000 leaves 1000 * 1e-5 * 108 = 1.08.
        return ph > 0 ? rate(ph) * (transfers + more + offset) * ph : 0;
    }
};

/// Both directions, and what pixel 5 gains from the centre, linear in its pulse height.
struct Trails {
    Trail horizontal, vertical;
    double slope, offset;
};

void logTrails(const Trails& trails, const Phas& phas, const Event& event,
               const Keywords& keywords) {
    const auto& [horizontal, vertical, slope, offset] = trails;
    const int segment = event.segmentIndex();
    logDebugValues({{"normH = ", horizontal.norm},
                    {"normV = ", vertical.norm},
                    {"indexH = ", horizontal.index},
                    {"indexV = ", vertical.index},
                    {"offsetH = ", horizontal.offset},
                    {"offsetV = ", vertical.offset},
                    {"ph_cut = ", horizontal.phCut}});
    if (phas[4] > 0) {
        const double trail = horizontal.amount(phas[4], -1);
        logDebugValues({{" phasChTrail[4] is greater than zero, calculating 0->4 trail = ", trail},
                        {" phTrail = ", phas[4]},
                        {" keyPHRef = ", horizontal.phRef},
                        {" rawxEvt = ", event.rawx},
                        {" huclegth = ", keywords.m_huclegth[segment]},
                        {" trailRateH = ", horizontal.rate(phas[4])},
                        {"trailFracH = ", trail / phas[4]}});
    }
    if (phas[2] > 0) {
        const double trail = vertical.amount(phas[2], -1);
        logDebugValues({{" phasChTrail[2] is greater than zero, calculating 2->0 trail = ", trail},
                        {" phTrail = ", phas[2]},
                        {" keyPHRef = ", vertical.phRef},
                        {" actyEvt = ", event.acty},
                        {" imgheght = ", keywords.m_imgheght[segment]},
                        {" trailRateV = ", vertical.rate(phas[2])},
                        {"trailFracV = ", trail / phas[2]}});
    }
}

Trails findTrails(const ChargeTrailData& data, int row, const Event& event,
                  const Keywords& keywords) {
    const int segment = event.segmentIndex();
    // RAWX starts at 0 and needs the 1 to become a count, ACTY starts at 1 already. RAWX 99 with 8
    // from m_huclegth makes 108 transfers, ACTY 200 with 640 from m_imgheght makes 840.
    return {{data.m_normH[row], data.m_indexH[row], data.m_phCut[row], data.m_keyPHRef,
             event.rawx + 1 + keywords.m_huclegth[segment], data.m_offsetH[row]},
            {data.m_normV[row], data.m_indexV[row], data.m_phCut[row], data.m_keyPHRef,
             event.acty + keywords.m_imgheght[segment], data.m_offsetV[row]},
            data.m_eSlope[row],
            data.m_eOffset[row]};
}

void giveBack(Phas& phas, const Trails& trails, const Event& event,
              ccdstatus::CcdStatusFlags& flags) {
    // A negative trail would move charge the wrong way, so it counts as 0 and the event is
    // flagged.
    const auto notNegative = [&flags](double trail) {
        if (trail < 0) flags.set(ccdstatus::negativeCorrection);
        return trail < 0 ? 0 : trail;
    };
    // No trail crosses the boundary between the segments.
    const bool pixel4Across = event.atSegmentBoundary() && event.readNode == 1;
    // RAWX grows towards the boundary at read node 0, so the pixel with the higher RAWX is across;
    // at node 1 it is pixel 4.
    const bool pixel5Across = event.atSegmentBoundary() && event.readNode == 0;

    // The linear gain of pixel 5 is worked out from the centre as it came in, so that value is
    // saved before the changes.
    const double centre = phas[0];
    // The packets of pixels 4 and 2 start one column or row nearer the read-out than the centre's,
    // hence one transfer fewer.
    const double from4 = pixel4Across ? 0 : notNegative(trails.horizontal.amount(phas[4], -1));
    const double from2 = notNegative(trails.vertical.amount(phas[2], -1));
    phas[4] += from4;
    phas[2] += from2;
    if (phas[0] > 0) phas[0] = phas[0] - from4 - from2;

    const double to5 = notNegative(trails.horizontal.amount(phas[0], 0));
    const double to7 = notNegative(trails.vertical.amount(phas[0], 0));
    phas[0] = phas[0] + to5 + to7;
    if (!pixel5Across) {
        if (centre > 0) phas[5] = phas[5] + centre * trails.slope + trails.offset;
        if (phas[5] > 0) phas[5] -= to5;
    }
    if (phas[7] > 0) phas[7] -= to7;

    if (!qorlog::get_debug()) return;
    if (pixel4Across)
        logDebug() << "Event on segment boundary, so pix4->pix0 chtrail not performed."
                   << std::endl;
    if (pixel5Across)
        logDebug() << "Event on segment boundary, so pix0->pix5 chtrail not performed."
                   << std::endl;
    logDebugValues({{"phTrailH = ", from4},
                    {"phTrailV = ", from2},
                    {"(center) phTrailH = ", to5},
                    {"(center) phTrailV = ", to7}});
}

}  // namespace

void correctChargeTrail(Phas& phas, const Event& event, const Keywords& keywords,
                        const ChargeTrailData& calibration, ccdstatus::CcdStatusFlags& flags) {
    const bool debug = qorlog::get_debug();
    if (debug) logDebug() << "Start correctChargeTrail " << std::endl;
    if (isOnInjectedRow(event.acty, keywords)) {
        if (debug) logDebug() << "Event is on a CI row, skipping charge trail." << std::endl;
        return;
    }
    const int row = findRowOf(event, calibration, "Charge trail");
    if (row < 0) return;

    // A cut that is NaN would drop out of std::max() in rate() without notice, and the law would
    // have no lower limit.
    requireNumbers({calibration.m_phCut[row]}, "Charge trail", event);
    const Trails trails = findTrails(calibration, row, event, keywords);
    // The log works out the trails from 4 and 2 again, so it has to run before giveBack() changes
    // those pixels.
    if (debug) logTrails(trails, phas, event, keywords);
    giveBack(phas, trails, event, flags);
    if (debug) logDebug() << "End correctChargeTrail " << std::endl;
}

}  // namespace vendasklib

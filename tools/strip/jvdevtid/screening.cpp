/*
 * Decides before reconstruction whether an occurrence is dropped. The tests run in a fixed order
 * and the first that applies ends them, so a dropped occurrence gets one reason, adds to one
 * counter and leaves with a nulled result. A return of false leaves the result to be filled by
 * reconstruction, with the mode already marked.
 */
#include "screening.h"

#include "libqorlog_1.0/report.h"
#include "occurrencefiles/recoflags.h"
#include "qormission.h"

using qorlog::debugLine;

namespace jvdevtidlib {

bool hasHitpatFlag(const jvdwkzevtid::SFFRowData& row) {
    return row.m_flag_hitpat[0] || row.m_flag_hitpat[1];
}

bool hasFastbgoFlag(const jvdwkzevtid::SFFRowData& row) {
    return row.m_flag_fastbgo[0] || row.m_flag_fastbgo[1];
}

bool screenOut(const jvdwkzevtid::SFFRowData& row, const ScreeningRules& rules,
               OccurrenceResult& result, RunCounts& counts) {
    using namespace occurrencefiles;
    char* recoStatus = result.recoStatus.data();
    const auto reject = [&](const char* reason, void (*setBit)(char*), long long& counter) {
        debugLine("Occurrence ", row.m_occurrence_id, ": ", reason, "; set output to NULL");
        setBit(recoStatus);
        setResultNull(result);
        result.evtcat = screenedOut;
        ++counter;
        return true;
    };

    if (!row.m_proc_status.isGood())
        return reject("bad PROC_STATUS", setRecoBadStatus, counts.badStatus);
    // Marked before the tests below, so that an occurrence they drop keeps its mode bit beside the
    // bit of its reason; one with a bad status gets no mode bit.
    const int mode = markOccurrenceMode("JVD", row, rules.fullReadout, recoStatus);
    if (row.signalCount() == 0) {
        for (int layer = 0; layer < layerCount; ++layer) result.setEpicut(layer, emptyLayer);
        return reject("no signals in occurrence", setRecoNoSignals, counts.noSignals);
    }
    if (rules.rejectbgo && (hasHitpatFlag(row) || hasFastbgoFlag(row)))
        return reject("flagged as FASTBGO or HITPAT", setRecoFastbgoHitpat, counts.shieldHit);
    if (rules.skipreco && (mode == jvdwkzevtid::calibrationMode || mode == jvdwkzevtid::readAll))
        return reject("READALL or CALMODE", setRecoSkipReco, counts.skipped);
    return false;
}

}  // namespace jvdevtidlib

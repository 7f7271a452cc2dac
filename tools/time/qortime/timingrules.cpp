/*
 * Condenses the kind of an extension into a few choices, each made by one function and independent
 * of the others, so that they can be made once for all rows.
 */
#include "timingrules.h"

namespace qortimelib {
namespace {

FineTime fineTimeOf(const ExtensionKind& kind) {
    if (kind.optype == "ZRP") return FineTime::ccdWindows;
    if (kind.optype == "ZRP_NOWIN") return FineTime::ccdFrames;
    if (kind.isCalorimeter()) return FineTime::boards;
    return kind.isImager() ? FineTime::oneBoard : FineTime::none;
}

Delay delayOf(const ExtensionKind& kind) {
    // Full frames of the CCD camera aren't delayed, though their system has a delay.
    if (!kind.hasDelay() || kind.optype == "ZRP_NOWIN") return Delay::none;
    // Here the delay can't be chosen for the whole extension, as it depends on each row's board.
    if (kind.isCalorimeter()) return Delay::byBoard;
    return kind.isSecondUnit() ? Delay::second : Delay::first;
}

Second secondOf(const ExtensionKind& kind) {
    // Tested before isInstrumentGti, the same order in which connectClocks chooses the columns to
    // bind.
    if (kind.optype == "GTI") return Second::housekeepingStop;
    if (kind.isInstrumentGti) return Second::stop;
    return kind.optype == "QMV_TRIG" ? Second::trigger : Second::none;
}

const char* delayedOf(const ExtensionKind& kind) {
    if (kind.optype == "ZRP") return "ZRP TIME";
    if (kind.optype == "ZDQ") return "ZDJ TIME";
    if (kind.optype == "QMV_TRIG") return "QMV TIME & TIMETRIG";
    return kind.isCalorimeter() ? "QMV TIME" : "JVD/WKZ TIME";
}

}  // namespace

TimingRules rulesOf(const ExtensionKind& kind) {
    // The values are matched by position, so their order must be that of the fields.
    return {fineTimeOf(kind), delayOf(kind), secondOf(kind), kind.isMetrology(), delayedOf(kind)};
}

}  // namespace qortimelib

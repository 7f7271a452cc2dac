/// RECO_STATUS tells why an occurrence has no event, and how it came about. Its first bits mean the
/// same in all tables of events.
#pragma once

#include "jvdwkzevtid.h"

namespace occurrencefiles {

// Each sets one bit, an element of bits.

inline void setRecoModeFlag(char* bits) { bits[0] = 1; }
inline void setRecoBadStatus(char* bits) { bits[5] = 1; }  ///< rejected by PROC_STATUS
inline void setRecoSkipReco(char* bits) { bits[6] = 1; }   ///< not to be reconstructed in its mode
inline void setRecoNoSignals(char* bits) { bits[7] = 1; }
inline void setRecoFastbgoHitpat(char* bits) { bits[8] = 1; }  ///< rejected for a hit of the shield
inline void setRecoFailed(char* bits) { bits[9] = 1; }

/// An ordinary occurrence has none of these bits.
inline void setRecoOccurrenceMode(int mode, char* bits) {
    using namespace jvdwkzevtid;
    if (mode == pseudo) bits[1] = 1;
    if (mode == calibrationMode) bits[2] = 1;
    if (mode == readAll) bits[3] = 1;
    if (mode == notSure) bits[4] = 1;
}

/// Sets the bits for the occurrence's mode, and returns it. fullReadout is what
/// badpix::loadThreshold gives.
inline int markOccurrenceMode(const std::string& family, const jvdwkzevtid::SFFRowData& row,
                              int fullReadout, char* bits) {
    bool flag = false;
    const int mode = jvdwkzevtid::getOccurrenceMode(family, row, fullReadout, &flag);
    if (flag) setRecoModeFlag(bits);
    setRecoOccurrenceMode(mode, bits);
    return mode;
}

}  // namespace occurrencefiles

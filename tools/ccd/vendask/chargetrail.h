/// The correction for charge that stays behind when a packet is clocked out, and turns up in the
/// pixel that follows.
#pragma once

#include <vector>

#include "ccdstatus.h"
#include "event.h"
#include "keywords.h"

namespace vendasklib {

/// For the trails of horizontal (H) and vertical (V) transfers: the share of a pulse height that
/// one transfer leaves behind is NORM * (pulse height / PH_REF) ^ INDEX.
struct ChargeTrailData {
    double m_keyPHRef = 0;
    std::vector<int> m_ccdid, m_segment, m_readnode;
    std::vector<double> m_normH, m_normV, m_indexH, m_indexV;
    std::vector<double> m_offsetH, m_offsetV;  ///< added to the number of transfers
    std::vector<double> m_phCut;               ///< lowest pulse height in the power law
    std::vector<double> m_eSlope, m_eOffset;   ///< what pixel 5 gains from the centre, linear in it

    void clear() { *this = {}; }
};

/// Gives the centre and its four neighbours in row and column their trails back. Events on a
/// charge-injection row, and those without a calibration row, stay as they are.
void correctChargeTrail(Phas& phas, const Event& event, const Keywords& keywords,
                        const ChargeTrailData& calibration, ccdstatus::CcdStatusFlags& flags);

}  // namespace vendasklib

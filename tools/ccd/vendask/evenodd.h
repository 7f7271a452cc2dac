/// The correction for the separate read-out of even and odd columns, whose gain depends on the
/// temperature of the video electronics.
#pragma once

#include <vector>

#include "ccdstatus.h"
#include "event.h"
#include "keywords.h"
#include "videotemperature.h"

namespace vendasklib {

/// A row applies to one segment and read node, one value of ADCAVE and the columns whose RAWX is
/// even (0) or odd (1).
struct EvenOddData {
    double m_keyVtMin = 0, m_keyVtMax = 0;  ///< temperatures that the calibration covers
    double m_keyVtRef = 0, m_keyPHRefEvenOdd = 0;
    std::vector<int> m_ccdid, m_segment, m_readnode, m_adcAve, m_evenOdd;
    std::vector<double> m_vtGainNorm, m_vtGainIndex, m_vtGainOffset;
    std::vector<double> m_gainOffset, m_gainLinr, m_gainQuad;

    void clear() { *this = {}; }
};

/// Without a usable temperature only the polynomial is applied, and a flag says so. A pixel without
/// a calibration row becomes 0; pixels of 0 or less stay as they are.
void correctEvenOdd(Phas& phas, const Event& event, const VideoTemperature& temperature,
                    const Keywords& keywords, const EvenOddData& calibration,
                    ccdstatus::CcdStatusFlags& flags);

}  // namespace vendasklib

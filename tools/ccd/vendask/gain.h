#pragma once

#include <vector>

#include "event.h"

namespace vendasklib {

/// Gain curves from pulse height to PI: a quadratic each for low, medium and high pulse heights.
struct GainData {
    std::vector<int> m_ccdid, m_segment, m_readnode;
    std::vector<double> m_offsetLow, m_linrLow, m_quadLow;
    std::vector<double> m_offsetMed, m_linrMed, m_quadMed;
    std::vector<double> m_offsetHi, m_linrHi, m_quadHi;
    std::vector<double> m_boundLM, m_boundMH;  ///< highest pulse heights of the low, medium curve

    void clear() { *this = {}; }
};

/// The event's PI channel, a whole number from 0 to 4095; 0 without a gain curve for its read-out.
double applyGain(double pha, const Event& event, const GainData& gains);

}  // namespace vendasklib

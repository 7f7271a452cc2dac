/// An event's grade, which tells how its charge spreads over the 3x3 pixels, and its summed pulse
/// height.
#pragma once

#include <array>
#include <vector>

#include "event.h"
#include "parameters.h"

namespace vendasklib {

/// Bit i is set when pixel i reaches the split threshold.
using HitPattern = unsigned;
inline constexpr int hitPatterns = 512;

struct GradeData {
    /// By hit pattern; 0 for those that the calibration doesn't list.
    std::array<int, hitPatterns> m_grade{};

    void clear() { *this = {}; }
};

/// Split threshold = SPTH_OFFSET + SPTH_LINR * PHA.
struct SpThData {
    std::vector<int> m_ccdid, m_segment, m_readnode;
    std::vector<double> m_spthOffset, m_spthLinr;

    void clear() { *this = {}; }
};

struct Grading {
    int grade = -1;
    double pha = -1;
};

/// Takes masked pixels out as badpixopt asks: 2 leaves them out of pattern and sum, 3 rejects the
/// event. False when the event can't be graded.
bool applyMask(Phas& phas, const int* phasMask, int badpixopt);

/// outerMost has a bit for each of the 16 pixels around the 3x3, set where one is above threshold.
/// In reading order, the first pixel has the highest bit.
Grading gradeWithThreshold(const Phas& phas, unsigned outerMost, const GradeData& grades,
                           double threshold);

struct Gradings {
    Grading first;  ///< with the constant part of the split threshold
    Grading final;  ///< where spthiter asks for it, with the threshold that the first PHA gives
};
Gradings gradePHA(const Phas& phas, unsigned outerMost, const Event& event, const Params& par,
                  const GradeData& grades, const SpThData& splitThresholds);

}  // namespace vendasklib

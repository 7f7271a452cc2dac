/// Steps between neighbouring systems of a telescope definition, whatever their type.
#pragma once

#include <cmath>
#include <limits>

#include "libtrasvfits/teldef.h"

namespace coordchain {

/// Pixels of some system. Null, when a coordinate is NaN, is a position that nobody knows.
struct Position {
    double x = std::numeric_limits<double>::quiet_NaN();
    double y = std::numeric_limits<double>::quiet_NaN();

    bool isNull() const { return std::isnan(x) || std::isnan(y); }
};

enum class Way { up, down };

/// What a step needs to know besides the position; each type looks at its own members.
struct StepConditions {
    // RAWTODET
    long long segment = 0;
    // MULTISEG
    const int* properties = nullptr;
    long long xWindowOffset = 0, yWindowOffset = 0;
    // SKYATT
    QUAT attitude{{0, 0, 0, 1}};
    double velocityDirection[3] = {}, speed = 0;  ///< as findAberrationCorrection gives them
    bool repeats = false;  ///< attitude and velocity are those of the step's last conversion
};

/// The position beyond the step between a system and the next higher one; null for a null position
/// and where there is none.
Position convertStep(TELDEF2& teldef, int system, Way way, const StepConditions& conditions,
                     const Position& position);

}  // namespace coordchain

#pragma once

#include <array>
#include <string>

#include "parameters.h"
#include "qorqmv.h"

namespace qorqmv {

/// What energies are multiplied by when the calibration pixel's temperature stands for all, by
/// pixel. Pixels that the file lacks have 0.
struct EPIScaleFactors {
    bool byGrade = false;  ///< otherwise only high has values, for the grades that the user names
    std::array<double, pixelCount> high{}, medium{}, low{};

    /// 1 for grades that aren't scaled.
    double factorOf(int pixel, int grade, const Par& par) const;
};

EPIScaleFactors loadEPIScaleFactors(const std::string& file);

}  // namespace qorqmv

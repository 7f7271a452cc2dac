/// Numbers that stand for keywords' values.
#pragma once

#include <string_view>

namespace morquet {

/// 1 to 3 for the CCD cameras, 4 and 5 for the gas imagers, -1 for others.
int instrumentCode(std::string_view instrume);
constexpr int firstGasImager = 4;

int positionMethodCode(std::string_view posDet);
int dataModeCode(std::string_view datamode);
int bitRateCode(std::string_view bitRate);

}  // namespace morquet

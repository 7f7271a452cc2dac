#pragma once

#include <array>

namespace branchlib {

/// The grades in the order of their numbers.
enum Grade { highPrimary, midPrimary, midSecondary, lowPrimary, lowSecondary, gradeCount };

template <typename T>
using ByGrade = std::array<T, gradeCount>;

}  // namespace branchlib

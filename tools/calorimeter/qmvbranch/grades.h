/*
 * Arrays with one value per grade, indexed by the grade's name.
 */
#pragma once

#include <array>

#include "qorqmv.h"

namespace branchlib {

using enum qorqmv::EventType;

template <typename T>
using ByGrade = std::array<T, gradeCount>;

}  // namespace branchlib

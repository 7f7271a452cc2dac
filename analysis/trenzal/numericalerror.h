#pragma once

#include <string_view>

namespace trenzal {

/// An error of a routine of the numerical library, through xermsg_.
void numericalError(std::string_view routine, std::string_view message, int error, int level = 1);

}  // namespace trenzal

/// A format taken apart.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace editdescriptors {

struct Descriptor {
    /// The letter; N and S for EN and ES, ' for a text, X for one blank.
    char kind = 0;
    int width = -1;   ///< -1 where the format tells none, as for the next two
    int digits = -1;  ///< decimals, or the fewest digits of an integer
    int exponentDigits = -1;
    int scale = 0;  ///< the power of ten set by the last P
    bool blanksAreZeros = false;
    std::string text{};
};

std::optional<std::vector<Descriptor>> parse(std::string_view format);

}  // namespace editdescriptors

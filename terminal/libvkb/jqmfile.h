#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace vkb {

/// The contents of a JQM file.
struct JqmFile {
    std::vector<float> values;  ///< row after row; jyv::noValue where there is none
    std::size_t columns = 0;
    std::vector<std::string> commands;

    std::size_t rows() const { return columns == 0 ? 0 : values.size() / columns; }
};

/// Throws std::runtime_error, with the line's number, where a row isn't as long as those before it
/// or holds anything else than numbers.
JqmFile parseJqm(std::string_view text);

}  // namespace vkb

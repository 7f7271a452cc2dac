/// Numbers in texts, all of whose characters count.
#pragma once

#include <charconv>
#include <cmath>
#include <optional>
#include <string_view>
#include <system_error>
#include <type_traits>

namespace zirvo {

// Reads a number only where it fills the whole text: "1.5" and "+1.5" give 1.5, but "1.5x", " 1.5"
// and "" give nothing.
template <typename Number = double>
std::optional<Number> toNumber(std::string_view text) {
    if (text.starts_with('+')) text.remove_prefix(1);
    Number number{};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // from_chars stops at the first character it can't use, hence the comparison with the end.
    if (error != std::errc() || end != text.data() + text.size() || text.empty()) return {};
    if constexpr (std::is_floating_point_v<Number>)
        if (!std::isfinite(number)) return {};
    return number;
}

}  // namespace zirvo

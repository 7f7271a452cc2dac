#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

/// Copies text into a buffer of the given size, cut where it doesn't fit, and ends it with a zero.
inline void copyBounded(std::string_view text, char* buffer, std::size_t size) {
    const std::size_t length = std::min(text.size(), size - 1);
    std::copy_n(text.data(), length, buffer);
    buffer[length] = '\0';
}

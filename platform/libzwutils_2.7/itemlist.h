#pragma once

#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "zwutils.h"

namespace zwutils {

/// The items of a list, without the white space around them and without empty ones. status becomes
/// that of expand_item_list; when it isn't 0, there are none.
inline std::vector<std::string> itemsOf(const std::string& text, char separator, int& status) {
    int count = 0;
    const std::unique_ptr<char*, decltype(&std::free)> items(
        expand_item_list(text.c_str(), &count, separator, 1, 1, 0, &status), &std::free);
    if (status != 0) return {};
    return std::vector<std::string>(items.get(), items.get() + count);
}

}  // namespace zwutils

#include "filterwheel.h"

#include <algorithm>

#include "text/text.h"

namespace exposuremap {
namespace {

constexpr Filter filters[] = {{"OPEN", nullptr},    {"UNDEF", nullptr},  {"FE55", "FE55TRANS"},
                              {"BE", "BETRANS"},    {"ND", "ND25TRANS"}, {"ND25", "ND25TRANS"},
                              {"POLY", "POLYTRANS"}};

/// Longer names may go on, as in OPEN1. Other filters than BE and ND could begin like these.
bool isNamed(std::string_view name, std::string_view filter) {
    constexpr std::size_t distinct = 4;
    return text::isEqualNoCase(filter.size() < distinct ? name : name.substr(0, filter.size()),
                               filter);
}

}  // namespace

const Filter* findFilter(std::string_view name) {
    const auto found = std::ranges::find_if(
        filters, [&](const Filter& filter) { return isNamed(text::trimmed(name), filter.name); });
    return found == std::end(filters) ? nullptr : found;
}

}  // namespace exposuremap

#pragma once

#include <cstdlib>

namespace belvordas {

/// Appends to a list from malloc. False when there is no memory; the list then stays as it is.
template <typename Item>
bool append(Item*& list, int& count, const Item& item) {
    void* longer = std::realloc(count ? list : nullptr, (count + std::size_t{1}) * sizeof(Item));
    if (!longer) return false;
    list = static_cast<Item*>(longer);
    list[count++] = item;
    return true;
}

}  // namespace belvordas

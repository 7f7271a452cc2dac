/*
 * Splits a text at a separator into a null-terminated array of C strings, which the caller
 * releases with a single free. The items are views into the caller's text while they are split,
 * trimmed and filtered; toBlock then copies them, so the result doesn't depend on that text.
 */
#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <vector>

#include "text/text.h"
#include "zwutils.h"

namespace {
/// False for unbalanced parentheses.
bool split(std::string_view text, char separator, bool guard,
           std::vector<std::string_view>& items) {
    std::size_t start = 0;
    int depth = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (guard && text[at] == '(') ++depth;
        // Stops at once, because a later "(" would bring the depth of ")(" back to 0.
        if (guard && text[at] == ')' && --depth < 0) return false;
        // With guard, "a,f(b,c),d" gives "a", "f(b,c)" and "d". Without it the depth stays 0 and
        // each separator splits.
        if (text[at] != separator || depth > 0) continue;
        items.push_back(text.substr(start, at - start));
        start = at + 1;
    }
    // Even an empty text gives one item, an empty one.
    items.push_back(text.substr(start));
    return depth == 0;
}

/// The pointers, a null one behind them, and then their texts, in one allocation.
char** toBlock(const std::vector<std::string_view>& items) {
    // With pointers of 8 bytes, "a" and "bcd" take 3 * 8 + 2 + 4 = 30 bytes.
    std::size_t size = (items.size() + 1) * sizeof(char*);
    for (const std::string_view item : items) size += item.size() + 1;
    char** block = static_cast<char**>(std::malloc(size));
    if (!block) return nullptr;
    char* text = reinterpret_cast<char*>(block + items.size() + 1);
    for (std::size_t i = 0; i < items.size(); ++i) {
        block[i] = text;
        text = std::copy(items[i].begin(), items[i].end(), text);
        *text++ = '\0';
    }
    block[items.size()] = nullptr;
    return block;
}
}  // namespace

char** expand_item_list(const char* text, int* count, char separator, int trim, int skipempty,
                        int guard, int* status) {
    *count = 0;
    std::vector<std::string_view> items;
    if (!text || !split(text, separator, guard != 0, items)) {
        *status = PARSE_SYNTAX_ERR;
        return nullptr;
    }
    // Trimming goes first, so that skipempty also drops items that were only white space.
    if (trim) std::ranges::transform(items, items.begin(), text::trimmed);
    if (skipempty) std::erase(items, std::string_view());
    // A list without items still gets a block, holding just the null pointer, so a null block
    // means that memory ran out.
    char** block = toBlock(items);
    *status = block ? 0 : MEMORY_ALLOCATION;
    if (block) *count = static_cast<int>(items.size());
    return block;
}

/*
 * Lays out counts of events as lines of text, four to a line between rules, for callers to print
 * or store.
 */
#include "counttable.h"

#include "modulework/modulework.h"

std::string counttable::rule(char mark, int length) { return "  " + std::string(length, mark); }

std::vector<std::string> counttable::tableOf(const std::string& heading,
                                             const std::vector<Count>& counts) {
    constexpr int perLine = 4;
    std::vector<std::string> lines{rule('='), "", rule('-')};
    // With a heading of five letters this takes 16 characters, as does each count below, so the
    // columns line up.
    for (int i = 0; i < perLine; ++i) lines[1] += "   " + heading + "     NUM";
    for (std::size_t i = 0; i < counts.size(); ++i) {
        // A line is begun only when a count needs it, so an empty list leaves no blank row.
        if (i % perLine == 0) lines.emplace_back();
        lines.back() += modulework::formatted("   %3d:%9lld", counts[i].key, counts[i].events);
    }
    lines.push_back(rule('-'));
    return lines;
}

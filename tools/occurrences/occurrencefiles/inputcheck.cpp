/*
 * Stops with an error that lists the legal values when a keyword of the input file holds none of
 * them.
 */
#include "inputcheck.h"

#include <algorithm>

#include "report.h"

namespace {

/// As in "A", "A or B" and "A, B, or C".
std::string alternatives(const std::vector<std::string>& names) {
    // names must hold at least one entry, as front() of an empty list is undefined.
    std::string text = names.front();
    for (std::size_t i = 1; i < names.size(); ++i) {
        // Two names are joined without a comma.
        text += names.size() > 2 ? ", " : " ";
        if (i + 1 == names.size()) text += "or ";
        text += names[i];
    }
    return text;
}

}  // namespace

void occurrencefiles::checkKeyword(const std::string& keyword, const std::string& value,
                                   const std::vector<std::string>& legal,
                                   std::source_location where) {
    if (std::ranges::find(legal, value) == legal.end())
        fail("input file EVENTS HDU has wrong " + keyword + " value; should be " +
                 alternatives(legal),
             where);
}

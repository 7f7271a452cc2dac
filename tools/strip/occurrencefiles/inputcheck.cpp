/*
 * Checks a keyword's value against a list of legal ones, by exact comparison, and on a mismatch
 * names the alternatives in an error reported at the caller's location.
 */
#include "inputcheck.h"

#include <algorithm>

#include "keywordcheck/keywordcheck.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

void occurrencefiles::checkKeyword(const std::string& keyword, const std::string& value,
                                   const std::vector<std::string>& legal,
                                   std::source_location where) {
    if (std::ranges::find(legal, value) == legal.end())
        fail("input file EVENTS HDU has wrong " + keyword + " value; should be " +
                 keywordcheck::alternatives(legal),
             where);
}

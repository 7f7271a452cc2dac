/*
 * Checks that input tables suit each other and the caller, by their keywords, the dates from which
 * their times count and the times in their rows, and reports what doesn't through fail. The
 * overloads for open tables and for file names read the epochs and hand them to one comparison or
 * one subtraction. The caller's location is passed on through each step, since a default taken
 * here would name this file in the message.
 */
#include "keywordcheck.h"

#include <algorithm>
#include <cmath>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

// The value must equal one of the legal ones exactly. legal needs at least one entry, because the
// message is built from its first.
std::string keywordcheck::requireKeyword(qorfits::FilePtr file, const std::string& keyword,
                                         const std::vector<std::string>& legal,
                                         const std::string& place, std::source_location where) {
    const std::string value = qorfits::getKeyValStr(file, keyword);
    if (std::ranges::find(legal, value) == legal.end())
        fail(keyword + " keyword in " + place + " should be " + alternatives(legal) + ", not " +
                 value,
             where);
    return value;
}

void keywordcheck::requireSameEpoch(const Epoch& table, qorfits::FilePtr joined,
                                    std::source_location where) {
    requireSameEpoch(table, Epoch(joined), qorfits::fileName(joined), where);
}

void keywordcheck::requireSameEpoch(const Epoch& table, const Epoch& joined,
                                    const std::string& file, std::source_location where) {
    if (!fitscalls::isSameEpoch(table, joined))
        fail("the times in " + file +
                 " and the other input count from different dates (MJDREF, TIMEZERO, TIMESYS)",
             where);
}

void keywordcheck::requireSameEpoch(const Epoch& table, const std::string& file,
                                    const std::string& extension, std::source_location where) {
    const qorfits::OpenFile joined(file, extension);
    if (extension.empty()) qorfits::selectTable(joined);
    requireSameEpoch(table, joined, where);
}

double keywordcheck::convertTime(double time, const Epoch& from, const Epoch& to) {
    // The difference is negative where the other table counts from an earlier date. If that is one
    // day earlier, it is -86400, and a time of 100 becomes 86500.
    return time - fitscalls::secondsBetween(from, to);
}

double keywordcheck::convertTime(double time, const Epoch& from, const std::string& file,
                                 const std::string& extension) {
    const qorfits::OpenFile to(file, extension);
    if (extension.empty()) qorfits::selectTable(to);
    // The epoch is read from the table in this call, while the file is still open.
    return convertTime(time, from, to);
}

bool keywordcheck::haveCommonTime(qorfits::FilePtr one, qorfits::FilePtr other) {
    const auto first = fitscalls::readSpan(qorfits::cfitsioForKeywords(one)),
               second = fitscalls::readSpan(qorfits::cfitsioForKeywords(other));
    return !first || !second || intervals::meet(*first, *second);
}

void keywordcheck::requireTimes(qorfits::FilePtr table, const std::string& name,
                                const std::string& column, std::source_location where) {
    // A table without rows passes. It would otherwise run through the loop without finding a time
    // and be refused.
    if (qorfits::numRows(table) == 0) return;
    double time = 0;
    qorfits::Router row(table);
    // Ties the column to the variable, so that each readRow below puts the row's time there.
    row.connectScalar(qorfits::readOnly, column, time);
    for (qorfits::firstRow(table); qorfits::readOK(table); qorfits::nextRow(table)) {
        qorfits::readRow(table);
        // One time is enough, so just a table without any is read to its end.
        if (!std::isnan(time)) return;
    }
    fail("no row of " + name + " has a " + column + "; qortime gives them", where);
}

// Reached from check when a time is below the latest. After 5, another 5 passes and 4 doesn't. A
// NaN compares as false both ways, so it is neither refused nor remembered.
void keywordcheck::TimeOrder::refuse(const std::source_location& where) const {
    fail(file_ + " is not sorted by " + column_, where);
}

// names must not be empty. Two names are joined by " or ", without a comma. From three on, each
// further name gets a comma, and the last one "or" as well.
std::string keywordcheck::alternatives(const std::vector<std::string>& names) {
    std::string text = names.front();
    for (std::size_t i = 1; i < names.size(); ++i) {
        text += names.size() > 2 ? ", " : " ";
        if (i + 1 == names.size()) text += "or ";
        text += names[i];
    }
    return text;
}

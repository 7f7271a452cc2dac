/*
 * Answers calibration queries that come as a C record. The record's texts become a
 * calibration::Query, and the paths found are copied into storage that lasts as long as the
 * process, so the record can carry plain pointers to them. Exceptions end here and become a
 * status.
 */
#include <cstdio>
#include <deque>
#include <exception>
#include <string>
#include <vector>

#include "libzwutils_2.7/calibrationsearch.h"
#include "qwt.h"

namespace {

/// Callers keep the names; a deque leaves its elements where they are.
std::deque<std::string> names;
// One entry for each successful search. Entries aren't removed, so the array in an earlier record
// outlives later searches.
std::deque<std::vector<const char*>> lists;

// Copies each path into names and returns pointers in the same order. Short strings keep their
// characters inside the string object, so the pointers hold only because names never moves its
// elements.
std::vector<const char*> keep(const std::vector<calibration::File>& files) {
    std::vector<const char*> kept;
    for (const calibration::File& file : files)
        kept.push_back(names.emplace_back(file.path).c_str());
    return kept;
}

// "2005-09-22" with "10:00:00" gives "2005-09-22T10:00:00"; a time that is empty, "-" or "now"
// leaves the date alone. Neither member may be null, as a std::string can't be made from that.
std::string moment(const norv_quirn_record& record) {
    const std::string date = record.date, time = record.time;
    const bool hasTime = !time.empty() && time != "-" && time != "now";
    return hasTime ? date + "T" + time : date;
}

std::vector<calibration::File> find(const norv_quirn_record& record) {
    calibration::Query query;
    query.telescope = record.telescope;
    query.instrument = record.instrument;
    query.detector = record.detector;
    query.filter = record.filter;
    query.codeName = record.codename;
    query.date = moment(record);
    query.expression = record.expression;
    return calibration::find(query);
}

}  // namespace

void norv_quirn_init(norv_quirn_record* record) {
    *record = {.telescope = "PRUVEK",
               .instrument = "-",
               .detector = "-",
               .filter = "-",
               .codename = "-",
               .date = "now",
               .time = "now",
               .expression = "-",
               .status = 0,
               .nfound = 0,
               .files = nullptr};
}

int norv_quirn_get(norv_quirn_record* record) {
    // Cleared first, so that a failed search doesn't leave the results of an earlier one in a
    // reused record.
    record->status = record->nfound = 0;
    record->files = nullptr;
    try {
        const std::vector<const char*>& files = lists.emplace_back(keep(find(*record)));
        // Finding nothing is a success with a count of 0.
        record->nfound = files.size();
        record->files = files.data();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        record->status = 1;
    }
    return record->status;
}

#include "times.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/goodtimes.h"
#include "text/text.h"

using fitscalls::readKey;
using intervals::Interval;
using qorfits::FilePtr;
using qorlog::fail;

namespace {

int currentHdu(FilePtr file) {
    int hdu = 0;
    return fits_get_hdu_num(qorfits::cfitsioForKeywords(file), &hdu);
}

/// Of the current header. In files without occurrences, both ends may be 0.
std::optional<Interval> readSpan(FilePtr file) {
    const auto span = fitscalls::readSpan(qorfits::cfitsioForKeywords(file));
    return span == Interval{0, 0} ? std::nullopt : span;
}

struct GoodTimes {
    std::vector<Interval> list;
    int hdu = 0;               ///< 0 without a table
    bool areCounters = false;  ///< which only qortime can turn into times

    double length() const { return intervals::length(list); }
};

/// A file that lacks them was good all the time.
GoodTimes readGoodTimes(FilePtr file) {
    const int start = currentHdu(file);
    const auto span = readSpan(file);
    if (!qorfits::findGoodTimes(file)) return {span ? std::vector{*span} : std::vector<Interval>{}};
    const std::vector<Interval> rows = missiontimes::readIntervals(file);
    const GoodTimes good{intervals::merged(rows), currentHdu(file),
                         rows.empty() && qorfits::numRows(file) > 0};
    qorfits::move(file, start);
    return good;
}

bool tellsDate(fitsfile* table) {
    return fitscalls::readTimeKey(table, "MJDREF") || fitscalls::readTimeKey(table, "TIMEZERO");
}

/// From the occurrences to the good times, if only these tell from which date the file's times
/// count.
void moveToDate(FilePtr file) {
    if (!tellsDate(qorfits::cfitsioForKeywords(file))) qorfits::findGoodTimes(file);
}

/// Of the added file, in the output's times. A table of good times may leave it to the occurrences
/// to tell the date.
GoodTimes readOtherGoodTimes(FilePtr output, FilePtr added, double offset) {
    GoodTimes good = readGoodTimes(added);
    const int start = currentHdu(added);
    if (good.hdu) qorfits::move(added, good.hdu);
    if (tellsDate(qorfits::cfitsioForKeywords(added)))
        offset = jvdwkzmerge::secondsBetween(output, added);
    qorfits::move(added, start);
    for (Interval& each : good.list) each = {each.start + offset, each.stop + offset};
    return good;
}

/// The live part of the added file's good times, by each keyword that tells of it.
std::map<std::string, double> readLiveShares(FilePtr file, double goodTime) {
    std::map<std::string, double> shares;
    const int start = currentHdu(file);
    for (const int hdu : {start, 1}) {
        qorfits::move(file, hdu);
        for (const char* name : {"LIVETIME", "EXPOSURE", "DEADC"})
            if (const auto share =
                    fitscalls::readLiveShare(qorfits::cfitsioForKeywords(file), name, goodTime))
                shares.emplace(name, *share);
    }
    qorfits::move(file, start);
    return shares;
}

void check(int status, const std::string& what, FilePtr output) {
    if (status) fail("can't write the " + what + " of " + qorfits::fileName(output));
}

/// Makes the current header tell of the added file's time, too. That file's other headers may lack
/// it.
void extendSpan(FilePtr output, FilePtr added, double offset) {
    fitsfile* const header = qorfits::cfitsio(output);
    fitsfile* const other = qorfits::cfitsioForKeywords(added);
    const auto told = readSpan(added);
    if (!told || !fitscalls::readSpan(header)) return;
    const Interval second{told->start + offset, told->stop + offset};
    const auto own = readSpan(output);
    const Interval first = own.value_or(second);
    int status = 0;
    const auto copyDate = [&](const char* name) {
        if (readKey<std::string>(other, name))
            fitscalls::copyKey(other, name, header, name, &status);
    };
    if (!own || second.start < first.start) copyDate("DATE-OBS");
    if (!own || second.stop > first.stop) copyDate("DATE-END");
    fitscalls::updateSpan(
        header, {std::min(first.start, second.start), std::max(first.stop, second.stop)}, &status);
    check(status, "time", output);
}

std::vector<std::string> columnsOf(fitsfile* table) {
    std::vector<std::string> columns;
    const int count = readKey<int>(table, "TFIELDS").value_or(0);
    for (int column = 1; column <= count; ++column)
        for (const char* key : {"TTYPE", "TFORM"})
            columns.push_back(
                readKey<std::string>(table, key + std::to_string(column)).value_or(""));
    return columns;
}

/// Puts the added file's rows behind the output's, as they are. Both are at their good times.
void appendRows(FilePtr output, FilePtr added) {
    const long long rows = qorfits::numRows(added);
    fitsfile *const from = qorfits::cfitsioForKeywords(added), *const to = qorfits::cfitsio(output);
    if (columnsOf(from) != columnsOf(to))
        fail("the good times of " + qorfits::fileName(added) + " have other columns");
    int status = 0;
    fits_copy_rows(from, to, 1, rows, &status);
    check(status, "good times", output);
}

/// Gives an output without good times a table like the added file's, with its own time and totals
/// in the header. That file is at its good times, and the output at its occurrences.
void addTable(FilePtr output, FilePtr added) {
    keywordcheck::requireSameEpoch(output, added);
    fitsfile* header = qorfits::cfitsio(output);
    const auto span = fitscalls::readSpan(header);
    std::map<std::string, std::string> dates;
    for (const char* name : {"DATE-OBS", "DATE-END"})
        if (const auto date = readKey<std::string>(header, name)) dates[name] = *date;
    std::map<std::string, double> totals;
    for (const char* name : {"ONTIME", "LIVETIME", "EXPOSURE", "DEADC"})
        if (const auto total = readKey<double>(header, name)) totals[name] = *total;
    int status = 0;
    fits_copy_hdu(qorfits::cfitsioForKeywords(added), header, 0, &status);
    qorfits::moveToGoodTimes(output);
    header = qorfits::cfitsio(output);
    if (span) fitscalls::updateSpan(header, *span, &status);
    for (const auto& [name, date] : dates)
        fits_update_key_str(header, name.c_str(), date.c_str(), nullptr, &status);
    for (const auto& [name, total] : totals)
        if (readKey<double>(header, name))
            fitscalls::updateKey(header, name, total, nullptr, &status);
    check(status, "good times", output);
}

/// Makes the current header's totals those of the joined good times.
void updateTotals(FilePtr output, const GoodTimes& own, const GoodTimes& others,
                  const std::map<std::string, double>& otherShares, double joined) {
    const double both = own.length() + others.length();
    if (both == 0) return;
    fitsfile* const header = qorfits::cfitsio(output);
    const auto liveTime = [&](const std::string& name) {
        const auto other = otherShares.find(name);
        const double live =
            fitscalls::readLiveShare(header, name, own.length()).value_or(1) * own.length() +
            (other == otherShares.end() ? 1 : other->second) * others.length();
        return live * joined / both;  // what both files saw counts once
    };
    int status = 0;
    fitscalls::updateTotals(header, joined, liveTime, &status);
    check(status, "live time", output);
}

}  // namespace

double jvdwkzmerge::secondsBetween(FilePtr output, FilePtr added) {
    const auto countsInUtc = [](FilePtr file) {
        const auto system =
            readKey<std::string>(qorfits::cfitsioForKeywords(file), "TIMESYS").value_or("");
        return text::isEqualNoCase(system, "UTC");
    };
    if (countsInUtc(output) || countsInUtc(added)) keywordcheck::requireSameEpoch(output, added);
    const int start = currentHdu(output), otherStart = currentHdu(added);
    moveToDate(output);
    moveToDate(added);
    const double seconds =
        fitscalls::secondsBetween(fitscalls::readEpoch(qorfits::cfitsioForKeywords(output)),
                                  fitscalls::readEpoch(qorfits::cfitsioForKeywords(added)));
    qorfits::move(output, start);
    qorfits::move(added, otherStart);
    return seconds;
}

void jvdwkzmerge::joinTimes(FilePtr output, FilePtr added, double offset) {
    const GoodTimes own = readGoodTimes(output), others = readOtherGoodTimes(output, added, offset);
    const auto otherShares = readLiveShares(added, others.length());
    std::vector<Interval> joined = own.list;
    joined.insert(joined.end(), others.list.begin(), others.list.end());
    joined = intervals::merged(std::move(joined));
    const auto updateHeader = [&] {
        extendSpan(output, added, offset);
        updateTotals(output, own, others, otherShares, intervals::length(joined));
    };

    const int occurrences = currentHdu(output), otherOccurrences = currentHdu(added);
    if (others.hdu && !own.hdu) {
        qorfits::move(added, others.hdu);
        addTable(output, added);
        qorfits::move(added, otherOccurrences);
    }
    for (const int hdu : {occurrences, 1}) {
        qorfits::move(output, hdu);
        updateHeader();
    }
    if (!qorfits::findGoodTimes(output)) return;
    updateHeader();
    if (own.areCounters || others.areCounters) {
        if (!joined.empty())
            fail("the good times of only one file are times yet; qortime converts the other's");
        if (own.hdu && others.hdu) {
            qorfits::move(added, others.hdu);
            appendRows(output, added);
        }
        return;
    }
    int status = 0;
    fitscalls::writeIntervals(qorfits::cfitsio(output), joined, &status);
    check(status, "good times", output);
}

#include "filetimes.h"

#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/goodtimes.h"

using fitscalls::readKey;
using intervals::Interval;
using keywordcheck::Epoch;
using qorfits::FilePtr;
using qorlog::fail;

namespace jvdwkzmerge {
namespace {

/// What the header of the occurrences tells. Without any, both ends of its span may be 0.
Times readHeader(FilePtr file) {
    fitsfile* const header = qorfits::cfitsioForKeywords(file);
    Times times;
    times.epoch = Epoch(file);
    times.span = fitscalls::readSpan(header);
    if (times.span == Interval{0, 0}) times.span.reset();
    times.startDate = readKey<std::string>(header, "DATE-OBS").value_or("");
    times.stopDate = readKey<std::string>(header, "DATE-END").value_or("");
    return times;
}

/// Takes the file to its good times. One without a table of them was good all the time.
void readGoodTimes(FilePtr file, Times& times) {
    if (qorfits::findGoodTimes(file)) {
        std::vector<Interval> rows = missiontimes::readIntervals(file);
        // Where other columns hold counters, START and STOP may be 0 instead of null before
        // qortime.
        if (readKey<int>(qorfits::cfitsioForKeywords(file), "TFIELDS") > 2)
            std::erase(rows, Interval{0, 0});
        times.good = intervals::merged(rows);
        times.areCounters = rows.empty() && qorfits::numRows(file) > 0;
        times.goodEpoch = Epoch(file);
    } else if (times.span) {
        times.good = {*times.span};
    }
    // One of both tables may leave it to the other to tell the date.
    if (!times.goodEpoch.tellsDate()) times.goodEpoch = times.epoch;
    if (!times.epoch.tellsDate()) times.epoch = times.goodEpoch;
}

// Of several headers with a keyword, the last one counts.

/// What the headers say of the length of the good times, or at least of the live part.
double readOnTime(FilePtr file, const std::vector<int>& headers) {
    double onTime = 0;
    for (const char* name : {"EXPOSURE", "LIVETIME", "ONTIME"})
        for (const int hdu : headers) {
            qorfits::move(file, hdu);
            onTime = readKey<double>(qorfits::cfitsioForKeywords(file), name).value_or(onTime);
        }
    return onTime;
}

/// Where no header has a keyword, another one stands for it.
std::map<std::string, double> readLiveShares(FilePtr file, const std::vector<int>& headers,
                                             double onTime) {
    const auto names = {"LIVETIME", "EXPOSURE", "DEADC"};
    std::map<std::string, double> shares;
    for (const int hdu : headers) {
        qorfits::move(file, hdu);
        fitsfile* const header = qorfits::cfitsioForKeywords(file);
        for (const char* name : names) {
            const auto share = fitscalls::readLiveShare(header, name, onTime);
            if (share && (readKey<double>(header, name) || !shares.contains(name)))
                shares[name] = *share;
        }
    }
    for (const char* name : names) shares.emplace(name, 1);
    return shares;
}

void check(int status, const std::string& what, FilePtr output) {
    if (status) fail("can't write the " + what + " of " + qorfits::fileName(output));
}

/// Changes those keywords of the current header that are there.
void updateHeader(FilePtr output, const Times& times) {
    fitsfile* const header = qorfits::cfitsio(output);
    int status = 0;
    const auto writeDate = [&](const char* name, const std::string& date) {
        if (!date.empty()) fits_update_key_str(header, name, date.c_str(), nullptr, &status);
    };
    const auto told = fitscalls::readSpan(header);
    if (told && times.span) {
        fitscalls::updateSpan(header, *times.span, &status);
        if (told->start != times.span->start) writeDate("DATE-OBS", times.startDate);
        if (told->stop != times.span->stop) writeDate("DATE-END", times.stopDate);
    }
    const auto liveTime = [&](const std::string& name) {
        return times.liveShares.at(name) * times.onTime;
    };
    if (times.onTime > 0) fitscalls::updateTotals(header, times.onTime, liveTime, &status);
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

/// Copies the added file's current table, without its time, to the output's end. It tells from when
/// its times count, so that must be the same.
void copyTable(FilePtr output, FilePtr added) {
    keywordcheck::requireSameEpoch(output, added);
    int status = 0;
    fits_copy_hdu(qorfits::cfitsioForKeywords(added), qorfits::cfitsio(output), 0, &status);
    fitscalls::updateSpan(qorfits::cfitsio(output), {}, &status);
    check(status, "good times", output);
}

/// Adds a table for the good times of files that list none, but leave a gap between them.
void addTable(FilePtr output) {
    int status = 0;
    fitscalls::appendTable(qorfits::cfitsio(output), "GTI", 0,
                           {{"START", "1D", "s"}, {"STOP", "1D", "s"}}, &status);
    check(status, "good times", output);
}

}  // namespace

Times readTimes(FilePtr file) {
    const int occurrences = qorfits::hduNumber(file);
    Times times = readHeader(file);
    readGoodTimes(file, times);
    const std::vector<int> headers{qorfits::hduNumber(file), 1, occurrences};
    times.onTime = times.areCounters ? readOnTime(file, headers) : intervals::length(times.good);
    times.liveShares = readLiveShares(file, headers, times.onTime);
    qorfits::move(file, occurrences);
    return times;
}

void writeTimes(const Times& joined, FilePtr output, FilePtr added) {
    if (joined.areCounters && !joined.good.empty())
        fail("the good times of only one file are times yet; qortime converts the other's");
    updateHeader(output, joined);
    const bool isListed = qorfits::findGoodTimes(output);
    if (qorfits::findGoodTimes(added)) {
        if (!isListed)
            copyTable(output, added);
        else if (joined.areCounters)
            appendRows(output, added);
    } else if (!isListed && joined.good.size() > 1) {
        addTable(output);
    }
    if (qorfits::findGoodTimes(output)) {
        updateHeader(output, joined);
        int status = 0;
        if (!joined.areCounters)
            fitscalls::writeIntervals(qorfits::cfitsio(output), joined.good, &status);
        check(status, "good times", output);
    }
    qorfits::move(output, 1);
    updateHeader(output, joined);
}

}  // namespace jvdwkzmerge

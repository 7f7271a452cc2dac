#include "timfile.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <stdexcept>

#include "fitscalls/times.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"

namespace {
using qormission::timfile::isTimStatusIllegal;
using qormission::timfile::TimStatus;

bool isClockTable(qorfits::FilePtr file) {
    return qorfits::haveColumn(file, "TIME") && qorfits::haveColumn(file, "L32TI") &&
           qorfits::haveColumn(file, "STATUS");
}

std::vector<int> findClockTables(qorfits::FilePtr file) {
    std::vector<int> numbers;
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found;
         found = qorfits::nextHDU(file, qorfits::binaryTable))
        if (isClockTable(file)) fits_get_hdu_num(qorfits::cfitsio(file), &numbers.emplace_back());
    if (numbers.empty()) throw std::runtime_error(qorfits::fileName(file) + " has no clock table");
    return numbers;
}

struct Reading {
    double time = 0, l32ti = 0;
    TimStatus status{};

    bool isUsable() const { return !isTimStatusIllegal(status.data()); }
};
using Readings = std::vector<Reading>;

/// Whether the table holds the reading already, as when packets come twice. Of several, the first
/// may be used: it lacks flag 0. A clock that began anew also shows counters that it had before,
/// but at other times; its readings are needed, so that no other times are taken for theirs.
bool isRepetition(const Reading& reading, const Reading& latest) {
    const TimStatus& status = reading.status;
    if (!status[0] || !status[3] || !status[4]) return false;
    const double ticksPerSecond = 64, counterRound = 4294967296;
    const double ticks = std::remainder(reading.l32ti - latest.l32ti, counterRound),
                 expected = ticksPerSecond * (reading.time - latest.time);
    // A counter that stood still comes with that of the latest row, which may have been rebuilt.
    return std::abs(ticks) <= ticksPerSecond ||
           std::abs(std::remainder(ticks - expected, counterRound)) <= ticksPerSecond;
}

/// The current table's rows without nulls and repetitions.
Readings readTable(qorfits::FilePtr file) {
    qorfits::convertColumns(file, {"TIME"}, "s");
    Reading reading;
    char status[32] = {};
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "TIME", reading.time);
    row.connectScalar(qorfits::readOnly, "L32TI", reading.l32ti);
    row.connectBits(qorfits::readOnly, "STATUS", status);
    Readings readings;
    std::optional<Reading> latest;  // that may be used
    qorfits::forEachRow(file, [&] {
        std::copy_n(status, reading.status.size(), reading.status.begin());
        if (std::isnan(reading.time) || std::isnan(reading.l32ti) ||
            isRepetition(reading, latest.value_or(reading)))
            return;
        if (reading.isUsable()) {
            // One wrong time would lead the search astray for many others.
            if (latest && reading.time < latest->time)
                throw std::runtime_error(qorfits::fileName(file) + ": TIME runs backwards in row " +
                                         std::to_string(qorfits::currentRow(file)) +
                                         " of the clock table");
            latest = reading;
        }
        readings.push_back(reading);
    });
    return readings;
}

/// Puts a newer table in the place of the rows whose time it covers. Only the times of usable rows
/// are sure to be right and to ascend; a table without any takes its place all the same.
void join(Readings& readings, const Readings& newer) {
    if (newer.empty()) return;
    const bool isAnyUsable = std::ranges::any_of(newer, &Reading::isUsable);
    const auto counts = [&](const Reading& reading) { return reading.isUsable() || !isAnyUsable; };
    const auto first = std::ranges::find_if(newer, counts);
    const auto last = std::ranges::find_if(newer.rbegin(), newer.rend(), counts);
    auto begin = readings.end();
    while (begin != readings.begin() && !(begin[-1].isUsable() && begin[-1].time < first->time))
        --begin;
    while (begin != readings.end() && begin->time < first->time) ++begin;
    const auto end = std::find_if(begin, readings.end(), [&](const Reading& reading) {
        return reading.isUsable() && reading.time > last->time;
    });
    readings.insert(readings.erase(begin, end), newer.begin(), newer.end());
}

/// Their times count from the date of the last one, at which the file stays.
Readings readAllTables(qorfits::FilePtr file, long long& rowCount) {
    const std::vector<int> tables = findClockTables(file);
    const qorfits::OpenFile newest(qorfits::fileName(file));
    qorfits::move(newest, tables.back());
    Readings readings;
    for (const int number : tables) {
        qorfits::move(file, number);
        Readings table = readTable(file);
        const double later =
            fitscalls::secondsBetween(fitscalls::readEpoch(qorfits::cfitsioForKeywords(file)),
                                      fitscalls::readEpoch(qorfits::cfitsioForKeywords(newest)));
        for (Reading& reading : table) reading.time -= later;
        join(readings, table);
        rowCount += qorfits::numRows(file);
    }
    return readings;
}
}  // namespace

void qormission::timfile::loadTimFile(const std::string& fileName, TimFileData& data) {
    loadTimFile(qorfits::OpenFile(fileName), data);
}

void qormission::timfile::loadTimFile(qorfits::FilePtr file, TimFileData& data) {
    data = {};
    Readings readings;
    if (qorfits::isPrimary(file)) {
        readings = readAllTables(file, data.rowCount);
    } else {
        readings = readTable(file);
        data.rowCount = qorfits::numRows(file);
    }
    for (const auto& [time, l32ti, status] : readings) {
        data.time.push_back(time);
        data.l32ti.push_back(l32ti);
        data.status.push_back(status);
    }
}

bool qormission::timfile::isTimStatusIllegal(const char* status) { return status[0] != 0; }

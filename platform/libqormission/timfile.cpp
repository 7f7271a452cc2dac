#include "timfile.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <stdexcept>

#include "fitscalls/times.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"

namespace {
using qormission::timfile::isTimStatusIllegal;
using qormission::timfile::secondsGained;
using qormission::timfile::TimStatus;

bool isClockTable(qorfits::FilePtr file) {
    return qorfits::haveColumn(file, "TIME") && qorfits::haveColumn(file, "L32TI") &&
           qorfits::haveColumn(file, "STATUS");
}

struct ClockTable {
    int number = 0;  ///< of its HDU
    fitscalls::Epoch epoch;
};

std::vector<ClockTable> findClockTables(qorfits::FilePtr file) {
    std::vector<ClockTable> tables;
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found;
         found = qorfits::nextHDU(file, qorfits::binaryTable))
        if (isClockTable(file))
            tables.push_back({qorfits::hduNumber(file),
                              fitscalls::readEpoch(qorfits::cfitsioForKeywords(file))});
    if (tables.empty()) throw std::runtime_error(qorfits::fileName(file) + " has no clock table");
    return tables;
}

struct Reading {
    double time = 0, l32ti = 0;
    TimStatus status{};
    int table = 0;  ///< the number of its HDU
    long long row = 0;

    bool isUsable() const { return !isTimStatusIllegal(status.data()); }
};
using Readings = std::vector<Reading>;

/// Whether the table holds the reading already, as when packets come twice. Of several, the first
/// may be used: it lacks flag 0. A clock that began anew also shows counters that it had before,
/// but at other times; its readings are needed, so that no other times are taken for theirs.
bool isRepetition(const Reading& reading, const Reading& latest) {
    const TimStatus& status = reading.status;
    if (!status[0] || !status[3] || !status[4]) return false;
    const double ticks = reading.l32ti - latest.l32ti;
    // A counter that stood still comes with that of the latest row, which may have been rebuilt.
    return std::abs(secondsGained(ticks, 0)) <= 1 ||
           std::abs(secondsGained(ticks, reading.time - latest.time)) <= 1;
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
    reading.table = qorfits::hduNumber(file);
    Readings readings;
    std::optional<Reading> latest;  // that may be used
    qorfits::forEachRow(file, [&] {
        std::copy_n(status, reading.status.size(), reading.status.begin());
        reading.row = qorfits::currentRow(file);
        if (std::isnan(reading.time) || std::isnan(reading.l32ti) ||
            isRepetition(reading, latest.value_or(reading)))
            return;
        if (reading.isUsable()) latest = reading;
        readings.push_back(reading);
    });
    return readings;
}

/// The end of the rows from begin on that lie outside a time. Single times may be wrong: as few as
/// possible stand on the wrong side.
template <typename Iterator, typename IsOutside>
Iterator endOfRowsOutside(Iterator begin, Iterator end, const IsOutside& isOutside) {
    Iterator found = begin;
    std::ptrdiff_t surplus = 0, highest = 0;
    for (; begin != end; ++begin) {
        if (!begin->isUsable()) continue;
        surplus += isOutside(begin->time) ? 1 : -1;
        if (surplus <= highest) continue;
        highest = surplus;
        found = std::next(begin);
    }
    return found;
}

/// Puts a newer table in the place of the rows whose time it covers. Only the times of usable rows
/// are sure to be right; a table without any takes its place all the same.
void join(Readings& readings, const Readings& newer) {
    if (newer.empty()) return;
    const bool isAnyUsable = std::ranges::any_of(newer, &Reading::isUsable);
    const auto counts = [&](const Reading& reading) { return reading.isUsable() || !isAnyUsable; };
    const double first = std::ranges::find_if(newer, counts)->time,
                 last = std::ranges::find_if(newer.rbegin(), newer.rend(), counts)->time;
    const auto isBefore = [&](double time) { return time < first; };
    const auto isBehind = [&](double time) { return time > last; };
    auto begin = endOfRowsOutside(readings.begin(), readings.end(), isBefore);
    while (begin != readings.end() && isBefore(begin->time)) ++begin;
    const auto end = endOfRowsOutside(readings.rbegin(), readings.rend(), isBehind).base();
    readings.insert(readings.erase(begin, std::max(begin, end)), newer.begin(), newer.end());
}

/// The readings of all clock tables. Their times count from the date of the last table, at which
/// the file stays.
Readings readAllTables(qorfits::FilePtr file, long long& rowCount) {
    const std::vector<ClockTable> tables = findClockTables(file);
    Readings readings;
    for (const auto& [number, epoch] : tables) {
        qorfits::move(file, number);
        Readings table = readTable(file);
        const double later = fitscalls::secondsBetween(epoch, tables.back().epoch);
        for (Reading& reading : table) reading.time -= later;
        join(readings, table);
        rowCount += qorfits::numRows(file);
    }
    return readings;
}

/// One wrong time would lead the search astray for many others.
void requireOrder(const Readings& readings, const std::string& fileName) {
    const Reading* latest = nullptr;  // that may be used
    for (const Reading& reading : readings) {
        if (!reading.isUsable()) continue;
        if (latest && reading.time < latest->time)
            throw std::runtime_error(fileName + "[" + std::to_string(reading.table - 1) +
                                     "]: TIME runs backwards in row " +
                                     std::to_string(reading.row) + " of the clock table");
        latest = &reading;
    }
}
}  // namespace

double qormission::timfile::secondsGained(double ticks, double seconds) {
    return std::remainder(ticks - ticksPerSecond * seconds, counterRound) / ticksPerSecond;
}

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
    requireOrder(readings, qorfits::fileName(file));
    for (const Reading& reading : readings) {
        data.time.push_back(reading.time);
        data.l32ti.push_back(reading.l32ti);
        data.status.push_back(reading.status);
    }
}

bool qormission::timfile::isTimStatusIllegal(const char* status) { return status[0] != 0; }

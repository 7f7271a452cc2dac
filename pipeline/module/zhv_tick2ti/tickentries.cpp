/*
 * Reads the tick table of a housekeeping file into one list of entries for each pixel, ordered by
 * time. readTicks() opens the file twice: checkFile() tests it and finds the table's number, then
 * readEntries() walks the rows by way of qorfits. sortTicks() drops entries without a finite time,
 * sorts, merges duplicates and deals the rest out by pixel. Failures leave as exceptions.
 */
#include "tickentries.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <tuple>

#include "cfaces/cfaces.h"
#include "libqorfits_1.0/openfile.h"
#include "libzwutils_2.7/inputfile.h"
#include "modulework/modulework.h"

using cfaces::Failure;
using modulework::formatted;
using zhvticks::TickEntry;

namespace {

const char* const name = "zhv_tick2ti";
const char* const extension = "ZHV_CDP_TICK";
// readEntries() picks these by index, so their order must match its connections; checkFile()
// insists on each of them.
const char* const columns[] = {"S_TIME", "TI", "TICK", "TICK2TI", "PIXEL", "TIME_QUALITY"};

/// Says what is wrong with the file, and returns the number of its table.
int checkFile(const std::string& path) {
    zwutils::InputFile file(path);
    if (file.status)
        throw Failure(file.status,
                      formatted("tick_hk_file '%s' open failed (%d)", path.c_str(), file.status));
    zhvticks::selectTable(file.handle);
    zwutils::countRows(file);
    if (file.status)
        throw Failure(file.status, formatted("fits_read_key('NAXIS2') failed (%d)", file.status));
    for (const char* column : columns)
        if (fitscalls::findColumn(file.handle, column) == 0)
            throw Failure(COL_NOT_FOUND,
                          formatted("fits_get_colnum '%s' failed (%d)", column, COL_NOT_FOUND));
    int number = 0;
    return fits_get_hdu_num(file.handle, &number);
}

std::vector<TickEntry> readEntries(qorfits::FilePtr table) {
    constexpr int worstQuality = 9;
    TickEntry entry{};
    std::array<char, 4> isNull{};
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, columns[0], entry.time);
    row.connectScalar(qorfits::readOnly, columns[1], entry.ti, &isNull[0]);
    row.connectScalar(qorfits::readOnly, columns[2], entry.tick, &isNull[1]);
    row.connectScalar(qorfits::readOnly, columns[3], entry.offset, &isNull[2]);
    row.connectScalar(qorfits::readOnly, columns[4], entry.pixel, &isNull[3]);
    row.connectScalar(qorfits::readOnly, columns[5], entry.quality, qorfits::ifNull(worstQuality));
    std::vector<TickEntry> entries;
    for (qorfits::firstRow(table); qorfits::readOK(table); qorfits::nextRow(table)) {
        try {
            qorfits::readRow(table);
        } catch (const std::exception& error) {
            throw Failure(-1, formatted("fits_read_col() failed at irow=%lld\n    %s",
                                        qorfits::currentRow(table), error.what()));
        }
        // A row with a null TI, TICK, TICK2TI or PIXEL is skipped before its pixel is judged; a
        // null quality merely counts as 9.
        if (std::ranges::count(isNull, 0) != std::ssize(isNull)) continue;
        // The pixel later indexes arrays of fixed size without another check.
        if (entry.pixel < 0 || entry.pixel >= zhvticks::pixels)
            throw Failure(-1, formatted("invalid value of PIXEL=%d", entry.pixel));
        entries.push_back(entry);
    }
    return entries;
}

bool isSameMoment(const TickEntry& a, const TickEntry& b) {
    return a.time == b.time && a.ti == b.ti && a.pixel == b.pixel;
}

// Compares each entry with the last one kept, so the list must be sorted. The lower grade wins,
// and on a tie the earlier entry stays: grades 5, 2, 2 with offsets 7, 8, 9 leave offset 8.
int removeDuplicates(std::vector<TickEntry>& entries) {
    std::vector<TickEntry> kept;
    for (const TickEntry& entry : entries) {
        if (kept.empty() || !isSameMoment(kept.back(), entry))
            kept.push_back(entry);
        else if (entry.grade() < kept.back().grade())
            kept.back() = entry;
    }
    const int removed = entries.size() - kept.size();
    entries = std::move(kept);
    return removed;
}

/// Returns how many were changed.
int steadyOffsets(std::vector<TickEntry>& entries) {
    constexpr int lastGoodGrade = 3, closeBy = 2;
    std::array<const TickEntry*, zhvticks::pixels> first{};
    int changed = 0;
    for (TickEntry& entry : entries) {
        if (!first[entry.pixel]) first[entry.pixel] = &entry;
        // The pixel's first entry sets the usual offset. If that is 100, a later 102 of grade 5
        // becomes 100, but 103 is too far off to change, and 101 of grade 3 keeps its value.
        const std::int64_t usual = first[entry.pixel]->offset, difference = entry.offset - usual;
        if (entry.grade() <= lastGoodGrade || difference == 0 || std::abs(difference) > closeBy)
            continue;
        entry.offset = usual;
        ++changed;
    }
    return changed;
}

void print(const std::vector<TickEntry>& entries) {
    std::puts("S_TIME TI PIXEL TIME_QUALITY TICK2TI");
    for (const TickEntry& entry : entries)
        std::printf("%.3f %11u %2d %2d %d\n", entry.time, entry.ti, entry.pixel, entry.quality,
                    entry.offset);
    std::puts("");
}

}  // namespace

void zhvticks::selectTable(fitsfile* file) {
    int number = 0, status = 0;
    fits_get_hdu_num(file, &number);
    // Moves only from the primary HDU; a file opened at another one is taken to be at its table
    // already.
    if (number == 1) fitscalls::moveToTable(file, extension, &status);
    if (status)
        throw Failure(status, formatted("fits_movnam_hdu('%s') failed (%d)", extension, status));
}

zhvticks::TickTable zhvticks::sortTicks(std::vector<TickEntry> entries) {
    // NaN has no place in an order and would make the sort's comparison invalid, so this must come
    // first.
    std::erase_if(entries, [](const TickEntry& entry) { return !std::isfinite(entry.time); });
    std::printf("   ntk=%zu, sorting ...", entries.size());
    std::ranges::stable_sort(entries, {}, [](const TickEntry& entry) {
        return std::tuple(entry.time, entry.pixel, entry.offset);
    });
    std::puts(" done");
    if (const int removed = removeDuplicates(entries); removed > 0) {
        std::fprintf(stderr, "%s: WARNING: %d duplicated lines are found, deleted\n", name,
                     removed);
        // Offsets are steadied only in a table that had duplicates; otherwise they stay as read.
        if (const int changed = steadyOffsets(entries); changed > 0)
            std::fprintf(stderr, "%s: WARNING: TICK2TI is fixed for %d lines\n", name, changed);
        print(entries);
    }
    TickTable table;
    // Dealing out in sorted order leaves each pixel's list ordered by time, which the binary
    // searches of findNeighbours() rely on.
    for (const TickEntry& entry : entries) table[entry.pixel].push_back(entry);
    return table;
}

zhvticks::TickTable zhvticks::readTicks(const std::string& path) {
    std::printf("%s: reading '%s[%s]' ...\n", name, path.c_str(), extension);
    const int hdu = checkFile(path);
    const qorfits::OpenFile file(path);
    // The second opening must be set to the table that the first one found, and S_TIME's unit
    // dealt with, before rows are read.
    qorfits::move(file, hdu);
    qorfits::convertColumns(file, {columns[0]}, "s");
    return sortTicks(readEntries(file));
}

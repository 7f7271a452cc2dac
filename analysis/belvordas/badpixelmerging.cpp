/*
 * Appends the entries of a source map to a destination map, pixel by pixel, and sorts each pixel's
 * list. The three update functions differ only in the small function they hand to merge, which
 * turns one source cell into its entries. Sorting is a separate step, since appending leaves the
 * entries in the order of the merges.
 */
#include <algorithm>
#include <compare>

#include "badpixels.h"
#include "lists.h"
#include "reports/reports.h"

namespace {

constexpr std::int16_t disabledFlag = 2;

/// Appends for each pixel what give hands on.
template <typename Cell, typename Give>
int merge(const char* routine, Cell (*from)[DETECTOR_SIZE], BadPixExtMap to, Give give) {
    // A failure ends the loops midway, and what was appended before it stays in the destination.
    return reports::statusOf(routine, [&] {
        for (int x = 0; x < DETECTOR_SIZE; ++x)
            for (int y = 0; y < DETECTOR_SIZE; ++y)
                give(from[x][y], [&](const BadPixExtEntry& entry) {
                    if (!belvordas::append(to[x][y].entries, to[x][y].count, entry))
                        throw reports::Failure(4).line("%s: memory allocation failure.\n", routine);
                });
    });
}

}  // namespace

int UpdateBPExtWithBadPixData(BadPixFileMap src, BadPixExtMap dst, double tstop) {
    return merge("UpdateBPExtWithBadPixData", src, dst, [&](const BadPixFileCell& cell, auto add) {
        // A cell that the reader left empty has badflag 0 and adds nothing.
        if (cell.badflag > 0) add({cell.time, tstop, cell.badflag});
    });
}

int UpdateBPExtWithDisPixData(DisPixMap src, BadPixExtMap dst) {
    return merge("UpdateBPExtWithDisPixData", src, dst, [](const DisPixCell& cell, auto add) {
        for (int i = 0; i < cell.count; ++i)
            add({cell.intervals[i].start, cell.intervals[i].stop, disabledFlag});
    });
}

int UpdateBPExtWithBadPixExtData(BadPixExtMap src, BadPixExtMap dst) {
    // add gets a temporary copy, since append may move the list with realloc while a reference
    // would still point into the old one.
    return merge("UpdateBPExtWithBadPixExtData", src, dst, [](const BadPixExtCell& cell, auto add) {
        // The count is taken once: both maps may be the same.
        for (int i = 0, count = cell.count; i < count; ++i) add(BadPixExtEntry(cell.entries[i]));
    });
}

int CompareBPInfo(const BadPixExtEntry* a, const BadPixExtEntry* b) {
    if (a->badflag != b->badflag) return a->badflag > b->badflag ? 1 : -1;
    return a->time > b->time ? 1 : a->time < b->time ? -1 : 0;
}

void SortBadPixExtData(BadPixExtMap map) {
    for (int x = 0; x < DETECTOR_SIZE; ++x)
        for (int y = 0; y < DETECTOR_SIZE; ++y)
            std::stable_sort(map[x][y].entries, map[x][y].entries + map[x][y].count,
                             [](const BadPixExtEntry& a, const BadPixExtEntry& b) {
                                 // Entries alike in flag and time keep the order in which they
                                 // were merged, whatever their stop times.
                                 return CompareBPInfo(&a, &b) < 0;
                             });
}

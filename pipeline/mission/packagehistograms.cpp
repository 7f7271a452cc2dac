/*
 * Draws random numbers that follow a histogram of the HBOOK package, given its number. The first
 * HrndmB call for a number reads the histogram and makes a sampling table, which stays in entries
 * for later calls. Changes to the histogram therefore show only after HrndmB_free.
 */
#include <array>
#include <cstdio>
#include <map>
#include <memory>
#include <vector>

#include "hrndm.h"
#include "norvrandom.h"
#include "pravkel.h"

namespace {

constexpr double failed = -9999;

struct FreeTable {
    void operator()(sampling_table* table) const { Hrndm1_free(table); }
    void operator()(sampling_table_2d* table) const { Hrndm2_free(table); }
};
using Row = std::unique_ptr<sampling_table, FreeTable>;
using Grid = std::unique_ptr<sampling_table_2d, FreeTable>;

/// What a histogram of the package was made into: one of both.
struct Entry {
    Row row;
    Grid grid;
};

std::map<int, Entry> entries;

// The zeros matter: sizes that hgive_ doesn't set lead to the message about a NULL histogram.
struct Limits {
    int nx = 0, ny = 0;
    float xmin = 0, xmax = 0, ymin = 0, ymax = 0;
};

Limits limitsOf(int id) {
    std::array<char, 80> title;
    title.fill(' ');
    Limits limits;
    int words = 0, address = 0;
    // Fortran takes arguments by address and the length of a string as a hidden last one. Title,
    // words and address only fill their places.
    hgive_(&id, title.data(), &limits.nx, &limits.xmin, &limits.xmax, &limits.ny, &limits.ymin,
           &limits.ymax, &words, &address, title.size());
    return limits;
}

std::vector<float> contentsOf(int id, std::size_t size) {
    std::vector<float> contents(size);
    const int number = 0;
    hunpak_(&id, contents.data(), "HIST", &number, 4);
    return contents;
}

Row makeRow(int id, const Limits& limits) {
    // nx channels have nx + 1 edges. hix_ gives the lower edge of channels 1 to nx, and the last
    // element keeps xmax, so channels of unequal width work too.
    std::vector<float> edges(limits.nx + 1, limits.xmax);
    for (int channel = 1; channel <= limits.nx; ++channel) hix_(&id, &channel, &edges[channel - 1]);
    return Row(Hrndm1_init(limits.nx, edges.data(), contentsOf(id, limits.nx).data(), 256));
}

Grid makeGrid(int id, const Limits& limits) {
    // Widened before the product, which could overflow an int.
    const auto contents = contentsOf(id, std::size_t(limits.nx) * limits.ny);
    return Grid(Hrndm2_init(contents.data(), limits.nx, limits.ny, limits.xmin, limits.xmax,
                            limits.ymin, limits.ymax));
}

/// Null after a message.
const Entry* makeEntry(int id) {
    const Limits limits = limitsOf(id);
    Entry entry;
    // Tested first, because a two-dimensional histogram has nx above 0 as well.
    if (limits.ny > 0 && limits.nx > 0) {
        entry.grid = makeGrid(id, limits);
        if (entry.grid == nullptr) std::printf("HrndmB: Error in Hrndm2_init\n");
    } else if (limits.nx > 0) {
        entry.row = makeRow(id, limits);
        if (entry.row == nullptr) std::printf("HrndmB: Error in Hrndm1_init\n");
    } else {
        std::printf("HrndmB: HID=%d is NULL histogram\n", id);
    }
    // Nothing is stored after a failure, so the next call tries again.
    if (entry.row == nullptr && entry.grid == nullptr) return nullptr;
    // Map elements stay where they are, so the pointer holds until the entry is erased.
    return &(entries[id] = std::move(entry));
}

}  // namespace

double HrndmB(int id, double* x, double* y) {
    const auto known = entries.find(id);
    const Entry* entry = known != entries.end() ? &known->second : makeEntry(id);
    if (entry == nullptr) return failed;
    // One dimension takes one random number and leaves x and y alone.
    if (entry->row != nullptr) return Hrndm1(entry->row.get(), norv_drndts());
    std::array<double, 2> place;
    norv_drndtsn(place.size(), place.data());
    Hrndm2(place.data(), entry->grid.get());
    *x = place[0];
    *y = place[1];
    return 0;
}

int HrndmB_free(int id) {
    entries.erase(id);
    return 0;
}

#pragma once

#include <fitsio.h>

#include <memory>
#include <string>
#include <vector>

#include "diskfile.h"

namespace qorfits {

/// The heap behind the rows of a table: the elements of its lists, as the file's own bytes. It is
/// read and extended in large stretches. Offsets count from its start.
class Heap {
public:
    /// Starts anew on the table that the handle is on; a heap that waits aside goes on with it.
    void attach(fitsfile* table, std::string where);

    long long size() const { return size_; }
    /// The bytes of a cell, valid until the next call. They must lie within the heap.
    const unsigned char* read(int column, long long offset, long long size) {
        const Stretch& stretch = stretches_[followed_[column]];
        return stretch.holds(offset, size) ? stretch.at(offset) : find(column, offset, size);
    }
    /// Room for a new cell at the end, valid until the next call.
    unsigned char* append(long long size);
    void rewrite(long long offset, const unsigned char* bytes, long long size);
    void writeBack();

    // Rows can only be appended at speed with no heap behind them, so it may wait in a nameless
    // file beside the path. The table then has none.
    bool isAside() const { return aside_ != nullptr; }
    void putAside(const std::string& path);
    void putBack();

private:
    /// Bytes held of the heap. Cells lie there row by row or column by column, so a column follows
    /// any stretch that has its cells, and starts its own when there is none.
    struct Stretch {
        long long begin = 0;
        long long ahead = 0;  ///< what was read at the last step; it doubles with steady progress
        std::vector<unsigned char> bytes;

        long long end() const { return begin + static_cast<long long>(bytes.size()); }
        bool holds(long long offset, long long size) const {
            return offset >= begin && offset + size <= end();
        }
        bool leadsTo(long long offset) const { return offset >= begin && offset <= end() + ahead; }
        const unsigned char* at(long long offset) const { return bytes.data() + (offset - begin); }
    };

    const unsigned char* find(int column, long long offset, long long size);
    void load(Stretch& stretch, long long offset, long long size);
    void transfer(bool write, long long offset, unsigned char* bytes, long long size);
    void makeRoom();
    void cutOff();

    fitsfile* table_ = nullptr;
    std::string where_;
    std::unique_ptr<DiskFile> aside_;
    long long size_ = 0;
    std::vector<Stretch> stretches_;   // one for each column
    std::vector<int> followed_;        // by each column: the index of a stretch
    std::vector<unsigned char> tail_;  // the end of the heap, not yet written
};

}  // namespace qorfits

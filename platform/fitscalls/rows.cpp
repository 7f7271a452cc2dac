#include "rows.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

#include "cfitsiostate/cfitsiostate.h"

namespace fitscalls {
namespace {

/// What is held of the new rows. With rows in another order than the file's, each block may read
/// all of the file, so that there should be few.
constexpr long long orderedBytes = 1 << 20, mixedBytes = 1 << 25;
/// What is read at once, with the rows in between that aren't wanted: they take less time than
/// another call, up to a gap that is so wide.
constexpr long long stretchBytes = 1 << 18, gapBytes = 1 << 13;

/// Rows that follow each other in the file and in the block.
struct Run {
    long long row, place;  ///< of the first one; the place counts from 0
    long long count = 1;

    long long end() const { return row + count; }
};

class BlockReader {
public:
    BlockReader(fitsfile* table, long long width)
        : table_(table),
          width_(width),
          stretchRows_(std::max(stretchBytes / width, 1LL)),
          gapRows_(gapBytes / width) {}

    /// Puts the rows one behind the other.
    void read(std::span<const long long> rows, unsigned char* bytes, int* status) {
        findRuns(rows);
        for (auto first = runs_.begin(); first != runs_.end() && *status == 0;) {
            const long long start = first->row;
            const auto [next, stop] = endOfStretch(first);
            const long long size = (stop - start) * width_;
            if (std::ssize(stretch_) < size) stretch_.resize(size);  // filling it takes time
            fits_read_tblbytes(table_, start, 1, size, stretch_.data(), status);
            for (; first != next; ++first)
                std::memcpy(bytes + first->place * width_, &stretch_[(first->row - start) * width_],
                            first->count * width_);
        }
    }

private:
    using Place = std::vector<Run>::const_iterator;

    /// In the file's order.
    void findRuns(std::span<const long long> rows) {
        runs_.clear();
        for (std::size_t i = 0; i < rows.size(); ++i)
            if (!runs_.empty() && rows[i] == runs_.back().end() &&
                runs_.back().count < stretchRows_)
                ++runs_.back().count;
            else
                runs_.push_back({rows[i], static_cast<long long>(i)});
        if (!std::ranges::is_sorted(runs_, {}, &Run::row)) std::ranges::sort(runs_, {}, &Run::row);
    }

    /// The run behind it, and the row behind its last one.
    std::pair<Place, long long> endOfStretch(Place first) const {
        long long stop = first->end();
        Place next = first + 1;
        for (; next != runs_.end() && next->row - stop <= gapRows_ &&
               next->end() - first->row <= stretchRows_;
             ++next)
            stop = std::max(stop, next->end());
        return {next, stop};
    }

    fitsfile* const table_;
    const long long width_, stretchRows_, gapRows_;
    std::vector<Run> runs_;  ///< of the current block
    std::vector<unsigned char> stretch_;
};

}  // namespace

int copyRows(fitsfile* from, std::span<const long long> rows, fitsfile* to, long long firstRow,
             int* status) {
    int columns = 0;
    fits_get_num_cols(from, &columns, status);  // returns to the table if need be
    if (*status || rows.empty()) return *status;
    const long long width = cfitsiostate::rowLength(from);
    if (width == 0) return *status;
    const long long most = std::ranges::is_sorted(rows) ? orderedBytes : mixedBytes;
    const std::size_t blockRows = std::min<std::size_t>(std::max(most / width, 1LL), rows.size());
    std::vector<unsigned char> bytes(blockRows * width);
    BlockReader reader(from, width);
    for (std::size_t done = 0; done < rows.size() && *status == 0; done += blockRows) {
        const auto block = rows.subspan(done, std::min(blockRows, rows.size() - done));
        reader.read(block, bytes.data(), status);
        fits_write_tblbytes(to, firstRow + static_cast<long long>(done), 1,
                            std::ssize(block) * width, bytes.data(), status);
    }
    return *status;
}

}  // namespace fitscalls

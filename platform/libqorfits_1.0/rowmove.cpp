/*
 * Widens a table's rows in place, working from the back of the file to the front so that nothing
 * is overwritten before it has been read. keptSpans works out which bytes of a row survive and
 * where they go; moveTable then shifts the following HDUs, the heap, the rows and finally writes
 * the header. This relies on no part moving towards the start of the file.
 */
#include "rowmove.h"

#include <algorithm>
#include <cstring>

namespace qorfits {
namespace {

constexpr long long blockSize = 2880;
constexpr long long chunkBytes = 1 << 20;

/// The places overlap, so the last bytes go first.
void moveUp(DiskFile& file, long long from, long long to, long long count) {
    if (from == to) return;
    std::vector<char> buffer(std::min(count, chunkBytes));
    while (count > 0) {
        const long long part = std::min(count, chunkBytes);
        // Once reduced, count is also the offset of this part: of 2.5 MiB, the parts start at 1.5,
        // 0.5 and 0 MiB.
        count -= part;
        file.read(from + count, buffer.data(), part);
        file.write(to + count, buffer.data(), part);
    }
}

void moveRows(DiskFile& file, const TableMove& move, long long newData) {
    const long long chunk = std::max(1LL, chunkBytes / move.newLength);
    // wanted starts as zeros, and the spans lie at the same places in each row, so the bytes of
    // new columns stay zero even when the buffer is used again.
    std::vector<char> old(chunk * move.oldLength), wanted(chunk * move.newLength);
    for (long long end = move.rows; end > 0;) {
        const long long begin = std::max(0LL, end - chunk);
        file.read(move.data + begin * move.oldLength, old.data(), (end - begin) * move.oldLength);
        const char* source = old.data();
        char* target = wanted.data();
        for (long long row = begin; row < end; ++row) {
            for (const Span& span : move.spans)
                std::memcpy(target + span.to, source + span.from, span.length);
            source += move.oldLength;
            target += move.newLength;
        }
        file.write(newData + begin * move.newLength, wanted.data(), (end - begin) * move.newLength);
        end = begin;
    }
}

}  // namespace

std::vector<Span> keptSpans(const TableLayout& old, const TableLayout& wanted,
                            const std::vector<int>& origins) {
    std::vector<Span> spans;
    for (size_t i = 0; i < origins.size(); ++i) {
        if (origins[i] < 0) continue;
        const ColumnLayout& source = old.columns[origins[i]];
        const long long to = wanted.columns[i].offset;
        Span* last = spans.empty() ? nullptr : &spans.back();
        // Columns that stay neighbours share one copy. With sizes 4 and 8, a new 2-byte column
        // between them gives the spans 0 to 0 and 4 to 6; one behind them leaves a single span of
        // 12 bytes.
        if (last && last->from + last->length == source.offset && last->to + last->length == to)
            last->length += source.size;
        else
            spans.push_back({source.offset, to, source.size});
    }
    return spans;
}

void moveTable(DiskFile& file, const TableMove& move, const std::string& newHeader) {
    const auto headerSize = static_cast<long long>(newHeader.size());
    const long long newData = move.header + headerSize;
    const long long newExtra = newData + move.rows * move.newLength;
    const long long used = newExtra + move.extra;
    // Rounded up to whole blocks: 3000 bytes of data take 5760, of which the last 2760 are fill.
    const long long newEnd = newData + (used - newData + blockSize - 1) / blockSize * blockSize;
    moveUp(file, move.end, newEnd, std::max(0LL, file.size() - move.end));
    moveUp(file, move.data + move.rows * move.oldLength, newExtra, move.extra);
    const std::string fill(newEnd - used, '\0');
    file.write(used, fill.data(), newEnd - used);
    moveRows(file, move, newData);
    // Last, because a longer header covers the place where the first rows were.
    file.write(move.header, newHeader.data(), headerSize);
}

}  // namespace qorfits

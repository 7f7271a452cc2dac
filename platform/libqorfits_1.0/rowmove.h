/// Makes rows longer within their file.
#pragma once

#include <string>
#include <vector>

#include "diskfile.h"
#include "layout.h"

namespace qorfits {

/// Bytes that a row keeps, and where.
struct Span {
    long long from = 0, to = 0, length = 0;
};

/// The spans of a row whose columns move from one layout to the other; origins has each new
/// column's index in the old one, or -1.
std::vector<Span> keptSpans(const TableLayout& old, const TableLayout& wanted,
                            const std::vector<int>& origins);

struct TableMove {
    long long header = 0;  ///< offset of the HDU, bytes from the start of the file
    long long data = 0;    ///< offset of its rows
    long long end = 0;     ///< offset of the next HDU
    long long rows = 0;
    long long oldLength = 0, newLength = 0;  ///< of a row, bytes
    long long extra = 0;                     ///< bytes behind the rows: the heap
    std::vector<Span> spans;
};

/// Rewrites the table with a new header, whole blocks and at least as long as the old one, and
/// longer rows. What lies behind it moves along.
void moveTable(DiskFile& file, const TableMove& move, const std::string& newHeader);

}  // namespace qorfits

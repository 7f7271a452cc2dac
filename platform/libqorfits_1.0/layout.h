/// Where and how a table keeps its columns.
#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#include "conversion.h"

namespace qorfits {

struct ColumnLayout {
    std::string name;
    CellFormat format;
    long long offset = 0;  ///< of the cell in its row, bytes
    long long size = 0;    ///< of the cell, bytes; of a variable-length one, its descriptor's
    long long repeat = 1;  ///< elements as TFORM counts them: bits singly, characters too
    bool variable = false;
};

struct TableLayout {
    std::vector<ColumnLayout> columns;
    long long rowLength = 0;

    /// The column's index, or -1. A name in the same letters wins over one that differs in their
    /// case.
    int find(const std::string& column) const;
};

/// The layout of the binary table that the handle is on.
TableLayout readLayout(fitsfile* table);

}  // namespace qorfits

#include <algorithm>

#include "errors.h"
#include "file.h"

namespace qorfits {

long long numRows(FilePtr file) { return opened(file).rows(); }

void firstRow(FilePtr file) { opened(file).goTo(1); }

void nextRow(FilePtr file) {
    QorFitsFile& table = opened(file);
    // Never past the place where the next row would be appended, so that no gap can arise.
    table.goTo(std::min(table.row(), table.rows()) + 1);
}

void lastRow(FilePtr file) {
    QorFitsFile& table = opened(file);
    table.goTo(std::max(1LL, table.rows()));
}

void gotoRow(FilePtr file, long long row) {
    QorFitsFile& table = opened(file);
    // Only a table that can grow has a place behind its last row.
    if (row < 1 || row > table.rows() + table.isWritable())
        fail("there is no row " + std::to_string(row) + " in " + table.where());
    table.goTo(row);
}

long long currentRow(FilePtr file) { return opened(file).row(); }

bool atLastRow(FilePtr file) { return opened(file).row() == opened(file).rows(); }

bool readOK(FilePtr file) { return opened(file).row() <= opened(file).rows(); }

void readRow(FilePtr file) { opened(file).readRow(); }

bool readRowAt(FilePtr file, long long row) {
    QorFitsFile& table = opened(file);
    table.goTo(std::min(row, table.rows() + 1));
    return table.readRow();
}

void writeRow(FilePtr file) { opened(file).writeRow(); }

void removeAllRows(FilePtr file) {
    QorFitsFile& table = opened(file);
    const long long rows = table.rows();
    int status = 0;
    if (rows > 0) fits_delete_rows(table.toChange(), 1, rows, &status);
    check(status, "removing the rows of " + table.where());
    table.goTo(1);
}

void enableBufferPadding(FilePtr file) {
    opened(file);  // every table grows in large steps, announced or not
}

}  // namespace qorfits

/// Chosen rows of a table.
#pragma once

#include <fitsio.h>

#include <span>

namespace fitscalls {

/// Copies rows of one table, by their numbers, to firstRow and the following of another that has
/// the same columns; it grows where it ends. The rows may come in any order, which takes longer
/// than the file's. Where they rise and none moves down, both may be the same table. Lists stay
/// behind: copyLists brings them.
int copyRows(fitsfile* from, std::span<const long long> rows, fitsfile* to, long long firstRow,
             int* status);

}  // namespace fitscalls

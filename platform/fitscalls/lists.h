/// Cells of variable length, which lie behind a table's rows.
#pragma once

#include <fitsio.h>

namespace fitscalls {

/// For a table whose rows were copied as bytes from another, all or some of them: brings the lists
/// of these rows after them. The copy must be the last HDU of its file, and have none yet. Fails
/// with BAD_HEAP_PTR, before it writes, where a cell points beyond the lists that there are.
int copyLists(fitsfile* from, fitsfile* copy, int* status);

/// Must precede the deletion of rows, as CFITSIO crashes where a cell points beyond the lists that
/// there are. Fails with BAD_HEAP_PTR then. The table must be open for writing.
int requireListsWithin(fitsfile* table, int* status);

}  // namespace fitscalls

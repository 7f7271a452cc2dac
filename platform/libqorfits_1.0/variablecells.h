/// Cells that vary in length: the row holds a descriptor, the elements lie in the heap behind the
/// rows.
#pragma once

#include "bindings.h"
#include "heap.h"

namespace qorfits {

// The descriptor is the cell's place in the row's bytes. Both throw a Misfit.
void readVariableCell(const Link& link, Heap& heap, const unsigned char* descriptor);
void writeVariableCell(const Link& link, Heap& heap, unsigned char* descriptor);

/// The longest cell of each column in the table that the handle is on; 0 for fixed-length columns.
std::vector<long long> longestCells(fitsfile* table, const std::string& where);

}  // namespace qorfits

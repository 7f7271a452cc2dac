/// Cells that vary in length: the row holds a descriptor, the elements lie in the heap behind the
/// rows.
#pragma once

#include "bindings.h"

namespace qorfits {

void readVariableCell(const Link& link, fitsfile* table, const unsigned char* descriptor);
/// The file must hold the row already. The descriptor of the row's bytes is brought up to date.
void writeVariableCell(const Link& link, fitsfile* table, long long row, unsigned char* descriptor);

}  // namespace qorfits

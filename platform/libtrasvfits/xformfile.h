/// Files that hold a transform.
#pragma once

#include "trasv.h"

#pragma GCC visibility push(default)
extern "C" {

/// Writes a table COMBOXFORM with one row: the matrix ROT (row by row) and SHIFT (x, y). A leading
/// "!" or the clobber setting replaces an old file. Returns 0, or 1 after a message through the
/// parameter library's error hook.
int writeComboXform(const COMBOXFORM* combo, const char* filename);
}
#pragma GCC visibility pop

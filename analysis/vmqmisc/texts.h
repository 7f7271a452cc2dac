#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The place of a value among the first n of a list, or -1.
int UVecMatch(int value, const int* vec, unsigned n);

/// The present date into the caller's buffer: 1999-12-31T23:59:59, UTC.
void GetGMTDateTime(char* buf);
}
#pragma GCC visibility pop

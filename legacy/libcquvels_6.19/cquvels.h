/// Routines of the older tools' utility library for callers with zero-terminated texts. A null
/// pointer does nothing.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Lines are cut at 1023 characters.
void c_fcecho(const char* message);
void c_fcerr(const char* message);

/// name has room for 41 bytes. Returns 0, or 1 for a null pointer.
int c_gtaskn(char* name);
void c_ptaskn(const char* name);
/// Clears the white space at the end of count bytes, but never the first byte.
void c_trimstr(char* text, int count);
}
#pragma GCC visibility pop

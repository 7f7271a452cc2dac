/// Routines of the older tools' utility library for callers with zero-terminated texts. A null
/// pointer does nothing.
#pragma once

#include <fitsio.h>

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

/// Copies the whole name and tells the extension that it selects: 0 for the primary one, -99 when
/// it tells none. Does nothing when status isn't 0; returns it.
int c_fcpars(const char* name, char* copy, int* extension, int* status);
/// The same for padded texts, with their lengths.
void fcpars_(const char* name, char* copy, int* extension, int* status, int nameLength,
             int copyRoom);

/// Writes task and time into the file's history. Returns the FITS library's status; a failure is
/// also written to the error stream.
int c_timestamp(fitsfile* file);
}
#pragma GCC visibility pop

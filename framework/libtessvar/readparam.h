/// Parameters for tools that can't go on without them: a failed call doesn't return. libtessvar
/// jumps back to a point that the tool has saved, libquintrel ends the process; a program links one
/// of the two.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Fills a buffer of size bytes; a longer value is cut.
void read_string_param(const char* name, char* buffer, int size);
double read_double_param(const char* name);
int read_int_param(const char* name);
/// 0 or 1.
int read_boolean_param(const char* name);

// The value is saved with the parameter file.
void write_int_param(const char* name, int value);
void write_double_param(const char* name, double value);
}
#pragma GCC visibility pop

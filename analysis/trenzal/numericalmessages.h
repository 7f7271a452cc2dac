/// Messages and machine constants of the published numerical routines. Names that end in an
/// underscore take all arguments by address.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Prints an error's library, routine, message, number and level; nothing for a level below 1. The
/// texts' lengths stand behind.
void xermsg_(const char* library, const char* routine, const char* message, const int* error,
             const int* level, int libraryLength, int routineLength, int messageLength);

/// 1 and 2: the smallest and the largest number; 3 and 4: the smallest and the largest relative
/// spacing; 5: log10(2).
double D1mach(int i);
double d1mach_(const int* i);
}
#pragma GCC visibility pop

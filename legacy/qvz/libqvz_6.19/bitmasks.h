/// Selection of events by the bits of their word.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// A mask is a line such as "EVENT == b1X0 & EVENT < b010"; X stands for any bit.

/// The lines of a file. status is 1 when there are none.
void rstringfile_(const char* file, int* count, char* lines, int* status, int fileLength,
                  int lineLength);
/// Splits the masks into one pattern for each run of bits that aren't X, whose places the lines
/// take; all arrays have room for 500. For each pattern: the comparison (1 ==, 4 <=, 5 >=; 0 for
/// none), the X before its bits, the bits, the X behind them, and the number that they are.
/// Alternatives and parentheses can't be used; status is 1 then. Masks of different lengths end the
/// program.
void bitmasksort_(int* count, int* comparisons, int* leading, int* digits, int* trailing,
                  int* values, char* lines, const char* column, int* status, int lineLength,
                  int columnLength);
/// Only splits lines that hold nothing but bits, with their comparisons.
void bitmaskexpand_(int* count, char* lines, int* comparisons, int lineLength);
}
#pragma GCC visibility pop

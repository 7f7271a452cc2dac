/// Reads files of numbers and plots their columns, as asked by commands.
///
/// A JQM file is text. Its rows hold the same count of numbers, or "no" where there is none; other
/// lines are commands for the plotter that say how the plot looks. "!" begins a comment.
///
///     ylabel Counts/s
///     log x
///     errors 2
///     1.0  5.2  0.4
///     2.0  no   no
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Reads the file, or one whose name it asks for when that is blank. data gets column after column:
/// columnLength values each, of which rowCount count. errorFlags (one a column) are 0; commands
/// gets the plotter's lines. status is 0, 1 after an error, which was told, or -1 when no file was
/// named.
void rdjqm_(const int* flag, const int* flag2, char* file, float* data, const int* dataRoom,
            int* errorFlags, const int* columnRoom, int* columnLength, int* rowCount,
            int* columnCount, char* commands, const int* commandRoom, int* commandCount,
            int* status, int fileRoom, int commandLength);

/// Plots the first column against the others. A column's errorFlag of 1 says that the next column
/// holds its errors. Carries out the commands, then those of the user, until he leaves: status is
/// then 0, or -1 when he wants new data.
void vkb_(const float* data, const int* errorFlags, const int* columnLength, const int* rowCount,
          const int* columnCount, const char* commands, const int* commandCount, int* status,
          int commandLength);
}
#pragma GCC visibility pop

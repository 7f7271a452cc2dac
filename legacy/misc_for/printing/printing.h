/// Lines of listings, which go to the terminal or to a text file, and texts for them.
#pragma once

#pragma GCC visibility push(default)

/// The lines that pgfout_ wrote to the terminal since it last asked.
struct PageCount {
    int lines;
};
/// Room that listing tools share; the library itself doesn't use it.
struct PageStart {
    int values[2];
};
extern "C" {
__attribute__((weak)) PageCount pgfcount_;
__attribute__((weak)) PageStart pgfini_;

/// A line for the terminal and the log when toUnit is 0, and else for the unit's text file.
void fprint_(const int* unit, const int* toUnit, const char* line, int length);
/// The same. With a negative unit, each page of the terminal ends with the question whether to go
/// on, the parameter "more". mustStop is 1 after a no, the parameter library's status when it can't
/// ask, and 0 after a yes; without a question it stays as it was.
void pgfout_(const int* unit, const int* toUnit, const char* line, int* mustStop, int length);

/// Indices as "[3;12]". A text that is too short for them is left blank, with an error.
void idxfmt_(const int* count, const int* indices, char* text, const void* unused, int length);
/// Removes all blanks; those at the end fill the text.
void frmblk_(char* text, int length);
}
#pragma GCC visibility pop

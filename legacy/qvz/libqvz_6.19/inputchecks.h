/// Whether the input files of an extraction belong together.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Problems are reported. shallStop becomes 1 for files of the wrong kind, and otherwise stays.

/// Expands the list into at most 999 names and compares their keywords, unless isChecked is 0.
/// status is 1 for an empty list, or that of a file that can't be opened.
void chkfile_(const char* list, char* names, const int* isChecked, int* count, int* status,
              int* shallStop, int listLength, int nameLength);
/// Compares one keyword in all files.
void chkword_(const char* names, const char* keyword, const int* count, int* status, int* shallStop,
              int nameLength, int keywordLength);
/// isSame becomes 1 when two open files have the same value, or neither has one.
void chkkeywrds_(const int* unit1, const int* unit2, const char* keyword, int* isSame,
                 int keywordLength);
/// Compares where two files come from. isWrong becomes 1 for another telescope or instrument.
void compkey_(const int* unused1, const char* path, const char* telescope1, const char* instrument1,
              const char* detector1, const char* unused2, const char* name2, const char* telescope2,
              const char* instrument2, const char* detector2, const int* unused3, int* isWrong,
              int pathLength, int telescope1Length, int instrument1Length, int detector1Length,
              int unused2Length, int name2Length, int telescope2Length, int instrument2Length,
              int detector2Length);
/// Where the file's name stands in a path, from 1; start is behind end for a blank one.
void grab_name_(const char* path, int* start, int* end, int pathLength);

/// Orders the files by their start and puts their times on one scale, in seconds. The objects stay
/// in the order of the list. The reference date is the first file's: one value, or its integer part
/// and its fraction. status is 9999 for files that can't be used together.
void chktime_(char* names, char* objects, const char* startKey, const char* stopKey,
              const int* unused, double* mjdRef, int* mjdRefInteger, double* starts, double* stops,
              const int* count, int* status, int nameLength, int objectLength, int startKeyLength,
              int stopKeyLength);

/// Verifies the checksums of the current HDU, and only tells the result. status is 0 unless they
/// can't be verified.
void qvzverify_(const int* unit, int* status);
}
#pragma GCC visibility pop

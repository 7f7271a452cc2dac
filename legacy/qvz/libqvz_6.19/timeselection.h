/// Which times an extraction takes.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// The selection consists of each input file's own ranges and of common ones for all. timeMin,
// timeMax and timeRanges (TIMEINT: a list, or "@" and a file with a start and stop on each line)
// come from parameters, as do the lists of files with good times: those of orFiles belong to one
// input each ("APPLY" stands for the inputs' own tables), those of andFiles to all.
//
// starts and stops hold the times of the input files first, and then the ranges: those of the files
// and behind them the common ones. filePlaces has two numbers for each file, the places from 1 of
// its first and last range; a file without any has the last before the first.
//
// All is in seconds. Problems are reported, and end the program where no data would be left or
// where the user wants that.

void gtiminfo_(int* isMinUnset, int* isMaxUnset, double* timeMin, double* timeMax, char* timeRanges,
               double* starts, double* stops, int* filePlaces, int* fileRangeCount,
               const char* unused1, const int* fileCount, char* orFiles, char* andFiles,
               const char* columns, const char* unused2, const char* unused3, const char* startKey,
               const char* stopKey, const char* unused4, int* commonCount, int timeRangesLength,
               int unused1Length, int orFilesLength, int andFilesLength, int columnsLength,
               int unused2Length, int unused3Length, int startKeyLength, int stopKeyLength,
               int unused4Length);
/// The same for times that gtiminfo_ has put into timeRanges. The ten work arrays aren't needed any
/// more.
void gtiminfo_root_(int* isMinUnset, int* isMaxUnset, double* timeMin, double* timeMax,
                    char* timeRanges, double* starts, double* stops, int* filePlaces,
                    int* fileRangeCount, const char* unused1, const int* fileCount, char* orFiles,
                    char* andFiles, const char* columns, const char* unused2, const char* unused3,
                    const char* startKey, const char* stopKey, const char* unused4,
                    int* commonCount, const int* capacity, double*, double*, double*, double*,
                    double*, double*, double*, double*, double*, double*, int timeRangesLength,
                    int unused1Length, int orFilesLength, int andFilesLength, int columnsLength,
                    int unused2Length, int unused3Length, int startKeyLength, int stopKeyLength,
                    int unused4Length);
}
#pragma GCC visibility pop

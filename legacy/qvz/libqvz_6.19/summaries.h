/// What a run tells at its end.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// For each column of an output its counts, time and rate, and the counts that the filters for
/// exposure and intensity have removed. With the option "ONE", all columns are one. fileType has 14
/// characters.
void wrtlast2scr_(const char* names, double* unused1, double* counts, const void* unused2,
                  double* unused3, double* unused4, const int* columnCount, const char* option,
                  double* removedByExposure, double* removedByIntensity, const char* fileType,
                  const double* exposures, int nameLength, int optionLength);

/// For each column of an input its events, the good ones, and those rejected by each filter.
void wrtupdate2scr_(const char* names, const double* totals, const double* good,
                    const double* byTime, const double* byPhase, const double* byChannel,
                    const double* byBits, const int* count, int nameLength);
}
#pragma GCC visibility pop

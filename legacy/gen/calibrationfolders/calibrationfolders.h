/// Folders of calibration indexes and reference data that environment variables name.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace quvels {

/// The folder that ZEMP_DATA names, with a "/" behind it; empty when it names none.
std::string referenceFolder();

}  // namespace quvels

extern "C" {

// Replace another name of a telescope or an instrument by the usual one. status is 0.
void trtele_(char* telescope, int* used, int* status, int length);
void trinst_(char* instrument, int* used, int* status, int length);

/// The folder of an instrument's index. Both names are replaced as above. status is 1 for an
/// unknown telescope, 2 for an unknown instrument, and 3 where the variable is missing or its value
/// doesn't fit.
void gcfdir_(char* telescope, char* instrument, char* folder, int* used, int* status,
             int telescopeLength, int instrumentLength, int folderLength);

// The folder of reference data, and a file in it. status is 1 without ZEMP_DATA, and 3 for a path
// that doesn't fit.
void fgrfdr_(char* folder, int* status, int length);
void fgfcal_(char* path, const char* file, int* status, int pathLength, int fileLength);

/// Replaces the last folder of a path by "refdata/". status is 10 for a path without a "/" and 20
/// where it doesn't fit; else it stays as it is.
void fmpfdr_(char* folder, int* status, int length);
}
#pragma GCC visibility pop

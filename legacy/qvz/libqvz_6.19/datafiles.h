/// Files that the programs of this mission open, create and copy on unit numbers.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Problems are reported.

// These open a light curve or a spectrum at its table and tell where it comes from. What the header
// doesn't know is "UNKNOWN". Without such a table the file is closed, and status tells why;
// otherwise it stays as it was.

void ck_qvzlc_(const int* chatter, const char* file, const int* unit, char* telescope,
               char* instrument, char* detector, char* filter, char* date, char* time, int* status,
               int fileLength, int telescopeLength, int instrumentLength, int detectorLength,
               int filterLength, int dateLength, int timeLength);
void ck_qvzpha_(const int* chatter, const char* file, const int* unit, const int* mode,
                char* telescope, char* instrument, char* detector, char* filter, char* date,
                char* time, int* status, int fileLength, int telescopeLength, int instrumentLength,
                int detectorLength, int filterLength, int dateLength, int timeLength);

// hasFailed becomes 1 on failure; fits_file_copy_ also sets it to 0.

/// Opens the file for reading. Its name loses the extension; the number is at least 1 then.
void fits_file_open_(const int* unit, char* file, int* extension, int* hasFailed, int* status,
                     int fileLength);
/// Creates the one file that the parameter names.
void fits_file_init_(int* unit, char* file, int* hasFailed, int* status, int fileLength);
/// Copies the primary HDU and count extensions; both files are then at the last of these.
void fits_file_copy_(const int* input, const int* count, const int* output, int* extension,
                     int* hasFailed, int* status);

/// The values of ROOT1, ROOT2 and so on, up to the first that is missing.
void filen_find_(const int* unit, const char* root, int* count, char* values, int rootLength,
                 int valueLength);
}
#pragma GCC visibility pop

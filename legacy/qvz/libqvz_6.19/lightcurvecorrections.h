/// Light curves as inputs, and their copies with corrected values.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Reads the first extension of a light curve, whose file stays open on the unit; isOpen becomes 1.
/// Columns are found by the first 8 letters of their names, among the first 10. Without a time
/// column (hasTimes 0) times are multiples of the bin width. The error column may be missing if it
/// is called ERROR; otherwise, as without intensities, isColumnMissing becomes 1. Undefined values
/// are -100. start and stop are the days of the first and last row, counted like timeZero, which is
/// a modified Julian date. At most mostRows are read.
void readlc_(const int* unit, const char* file, int* isOpen, int* blockSize, int* rowCount,
             double* start, double* stop, const char* timeColumn, const char* rateColumn,
             const char* errorColumn, int* hasTimes, double* times, float* rates, float* errors,
             double* binSize, char* rateUnit, char* timeUnit, double* timeZero, const int* mostRows,
             int* isColumnMissing, int fileLength, int timeColumnLength, int rateColumnLength,
             int errorColumnLength, int rateUnitLength, int timeUnitLength);
/// The same, but undefined values stay, timeZero is the header's own value in its unit, and the
/// reference date comes by itself.
void readlc2_(const int* unit, const char* file, int* isOpen, int* blockSize, int* rowCount,
              double* start, double* stop, const char* timeColumn, const char* rateColumn,
              const char* errorColumn, int* hasTimes, double* times, float* rates, float* errors,
              double* binSize, char* rateUnit, char* timeUnit, double* timeZero, double* mjdRef,
              const int* mostRows, int* isColumnMissing, int fileLength, int timeColumnLength,
              int rateColumnLength, int errorColumnLength, int rateUnitLength, int timeUnitLength);

/// Starts a file on the output's unit with the input's primary HDU, under the author's name. It
/// replaces an old file. After a failure, which is reported, both files are closed where they are
/// marked as open.
void wrtprim_(const int* input, const int* output, const int* isInputOpen, int* isOutputOpen,
              const char* name, const char* author, int nameLength, int authorLength);

/// Copies a light curve with corrected rates and errors, of which -99 are undefined. It replaces an
/// old file. With mode 1 the header tells the correction, with more a column has one for each row.
/// The input is closed, too, where it is marked as open.
void wt_clrsplc_(const int* input, const char* inputName, const int* isInputOpen,
                 const char* collimatorFile, const char* outputName, const int* rowCount,
                 const float* rates, const float* errors, const int* mode, const float* corrections,
                 const void* unused, int inputNameLength, int collimatorFileLength,
                 int outputNameLength);
}
#pragma GCC visibility pop

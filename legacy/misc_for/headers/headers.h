/// Header cards and HDUs that tools carry over from their input.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// A tool's own choice of cards, each of 80 characters.
using CardChoice = int (*)(const char* card, int length);

// These add cards of the current input header to the current output header. Those that describe the
// data's structure the FITS library writes itself; others describe its scale and coordinates. Both
// are known by how they begin: NAXIS also stands for NAXIS1 and NAXISES.

/// Cards that exclude chooses are left out, too; those that include chooses are copied in any case.
/// A failure is reported with its card, and ends the copying.
void copyhead_(const int* input, const int* output, const int* withoutStructure,
               const int* withoutScale, CardChoice exclude, CardChoice include, int* status);
/// Chooses none, for copyhead_'s exclude.
int baddummy_(const char* card, int length);
/// Chooses none, for copyhead_'s include.
int gooddummy_(const char* card, int length);
/// All but the structure.
void xcopyscale_(const int* input, const int* output, int* status);
/// All but structure, scale and coordinates.
void xcopynoscale_(const int* input, const int* output, int* status);

/// Begins a file with the input's primary HDU, or an empty one when neither it nor the extensions
/// are wanted; then come the history records and, if wanted, the extensions. hduCount is how many
/// HDUs the input has.
void copyfirst_(const int* input, const int* output, const int* hduCount, const int* withPrimary,
                const int* withExtensions, const int* withHistory, const int* recordCount,
                const char* records, int* status, int recordLength);
/// Copies all HDUs behind the current one.
void copylast_(const int* input, const int* output, int* status);
/// Copies the first bytes of a table's row, as they are stored.
void fcopyr_(const int* input, const int* inputRow, const int* output, const int* outputRow,
             const int* byteCount, int* status);

/// Adds the texts of the HISTORY cards to lines, which has room for maximum and holds count of
/// them. When there are more, the last line says so.
void fcrhky_(const int* unit, const int* maximum, int* count, char* lines, int* status,
             int lineLength);
}
#pragma GCC visibility pop

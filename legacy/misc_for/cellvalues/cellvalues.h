/// Table cells as texts, and how wide their columns are.
#pragma once

#include <fitsio.h>

#include <string>

#pragma GCC visibility push(default)
namespace quvels {

/// One element of a cell. format is the column's TFORM, display its TDISP or empty. A null is
/// "INDEF", or "U" among logicals; an element outside the cell is empty. Other errors are reported,
/// and give an empty text, too.
std::string cellText(fitsfile* table, int column, long long row, long long element,
                     const std::string& format, const std::string& display);

}  // namespace quvels

extern "C" {

void fcb2s_(const int* unit, const int* column, const int* row, const int* element,
            const char* format, const char* display, char* text, int formatLength,
            int displayLength, int textRoom);

/// The width of one element in a binary table, by the FITS library's code for its type.
int fcbfml_(const int* type, const int* repeat, const int* width);
/// The width of a field in an ASCII table; 0 for an unknown format.
int fcafml_(const char* format, int length);
/// The type of a field in an ASCII table. status is 500 for an unknown format.
void fcasfm_(const char* format, int* type, int* status, int length);

/// The widths of a column's name, units and values. With areEqual, those of name and units become
/// the largest of what is shown. tableType is 1 for an ASCII table. In a binary one a valueWidth
/// other than 0 stays.
void fcclwd_(const char* name, const char* units, const char* format, const int* tableType,
             const int* showsName, const int* showsUnits, const int* areEqual, int* nameWidth,
             int* unitsWidth, int* valueWidth, int nameLength, int unitsLength, int formatLength);

/// Gives scaled whole numbers a real display format and its width. Unsigned ones stay as they are.
void fdmpsl_(const int* unit, const int* column, const char* format, char* display, int* width,
             int* status, int formatLength, int displayLength);
}
#pragma GCC visibility pop

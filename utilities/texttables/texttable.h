/// Calibration tables in text: a header of lines "KEY = value / comment" up to "END", then a line
/// of numbers for each row. No FITS.
#pragma once

#include <istream>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

namespace texttables {

struct HeaderLine {
    std::string key, value, comment;
};

struct Column {
    std::string type, format, unit = "unitless";  ///< TTYPEn, TFORMn, TUNITn
    /// What the column's values hold for: ENGn (keV) and OFFn (arcmin), which don't count the first
    /// column.
    std::optional<double> energy, offAxis;
    std::vector<double> values;
};

struct TextTable {
    std::string extension;
    std::vector<HeaderLine> header;
    std::vector<Column> columns;
    std::size_t rows = 0;
};

/// The header lacks NAXIS1, NAXIS2 or EXTNAME.
struct NoDimensions : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Throws std::runtime_error for a text that can't be read, with the number of the line. Without
/// angles a key OFFn is one like any other.
TextTable readTextTable(std::istream& text, bool hasAngles);

}  // namespace texttables

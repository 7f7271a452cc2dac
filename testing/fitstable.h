/// FITS files for tests, written and read through CFITSIO alone, so that the libraries under test
/// don't vouch for themselves.
///
///     writeFits(folder / "events.fits",
///               {FitsTable("EVENTS", {{"TIME", "1D", "s"}, {"PHA", "1J", "", -999}})
///                    .key("TSTART", 100.0)
///                    .row({100.5, 12})
///                    .row({101.5, null})});
///     EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "PHA"), ElementsAre(12, -999));
#pragma once

#include <fitsio.h>

#include <optional>
#include <string>
#include <variant>
#include <vector>

struct Null {};
inline constexpr Null null;

/// One cell: numbers, a text, or null. Bits are numbers 0 and 1.
struct Cell {
    template <typename Number, typename = std::enable_if_t<std::is_arithmetic_v<Number>>>
    Cell(Number value) : numbers{static_cast<double>(value)} {}
    Cell(const char* value) : text(value) {}
    Cell(const std::string& value) : text(value) {}
    Cell(std::vector<double> values) : numbers(std::move(values)) {}
    Cell(Null) : isNull(true) {}

    std::vector<double> numbers;
    std::optional<std::string> text;
    bool isNull = false;
};

struct Column {
    std::string name, format;
    std::string unit = "";
    std::optional<long long> null = {};  ///< TNULL
};

class FitsTable {
public:
    FitsTable(std::string extension, std::vector<Column> columns);
    /// The primary header, for keywords; it must come first.
    FitsTable() = default;
    /// Rows of pixels of the same length. One without a name is the primary HDU's.
    static FitsTable image(std::string extension, std::vector<std::vector<double>> rows);

    /// A keyword: a whole or real number, or a text.
    template <typename T>
    FitsTable& key(const std::string& name, const T& value) {
        if constexpr (std::is_integral_v<T>)
            keys_.emplace_back(name, static_cast<long long>(value));
        else
            keys_.emplace_back(name, value);
        return *this;
    }
    FitsTable& row(std::vector<Cell> cells);

    void write(fitsfile* file) const;

private:
    using KeyValue = std::variant<long long, double, std::string>;
    std::string extension_;
    std::vector<Column> columns_;
    std::vector<std::pair<std::string, KeyValue>> keys_;
    std::vector<std::vector<Cell>> rows_;
    std::vector<std::vector<double>> pixels_;
};

/// Replaces an old file.
void writeFits(const std::string& path, const std::vector<FitsTable>& tables);
/// Damages a file: its last HDU promises rows that aren't there.
void promiseRows(const std::string& path);
/// Damages a file: a row's list claims so many elements, and to begin so many bytes behind the
/// first one.
void stretchList(const std::string& path, const std::string& extension, const std::string& column,
                 long long row, long long count, long long offset = 0);

// An extension is named, or counted from 1 where several share a name; an empty one is the primary
// HDU. Reading what isn't there throws.

/// All elements of a column, row after row, as stored: a null is its TNULL or NaN.
std::vector<double> readColumn(const std::string& path, const std::string& extension,
                               const std::string& column);
std::vector<std::string> readTextColumn(const std::string& path, const std::string& extension,
                                        const std::string& column);
std::vector<std::vector<double>> readPixelRows(const std::string& path,
                                               const std::string& extension);
/// A keyword's value as text, without quotes; nothing when it is missing.
std::optional<std::string> readKey(const std::string& path, const std::string& extension,
                                   const std::string& key);
/// The lines of a header's history, also those that took more than one card.
std::vector<std::string> readHistory(const std::string& path, const std::string& extension);
long long countRows(const std::string& path, const std::string& extension);
std::vector<std::string> columnNames(const std::string& path, const std::string& extension);

/*
 * Writes FITS files from tables held in memory and reads columns, images, keywords and history
 * back, all through CFITSIO. A FitsTable only collects its content; nothing reaches the disk until
 * writeFits makes the file and lets the tables write themselves in order. Each reading function
 * opens the file anew and closes it on return, so none depends on an earlier call. CFITSIO calls
 * do nothing once their status is above 0, so several calls can share one before check turns it
 * into an exception.
 */
#include "fitstable.h"

#include <cstdio>
#include <cstdlib>
#include <memory>
#include <stdexcept>

#include "scratchfolder.h"

namespace {

// Any status but 0 becomes an exception that ends in CFITSIO's own short text for it.
void check(int status, const std::string& what) {
    if (status == 0) return;
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    throw std::runtime_error(what + ": " + text);
}

// Has a status of its own and throws nothing, so it can run while an exception from check unwinds
// the stack.
struct Closer {
    void operator()(fitsfile* file) const {
        int status = 0;
        fits_close_file(file, &status);
    }
};
using File = std::unique_ptr<fitsfile, Closer>;

// An extension of digits only is a position: "2" moves to HDU 3 for CFITSIO, which counts the
// primary HDU as 1. Other text is looked up as a name, and an empty one stays at the primary HDU,
// where opening leaves the file. So an extension whose name is all digits can't be reached by
// name.
File openAt(const std::string& path, const std::string& extension, int mode = READONLY) {
    int status = 0;
    fitsfile* file = nullptr;
    fits_open_diskfile(&file, path.c_str(), mode, &status);
    check(status, path);
    // Owned before the status of the move is checked, so that a missing extension still closes the
    // file.
    File owner(file);
    if (!extension.empty() && extension.find_first_not_of("0123456789") == std::string::npos)
        fits_movabs_hdu(file, std::stoi(extension) + 1, nullptr, &status);
    else if (!extension.empty())
        fits_movnam_hdu(file, ANY_HDU, const_cast<char*>(extension.c_str()), 0, &status);
    check(status, path + ", " + extension);
    return owner;
}

// The number counts from 1, as other CFITSIO calls want it. Upper and lower case must match.
int columnNumber(fitsfile* file, const std::string& column) {
    int status = 0, number = 0;
    fits_get_colnum(file, CASESEN, const_cast<char*>(column.c_str()), &number, &status);
    check(status, "column " + column);
    return number;
}

// The type is negative for a column of lists, whose lengths differ by row. The repeat is the
// number of elements in a cell, for text its width in characters and for bits the number of bits.
struct ColumnShape {
    int type;
    long repeat;
};

ColumnShape shapeOf(fitsfile* file, int column) {
    int status = 0;
    ColumnShape shape{};
    fits_get_coltype(file, column, &shape.type, &shape.repeat, nullptr, &status);
    check(status, "type of column " + std::to_string(column));
    return shape;
}

// Chooses the CFITSIO call by the column's type, not by the cell's, as numbers come as doubles
// whatever they are for. Types are compared by their absolute value where lists of them are to be
// treated alike.
void writeCell(fitsfile* file, int column, long row, const Cell& cell) {
    int status = 0;
    const auto [type, repeat] = shapeOf(file, column);
    if (cell.isNull) {
        // A text cell is one element however wide it is, while a null in a "2J" column has to fill
        // both numbers. An integer column needs its TNULL for this.
        fits_write_col_null(file, column, row, 1, type == TSTRING ? 1 : repeat, &status);
    } else if (cell.text) {
        const char* text = cell.text->c_str();
        fits_write_col(file, TSTRING, column, row, 1, 1, &text, &status);
    } else if (std::abs(type) == TBIT) {
        std::vector<char> bits(cell.numbers.begin(), cell.numbers.end());
        fits_write_col_bit(file, column, row, 1, static_cast<long>(bits.size()), bits.data(),
                           &status);
    } else if (type == TLOGICAL) {
        std::vector<char> flags(cell.numbers.begin(), cell.numbers.end());
        fits_write_col(file, TLOGICAL, column, row, 1, static_cast<LONGLONG>(flags.size()),
                       flags.data(), &status);
    } else if (std::abs(type) == TLONGLONG) {  // beyond 2^53 a double would round
        std::vector<LONGLONG> values(cell.numbers.begin(), cell.numbers.end());
        fits_write_col(file, TLONGLONG, column, row, 1, static_cast<LONGLONG>(values.size()),
                       values.data(), &status);
    } else {
        // CFITSIO converts the doubles to the column's type; a number out of its range sets the
        // status and so throws.
        fits_write_col(file, TDOUBLE, column, row, 1, static_cast<LONGLONG>(cell.numbers.size()),
                       const_cast<double*>(cell.numbers.data()), &status);
    }
    check(status, "row " + std::to_string(row) + " of column " + std::to_string(column));
}

// Needs at least one row, and all rows as long as the first, whose size is used for each write.
// Without a name it reshapes the current HDU, which is the empty primary one only while no
// extension has been written; with a name it appends an HDU.
void writeImage(fitsfile* file, const std::string& extension,
                const std::vector<std::vector<double>>& rows) {
    int status = 0;
    // FITS puts the axis that varies fastest first: two rows of three pixels make sizes 3 and 2,
    // and the rows begin at pixels 1 and 4.
    long sizes[] = {static_cast<long>(rows.front().size()), static_cast<long>(rows.size())};
    if (extension.empty())
        fits_resize_img(file, DOUBLE_IMG, 2, sizes, &status);
    else
        fits_create_img(file, DOUBLE_IMG, 2, sizes, &status);
    if (!extension.empty())
        fits_write_key_str(file, "EXTNAME", extension.c_str(), nullptr, &status);
    long first = 1;
    for (const std::vector<double>& row : rows) {
        fits_write_img(file, TDOUBLE, first, sizes[0], const_cast<double*>(row.data()), &status);
        first += sizes[0];
    }
    check(status, "image " + extension);
}

}  // namespace

FitsTable::FitsTable(std::string extension, std::vector<Column> columns)
    : extension_(std::move(extension)), columns_(std::move(columns)) {}

// Has no columns, so row() takes no cells for it and write() goes by the pixels.
FitsTable FitsTable::image(std::string extension, std::vector<std::vector<double>> rows) {
    FitsTable image(std::move(extension), {});
    image.pixels_ = std::move(rows);
    return image;
}

// Checks only the number of cells; whether a cell suits its column shows when it is written.
FitsTable& FitsTable::row(std::vector<Cell> cells) {
    if (cells.size() != columns_.size())
        throw std::runtime_error(extension_ + ": a row needs a cell for each column");
    rows_.push_back(std::move(cells));
    return *this;
}

// The order matters: first the HDU, then its keywords, then the cells, which need the column
// layout and the TNULL values.
void FitsTable::write(fitsfile* file) const {
    int status = 0;
    // CFITSIO wants arrays of pointers. These point into the strings of columns_, which stay
    // unchanged during the call.
    std::vector<char*> names, formats, units;
    for (const Column& column : columns_) {
        names.push_back(const_cast<char*>(column.name.c_str()));
        formats.push_back(const_cast<char*>(column.format.c_str()));
        units.push_back(const_cast<char*>(column.unit.c_str()));
    }
    // With neither pixels nor a name no HDU is made, and the keywords go to the current one, the
    // primary HDU if this table comes first.
    if (!pixels_.empty())
        writeImage(file, extension_, pixels_);
    else if (!extension_.empty())
        fits_create_tbl(file, BINARY_TBL, 0, static_cast<int>(columns_.size()), names.data(),
                        formats.data(), units.data(), extension_.c_str(), &status);
    for (size_t i = 0; i < columns_.size(); ++i) {
        if (!columns_[i].null) continue;
        // Keywords count columns from 1: the second column's null value is TNULL2.
        const std::string key = "TNULL" + std::to_string(i + 1);
        fits_write_key_lng(file, key.c_str(), *columns_[i].null, nullptr, &status);
    }
    // Updating replaces a keyword that is there already, so of two values for one name the later
    // stays. Long texts are spread over CONTINUE cards, and -15 asks for up to 15 significant
    // digits, so that 100.5 stays 100.5.
    for (const auto& [name, value] : keys_) {
        if (const auto* text = std::get_if<std::string>(&value))
            fits_update_key_longstr(file, name.c_str(), text->c_str(), nullptr, &status);
        else if (const auto* real = std::get_if<double>(&value))
            fits_update_key_dbl(file, name.c_str(), *real, -15, nullptr, &status);
        else
            fits_update_key_lng(file, name.c_str(), std::get<long long>(value), nullptr, &status);
        check(status, extension_ + ", keyword " + name);
    }
    // Makes CFITSIO read the header again. It took in the columns when the table was made, before
    // the TNULL keywords were there, and without them it refuses nulls in integer columns.
    fits_set_hdustruc(file, &status);
    check(status, extension_);
    // The table was made with 0 rows; writing behind the last row makes it longer.
    for (size_t row = 0; row < rows_.size(); ++row)
        for (size_t column = 0; column < columns_.size(); ++column)
            writeCell(file, static_cast<int>(column + 1), static_cast<long>(row + 1),
                      rows_[row][column]);
}

void writeFits(const std::string& path, const std::vector<FitsTable>& tables) {
    int status = 0;
    fitsfile* file = nullptr;
    // CFITSIO refuses to create a file that exists. That there may be none to remove doesn't
    // matter.
    std::remove(path.c_str());
    fits_create_diskfile(&file, path.c_str(), &status);
    // A FITS file must begin with a primary HDU, so an empty one is made before any table. An
    // unnamed image reshapes it later.
    fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
    check(status, path);
    const File owner(file);
    for (const FitsTable& table : tables) table.write(file);
}

// Overwrites the last NAXIS2 card up to its 30th character, where FITS ends a fixed-format number.
// As many bytes go in as come out, so all else keeps its place. A file without such a card throws.
void promiseRows(const std::string& path) {
    const std::string more = "NAXIS2  =      900000000000000";
    std::string bytes = readText(path);
    writeText(path, bytes.replace(bytes.rfind(more.substr(0, 9)), more.size(), more));
}

// Changes only the descriptor, the pair of length and offset in the row, and leaves the list's
// data as it is. The column must hold lists, and rows count from 1.
void stretchList(const std::string& path, const std::string& extension, const std::string& column,
                 long long row, long long count, long long offset) {
    const File file = openAt(path, extension, READWRITE);
    int status = 0;
    fits_write_descript(file.get(), columnNumber(file.get(), column), row, count, offset, &status);
    check(status, path + ", column " + column);
}

// Runs the rows together without marks between them: lists of 3 and 0 elements give 3 values.
std::vector<double> readColumn(const std::string& path, const std::string& extension,
                               const std::string& column) {
    const File file = openAt(path, extension);
    const int number = columnNumber(file.get(), column);
    const auto [type, repeat] = shapeOf(file.get(), number);
    const long long rows = countRows(path, extension);
    std::vector<double> result;
    for (long long row = 1; row <= rows; ++row) {
        int status = 0;
        long count = repeat, offset = 0;
        // For lists the length differs by row and is found in the row's descriptor; other columns
        // have their repeat in each row.
        if (type < 0) fits_read_descript(file.get(), number, row, &count, &offset, &status);
        std::vector<double> values(count);
        if (std::abs(type) == TBIT) {
            std::vector<char> bits(count);
            fits_read_col_bit(file.get(), number, row, 1, count, bits.data(), &status);
            values.assign(bits.begin(), bits.end());
        } else if (count > 0) {
            // No null value is given, so CFITSIO doesn't replace nulls and they arrive as stored.
            fits_read_col(file.get(), TDOUBLE, number, row, 1, count, nullptr, values.data(),
                          nullptr, &status);
        }
        check(status, path + ", column " + column);
        result.insert(result.end(), values.begin(), values.end());
    }
    return result;
}

std::vector<std::string> readTextColumn(const std::string& path, const std::string& extension,
                                        const std::string& column) {
    const File file = openAt(path, extension);
    const int number = columnNumber(file.get(), column);
    std::vector<std::string> result;
    for (long long row = 1; row <= countRows(path, extension); ++row) {
        int status = 0;
        // The column must be a text one, as its repeat is taken for the width. An "8A" column
        // needs 9 characters, one for the closing zero.
        std::vector<char> text(shapeOf(file.get(), number).repeat + 1);
        char* address = text.data();
        fits_read_col_str(file.get(), number, row, 1, 1, nullptr, &address, nullptr, &status);
        check(status, path + ", column " + column);
        result.emplace_back(text.data());
    }
    return result;
}

std::vector<std::vector<double>> readPixelRows(const std::string& path,
                                               const std::string& extension) {
    const File file = openAt(path, extension);
    int status = 0;
    // Zeros at first, so that an HDU without axes gives no rows.
    long sizes[2] = {};
    fits_get_img_size(file.get(), 2, sizes, &status);
    std::vector<std::vector<double>> rows(sizes[1], std::vector<double>(sizes[0]));
    long first = 1;
    for (std::vector<double>& row : rows) {
        fits_read_img(file.get(), TDOUBLE, first, sizes[0], nullptr, row.data(), nullptr, &status);
        first += sizes[0];
    }
    check(status, path + ", image " + extension);
    return rows;
}

std::optional<std::string> readKey(const std::string& path, const std::string& extension,
                                   const std::string& key) {
    const File file = openAt(path, extension);
    int status = 0;
    char* value = nullptr;
    fits_read_key_longstr(file.get(), key.c_str(), &value, nullptr, &status);
    // Only a missing keyword is an ordinary answer; other errors throw.
    if (status == KEY_NO_EXIST) return std::nullopt;
    check(status, path + ", keyword " + key);
    const std::string result = value;
    // CFITSIO allocated the text, so it is copied first and then given back.
    fits_free_memory(value, &status);
    return result;
}

// Joins cards on the rule that a full one goes on in the next: a line of 100 characters takes
// cards with 72 and 28, and the second, not being full, ends it.
std::vector<std::string> readHistory(const std::string& path, const std::string& extension) {
    constexpr std::size_t room = 72;  // of a card, behind its keyword
    const File file = openAt(path, extension);
    int status = 0, count = 0;
    fits_get_hdrspace(file.get(), &count, nullptr, &status);
    std::vector<std::string> lines;
    bool goesOn = false;
    for (int i = 1; i <= count; ++i) {
        char card[FLEN_CARD] = "";
        fits_read_record(file.get(), i, card, &status);
        const std::string text = card;
        if (!text.starts_with("HISTORY ")) continue;
        if (!goesOn) lines.emplace_back();
        lines.back() += text.substr(8);
        goesOn = text.size() == 8 + room;
    }
    check(status, path + ", " + extension);
    return lines;
}

// Tells what the header states, without a look at the data. An image has no rows and throws.
long long countRows(const std::string& path, const std::string& extension) {
    const File file = openAt(path, extension);
    int status = 0;
    LONGLONG rows = 0;
    fits_get_num_rowsll(file.get(), &rows, &status);
    check(status, path + ", " + extension);
    return rows;
}

std::vector<std::string> columnNames(const std::string& path, const std::string& extension) {
    const File file = openAt(path, extension);
    int status = 0, count = 0;
    fits_get_num_cols(file.get(), &count, &status);
    std::vector<std::string> names;
    // A column without a name gives an empty text, so that places in the result still match the
    // columns.
    for (int column = 1; column <= count; ++column)
        names.push_back(readKey(path, extension, "TTYPE" + std::to_string(column)).value_or(""));
    check(status, path + ", " + extension);
    return names;
}

/// Access to FITS tables: files, HDUs, keywords, columns, and a cursor that carries whole rows
/// between the file and variables bound to its columns.
///
/// Every failure is a std::runtime_error that names the file and the keyword, column or row.
/// Rows, columns and HDUs count from 1.
#pragma once

#include <fitsio.h>

#include <concepts>
#include <initializer_list>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace qorfits {
class QorFitsFile;
}

#pragma GCC visibility push(default)
namespace qorfits {

using FilePtr = QorFitsFile*;
using ListStringType = std::vector<std::string>;

enum RWModeEnum { readOnly = 0, readWrite = 1, writeOnly = 2 };
enum HDUTypeEnum { anyHDU = 0, asciiTable = 1, binaryTable = 2 };

// Settings, made once at start-up

void setClobber(bool on);  ///< existing outputs may be replaced
bool getClobber();
/// Rows that the files opened from now on hold in memory; 0 is one at a time, -1 leaves the choice
/// to the library.
void setBuffer(int rows);
int getBuffer();
void setHistory(bool on);  ///< closing a changed file adds the tool's parameters as history
bool getHistory();

// Files. Outputs take their names when the run has succeeded, and never an input's; outputs.h in
// the general utility library tells more.

/// Opens an existing file for reading at the named extension; where that is empty, at the HDU that
/// the name selects, else at the primary HDU. Filters in the name count in both cases.
void open(const std::string& name, const std::string& extension, FilePtr* file);
/// A new file with an empty primary HDU, or with the HDUs that a CFITSIO template describes. A
/// leading "!" or the clobber setting replaces an old one.
void create(const std::string& name, const std::string& templateName, FilePtr* file);
/// A complete copy of input, open for update at the HDU that the input's name selects. room leaves
/// space in each header, so that added keywords don't move the data.
void clone(const std::string& input, const std::string& output, FilePtr* file, bool room);
/// Writes what is pending, closes the file and sets the handle to null; accepts a null handle. Only
/// then can an output be read again.
void close(FilePtr& file);
/// Whether the changes that follow put the tool's parameters into their HDU's history at closing.
bool isParameterStamping(FilePtr file);
void setParameterStamping(FilePtr file, bool on);
void disableParameterStamping(FilePtr file);
/// The name on disk, without "!" and extension.
std::string fileName(FilePtr file);
/// "@name" stands for the names in the file so called, one a line; other texts for the names they
/// hold, separated by commas or blanks.
void expandFileList(const std::string& value, ListStringType& names);
/// CFITSIO's own handle. Rows pending in the window are written first, and whatever the caller
/// changes through it is seen by the next call here. Don't keep it over such a call.
fitsfile* cfitsio(FilePtr file);
/// The same for a caller who only reads keywords of the current HDU, which doesn't count as
/// changed.
fitsfile* cfitsioForKeywords(FilePtr file);

// HDUs: a move puts the cursor on the first row

bool isPrimary(FilePtr file);
bool isImage(FilePtr file);
/// Among several extensions of the name, to the one that the file's own name selects, else the
/// first.
void move(FilePtr file, const std::string& extension);
void move(FilePtr file, int number);
bool firstHDU(FilePtr file, int kind);  ///< false when there is none
bool nextHDU(FilePtr file, int kind);
bool HDUExists(FilePtr file, const std::string& extension);
void addEmptyTbl(FilePtr file, const std::string& extension);
/// Appends a table with the header and columns of the source's and no rows.
void addHDU(FilePtr source, const std::string& sourceExtension, FilePtr target,
            const std::string& targetExtension);

// Images: rows of NAXIS1 values

template <typename T>
using Img2d = std::vector<std::vector<T>>;
using Img2dLng = Img2d<long long>;
/// An undefined pixel is NaN among floating-point ones. Throws for an image without pixels. Defined
/// for short, int, long long, float and double.
template <typename T>
void readImage(FilePtr file, Img2d<T>& rows, long long& xsize, long long& ysize);
/// Appends an image; an empty extension name makes it the data of a still empty current HDU.
/// Stored value = (value - zero) / scale; *null, where given, is stored as the null value.
template <typename T>
void writeImage(FilePtr file, const std::string& extension, const Img2d<T>& rows, double zero = 0,
                double scale = 1, const long long* null = nullptr);

// Keywords of the current HDU

bool keywordExists(FilePtr file, const std::string& key);
std::string getKeyValStr(FilePtr file, const std::string& key);
double getKeyValDbl(FilePtr file, const std::string& key);
long long getKeyValLLong(FilePtr file, const std::string& key);
// These replace a keyword of that name.
void writeKeyValStr(FilePtr file, const std::string& key, const std::string& value,
                    const std::string& comment);
void writeKeyValDbl(FilePtr file, const std::string& key, double value, const std::string& comment);
void writeKeyValLLong(FilePtr file, const std::string& key, long long value,
                      const std::string& comment);
void writeKeyComment(FilePtr file, const std::string& text);  ///< one COMMENT a line

// Columns

bool haveColumn(FilePtr file, const std::string& column);
int name2Num(FilePtr file, const std::string& column);
/// Appends to names the columns that match a pattern with "*" and "?"; returns how many.
int searchColumn(FilePtr file, const std::string& pattern, ListStringType& names,
                 bool caseSensitive = false);
/// The letter of TFORM; for a variable-length column that of its elements, negative.
int columnType(FilePtr file, const std::string& column);
long long columnRepeat(FilePtr file, const std::string& column);
long long columnLength(FilePtr file, const std::string& column);  ///< elements; bits count singly
std::string columnUnits(FilePtr file, const std::string& column);
/// From now on these columns of the current table give their values in that unit, whatever theirs
/// is. For files that are only read; fitscalls::convertColumns tells the rest.
void convertColumns(FilePtr file, std::initializer_list<const char*> names, const char* unit);
/// The value that stands for null; in a scaled column it isn't TNULL itself, which tells how the
/// null is stored. False without TNULL.
bool columnNull(FilePtr file, const std::string& column, long long& null);
bool columnRange(FilePtr file, const std::string& column, long long& lowest, long long& highest);

/// An empty neighbour puts the new column first (Before) or last (After).
void insertColBefore(FilePtr file, const std::string& column, const std::string& format,
                     const std::string& neighbour);
void insertColAfter(FilePtr file, const std::string& column, const std::string& format,
                    const std::string& neighbour);
void deleteColumn(FilePtr file, const std::string& column);
void setColumnDescription(FilePtr file, const std::string& column, const std::string& text);
void setTUnit(FilePtr file, const std::string& column, const std::string& unit);
void setTDisp(FilePtr file, const std::string& column, const std::string& format);
void setTNull(FilePtr file, const std::string& column, long long null);  ///< a value, as above
void setTLmin(FilePtr file, const std::string& column, long long lowest);
void setTLmax(FilePtr file, const std::string& column, long long highest);
void setTZero(FilePtr file, const std::string& column, long long zero);
/// attribute is a keyword's name without the column's number, such as "TLMIN".
void setColumnAttribute(FilePtr file, const std::string& column, const std::string& attribute,
                        long long value, bool replace = true);
void formColumnAttribute(FilePtr file, const std::string& attribute, const std::string& column,
                         std::string& key);

// Rows

long long numRows(FilePtr file);
void firstRow(FilePtr file);
void nextRow(FilePtr file);
void lastRow(FilePtr file);
void gotoRow(FilePtr file, long long row);
long long currentRow(FilePtr file);
bool atLastRow(FilePtr file);
bool readOK(FilePtr file);  ///< the cursor is on a row
/// Fills every variable bound for reading. Past the last row nothing changes.
void readRow(FilePtr file);
/// Goes to the row and reads it. Behind the last one it reads nothing and returns false.
bool readRowAt(FilePtr file, long long row);
/// Stores every variable bound for writing; just past the last row this appends one.
void writeRow(FilePtr file);
void removeAllRows(FilePtr file);
/// Says that rows will be appended to a copied table, which then grows in large steps.
void enableBufferPadding(FilePtr file);

/// What a variable is, for the conversion between it and its column.
enum class ValueType {
    int8,
    uint8,
    int16,
    uint16,
    int32,
    uint32,
    int64,
    uint64,
    float32,
    float64,
    text
};

/// How a variable tells of nulls: by flags, of which a 1 means that the element is, or is to be
/// written as, null, or by a number that stands for it. Without either, floating-point variables
/// have NaN for a null, and whole-number ones the number that the column stores.
struct NullMark {
    NullMark(char* flagsOrNone = nullptr) : flags(flagsOrNone) {}

    char* flags;
    std::optional<long long> number;
};
/// A number that the caller refuses or passes over anyway, such as -1 for a pixel. It also stands
/// for values that the variable can't hold, as a damaged row may have them.
inline NullMark ifNull(long long number) {
    NullMark mark;
    mark.number = number;
    return mark;
}

/// Binds the columns of one file's current table to variables, until it is cleared or destroyed.
/// It may outlive its file.
class Router {
public:
    /// windowRows is a wish that callers may pass; the window of a file chooses its own size.
    explicit Router(FilePtr file, int windowRows = -1);
    ~Router();
    Router(const Router&) = delete;
    Router& operator=(const Router&) = delete;

    template <typename T>
    void connectScalar(int mode, const std::string& column, T& value, const NullMark& null = {}) {
        connect(mode, column, typeOf<T>(), &value, 1, nullptr, null);
    }
    /// capacity is the number of elements in values; a longer column is refused.
    template <typename T>
    void connectFixedLengthArray(int mode, const std::string& column, T* values,
                                 const NullMark& nulls = {}, long long capacity = unlimited) {
        connect(mode, column, typeOf<T>(), values, capacity, nullptr, nulls);
    }
    /// count receives, or gives, the number of elements in the row's cell.
    template <typename T>
    void connectVariableLengthArray(int mode, const std::string& column, T* values,
                                    long long& count, const NullMark& nulls = {},
                                    long long capacity = unlimited) {
        connect(mode, column, typeOf<T>(), values, capacity, &count, nulls);
    }
    /// One byte a bit, 0 or 1; element 0 is the column's first bit. A count above 0 on entry is the
    /// room in bits; it becomes the column's width at once.
    void connectBit(int mode, const std::string& column, char* bits, long long& count,
                    char* null = nullptr);
    /// The same with an array, which is all the room there is.
    void connectBits(int mode, const std::string& column, std::span<char> bits);
    void clearConnections();

    static constexpr long long unlimited = std::numeric_limits<long long>::max();

private:
    template <typename T>
    static constexpr ValueType typeOf() {
        if constexpr (std::same_as<T, std::string>)
            return ValueType::text;
        else if constexpr (std::same_as<T, float>)
            return ValueType::float32;
        else if constexpr (std::same_as<T, double>)
            return ValueType::float64;
        else {
            static_assert(std::integral<T> && !std::same_as<T, bool>,
                          "no column holds such values");
            constexpr ValueType signedTypes[] = {ValueType::int8, ValueType::int16,
                                                 ValueType::int32, ValueType::int64};
            constexpr ValueType unsignedTypes[] = {ValueType::uint8, ValueType::uint16,
                                                   ValueType::uint32, ValueType::uint64};
            constexpr int size = sizeof(T) == 1 ? 0 : sizeof(T) == 2 ? 1 : sizeof(T) == 4 ? 2 : 3;
            return std::signed_integral<T> ? signedTypes[size] : unsignedTypes[size];
        }
    }
    void connect(int mode, const std::string& column, ValueType type, void* values,
                 long long capacity, long long* count, const NullMark& nulls);

    struct Bindings;
    Bindings* bindings_;
};

}  // namespace qorfits
#pragma GCC visibility pop

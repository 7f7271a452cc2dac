/*
 * Answers questions about the columns of a table, and changes columns and the keywords that
 * describe them. Type and size come from the layout that the open file keeps, while units, nulls
 * and legal ranges are read from header keywords whose names end in the column's number. The
 * setters of such keywords meet in describe, which modifies a keyword or inserts it next to the
 * column's others and then tells the file. Indices within the layout count from 0, the numbers in
 * keywords and for CFITSIO from 1.
 */
#include <fnmatch.h>

#include <cctype>
#include <cmath>

#include "errors.h"
#include "file.h"
#include "fitscalls/fitscalls.h"
#include "headercopy.h"

namespace qorfits {
namespace {

// The reference points into the file's layout, so use it before anything changes the table.
const ColumnLayout& find(FilePtr file, const std::string& column) {
    QorFitsFile& table = opened(file);
    return table.layout().columns[table.column(column)];
}

// For the third column, index 2, "TUNIT" becomes "TUNIT3".
std::string columnKey(FilePtr file, const std::string& attribute, const std::string& column) {
    return attribute + std::to_string(opened(file).column(column) + 1);
}

bool isScaled(const CellFormat& format) { return format.scale != 1 || format.zero != 0; }

/// False without such a keyword.
bool readNumber(FilePtr handle, const std::string& key, long long& value) {
    QorFitsFile& file = opened(handle);
    fitsfile* header = file.toReadColumnKeywords();
    // A missing keyword gives false and leaves value alone, whereas one that can't be read as a
    // whole number throws.
    if (findCard(header, key).empty()) return false;
    int status = 0;
    value = readWhole(header, key, &status);
    if (status) check(status, "reading keyword " + key + " of " + file.origin());
    return true;
}

// The character before the digits must not be a digit itself: TFORM2 belongs to column 2, TFORM12
// doesn't, though it ends in 2 as well.
bool endsInNumber(const std::string& key, int number) {
    const std::string digits = std::to_string(number);
    return key.size() > digits.size() && key.ends_with(digits) &&
           !std::isdigit(static_cast<unsigned char>(key[key.size() - digits.size() - 1]));
}

/// Makes the next inserted keyword follow those that describe the column already.
void seekBehindColumn(fitsfile* header, int number, int* status) {
    char card[FLEN_CARD], name[FLEN_KEYWORD] = "";
    int count = 0, next = 0, length = 0;
    // Reading a card by name leaves CFITSIO's position behind it, so next starts at the card after
    // TFORM.
    fits_read_card(header, ("TFORM" + std::to_string(number)).c_str(), card, status);
    fits_get_hdrpos(header, &count, &next, status);
    while (*status == 0 && next <= count) {
        fits_read_record(header, next, card, status);
        fits_get_keyname(card, name, &length, status);
        // A long text goes on in the cards behind its own.
        if (!endsInNumber(name, number) && std::string(name) != "CONTINUE") break;
        ++next;
    }
    // Reads the last matching card again, as an insertion goes behind the card read last. If
    // TFORM3 is card 21, TUNIT3 card 22 and TTYPE4 card 23, the loop stops at 23 and card 22 is
    // read again.
    fits_read_record(header, next - 1, card, status);
}

/// Sets a keyword of the column with the one or the other of CFITSIO's functions.
template <typename Value, typename Function>
void describe(FilePtr handle, const std::string& column, const std::string& attribute, Value value,
              const char* comment, Function insert, Function modify) {
    QorFitsFile& file = opened(handle);
    const int number = file.column(column) + 1;
    const std::string key = attribute + std::to_string(number);
    fitsfile* header = file.toChangeColumnKeywords();
    // Decides between modifying and inserting. A known keyword keeps its place and its comment,
    // which CFITSIO leaves alone when given "&"; the comment passed in serves new keywords.
    const bool known = !findCard(header, key).empty();
    int status = 0;
    if (!known) seekBehindColumn(header, number, &status);
    (known ? modify : insert)(header, key.c_str(), value, known ? "&" : comment, &status);
    if (status) check(status, "writing keyword " + key + " of " + file.where());
    // Reached after a successful write, since check throws otherwise.
    file.keywordChanged(key);
}

void describeWithText(FilePtr file, const std::string& column, const std::string& attribute,
                      const std::string& text, const char* comment) {
    describe(file, column, attribute, text.c_str(), comment, fits_insert_key_str,
             fits_modify_key_str);
}

void describeWithNumber(FilePtr file, const std::string& column, const std::string& attribute,
                        long long value, const char* comment) {
    describe(file, column, attribute, value, comment, fits_insert_key_lng, fits_modify_key_lng);
}

}  // namespace

bool haveColumn(FilePtr file, const std::string& column) {
    // A negative index means that the layout has no such column.
    return opened(file).layout().find(column) >= 0;
}

int name2Num(FilePtr file, const std::string& column) {
    // Callers use the number with CFITSIO, so the column must be in the file.
    opened(file).toReadKeywords();
    return opened(file).column(column) + 1;
}

int searchColumn(FilePtr file, const std::string& pattern, ListStringType& names,
                 bool caseSensitive) {
    // Counts the matches of this call; names is added to and not cleared first. The pattern is a
    // shell pattern, so "FLUX*" finds each column that begins with FLUX.
    int found = 0;
    for (const ColumnLayout& column : opened(file).layout().columns) {
        if (fnmatch(pattern.c_str(), column.name.c_str(), caseSensitive ? 0 : FNM_CASEFOLD) != 0)
            continue;
        names.push_back(column.name);
        ++found;
    }
    return found;
}

int columnType(FilePtr file, const std::string& column) {
    const ColumnLayout& layout = find(file, column);
    // The type is the TFORM letter, made negative for cells of variable length: 'J' gives 74 or
    // -74.
    return layout.variable ? -layout.format.type : layout.format.type;
}

long long columnRepeat(FilePtr file, const std::string& column) {
    return find(file, column).repeat;
}

long long columnLength(FilePtr file, const std::string& column) {
    const ColumnLayout& layout = find(file, column);
    // The repeat of a text column counts characters, while elements counts the texts that a cell
    // is divided into. Bits and variable-length cells go by their repeat.
    return layout.format.type == 'X' || layout.variable ? layout.repeat : layout.format.elements;
}

std::string columnUnits(FilePtr file, const std::string& column) {
    const std::string key = columnKey(file, "TUNIT", column);
    const fitscalls::Quiet quiet;
    char unit[FLEN_VALUE] = "";
    int status = 0;
    // The status is dropped and unit starts out empty, so a column without TUNIT gives an empty
    // text.
    fits_read_key_str(fromStart(opened(file).toReadColumnKeywords()), key.c_str(), unit, nullptr,
                      &status);
    return unit;
}

void convertColumns(FilePtr file, std::initializer_list<const char*> names, const char* unit) {
    for (const char* name : names) opened(file).convertColumn(name, unit);
}

bool columnNull(FilePtr file, const std::string& column, long long& null) {
    if (!readNumber(file, columnKey(file, "TNULL", column), null)) return false;
    // TNULL holds the number as stored, but callers compare values. With a scale of 1 and a zero
    // of 32768, a TNULL of -32768 is returned as 0.
    const CellFormat& format = find(file, column).format;
    if (isScaled(format))
        null = std::llround(static_cast<double>(null) * format.scale + format.zero);
    return true;
}

bool columnRange(FilePtr file, const std::string& column, long long& lowest, long long& highest) {
    // Both limits are read before either result is set, so a column with just one of them leaves
    // the caller's variables as they were.
    long long low = 0, high = 0;
    if (!readNumber(file, columnKey(file, "TLMIN", column), low) ||
        !readNumber(file, columnKey(file, "TLMAX", column), high))
        return false;
    lowest = low;
    highest = high;
    return true;
}

void insertColBefore(FilePtr file, const std::string& column, const std::string& format,
                     const std::string& neighbour) {
    // The new column takes the neighbour's number and pushes it back; without a neighbour it
    // becomes the first.
    const int number = neighbour.empty() ? 1 : opened(file).column(neighbour) + 1;
    opened(file).insertColumn(number, column, format);
}

void insertColAfter(FilePtr file, const std::string& column, const std::string& format,
                    const std::string& neighbour) {
    const TableLayout& layout = opened(file).layout();
    // Counts the columns that stay in front of the new one. Without a neighbour these are all: in
    // a table of 5 the new one becomes number 6.
    const int before = neighbour.empty() ? static_cast<int>(layout.columns.size())
                                         : opened(file).column(neighbour) + 1;
    opened(file).insertColumn(before + 1, column, format);
}

void deleteColumn(FilePtr file, const std::string& column) {
    const int number = name2Num(file, column);
    int status = 0;
    fits_delete_col(opened(file).toChange(), number, &status);
    if (status) check(status, "deleting column " + column + " of " + opened(file).where());
}

void setColumnDescription(FilePtr handle, const std::string& column, const std::string& text) {
    QorFitsFile& file = opened(handle);
    // The description is kept as the comment of the column's TTYPE keyword, whose value, the name,
    // stays.
    const std::string key = columnKey(handle, "TTYPE", column);
    int status = 0;
    fits_modify_comment(file.toChangeColumnKeywords(), key.c_str(), text.c_str(), &status);
    if (status) check(status, "describing column " + column + " of " + file.where());
}

void setTUnit(FilePtr file, const std::string& column, const std::string& unit) {
    describeWithText(file, column, "TUNIT", unit, "physical unit of field");
}

void setTDisp(FilePtr file, const std::string& column, const std::string& format) {
    describeWithText(file, column, "TDISP", format, "display format of field");
}

void setTNull(FilePtr file, const std::string& column, long long null) {
    // The reverse of columnNull: the caller gives a value, and the keyword gets the stored number
    // that stands for it, so 0 becomes -32768 when the zero is 32768.
    const CellFormat& format = find(file, column).format;
    if (isScaled(format))
        null = std::llround((static_cast<double>(null) - format.zero) / format.scale);
    describeWithNumber(file, column, "TNULL", null, "null value of field");
}

void setTLmin(FilePtr file, const std::string& column, long long lowest) {
    describeWithNumber(file, column, "TLMIN", lowest, "lowest legal value of field");
}

void setTLmax(FilePtr file, const std::string& column, long long highest) {
    describeWithNumber(file, column, "TLMAX", highest, "highest legal value of field");
}

void setTZero(FilePtr file, const std::string& column, long long zero) {
    describeWithNumber(file, column, "TZERO", zero, "offset of field's values");
}

void setColumnAttribute(FilePtr file, const std::string& column, const std::string& attribute,
                        long long value, bool replace) {
    const std::string key = columnKey(file, attribute, column);
    // Without replace, a keyword that exists already keeps its value and the call does nothing.
    if (!replace && !findCard(opened(file).toReadColumnKeywords(), key).empty()) return;
    describeWithNumber(file, column, attribute, value, "");
}

void formColumnAttribute(FilePtr file, const std::string& attribute, const std::string& column,
                         std::string& key) {
    key = columnKey(file, attribute, column);
}

}  // namespace qorfits

/*
 * Copies rows of chosen columns from one table to another. copyColumns describes both tables and
 * splits the column pairs in two groups. Those stored alike become byte spans, which copyBytes
 * moves in blocks of whole rows; the others go one by one through a Converter, which reads and
 * writes values through the FITS library. copyBytes must run first, even without spans, since it
 * also adds the missing output rows. Failures travel as exceptions up to reported, which wraps the
 * whole job and also each converted column, so one bad column doesn't stop the next.
 */
#include "columncopies.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <type_traits>

#include "celltexts/celltexts.h"
#include "cfaces/cfaces.h"
#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls/fitscalls.h"
#include "messages/messages.h"

using quvels::RowsToCopy;

namespace {

// A description taken before the copy starts. rows isn't updated when rows are added, and
// copyBytes relies on that old count to tell existing output rows from new ones.
struct Table {
    explicit Table(fitsfile* opened) : file(opened) {
        int status = 0;
        // Also makes this HDU the one that the rest describes.
        fits_get_num_rowsll(file, &rows, &status);
        fits_get_hdu_type(file, &type, &status);
        if (status != 0) throw cfaces::Failure(status, "no table");
        const auto described = cfitsiostate::columns(file);
        // describeField changes types and repeats, so it works on copies and leaves the described
        // columns alone.
        columns.assign(described.begin(), described.end());
        rowLength = cfitsiostate::rowLength(file);
        if (type == ASCII_TBL)
            for (tcolumn& column : columns) describeField(column);
    }

    /// The FITS library keeps all fields of an ASCII table as texts.
    static void describeField(tcolumn& column) {
        int status = 0;
        fits_ascii_tform(column.tform, &column.tdatatype, nullptr, nullptr, &status);
        // A text field gets its width as repeat, as 5A has in a binary table, so elementsOf finds
        // one element in it, just as in a number field.
        column.trepeat = column.tdatatype == TSTRING ? column.twidth : 1;
    }
    fitsfile* file;
    LONGLONG rows = 0;
    int type = 0;
    std::vector<tcolumn> columns;
    long long rowLength = 0;
};

// The library marks variable-length columns with a negative type code.
bool isList(const tcolumn& column) { return column.tdatatype < 0; }
int typeOf(const tcolumn& column) { return std::abs(column.tdatatype); }

bool isSameScale(const tcolumn& a, const tcolumn& b) {
    return a.tscale == b.tscale && a.tzero == b.tzero;
}

/// What the FITS library counts in a cell.
long long elementsOf(const tcolumn& column) {
    // Bits are counted in whole bytes, so 10 bits give 2.
    if (typeOf(column) == TBIT) return (column.trepeat + 7) / 8;
    // The repeat of a text column counts characters: 20 characters in texts of 5 are 4 elements. A
    // width of 0 gives none instead of a division by zero.
    if (typeOf(column) == TSTRING) return column.twidth > 0 ? column.trepeat / column.twidth : 0;
    return column.trepeat;
}

long long bytesOf(const tcolumn& column, int tableType) {
    if (tableType == ASCII_TBL) return column.twidth;
    // The repeat is already in bytes here and must not be multiplied by the width.
    if (typeOf(column) == TSTRING) return column.trepeat;
    return typeOf(column) == TBIT ? elementsOf(column) : column.trepeat * column.twidth;
}

/// Columns whose numbers are known to both tables.
struct Pair {
    int input, output;  ///< from 1 on
    // These refer into the columns of the two Tables, which must outlive the pair.
    const tcolumn &from, &to;
};

// Tells whether a cell's bytes mean the same in both tables. A list fails, because its cell holds
// only a length and a position in its own table's heap. The null values matter only when nulls are
// kept, as equal bytes could then be a null on one side and a number on the other.
bool isStoredAlike(const Table& input, const Table& output, const Pair& pair, bool keepsNulls) {
    const auto& [in, out, from, to] = pair;
    const bool isAscii = input.type == ASCII_TBL;
    return input.type == output.type && !isList(from) && from.tdatatype == to.tdatatype &&
           from.trepeat == to.trepeat && from.twidth == to.twidth && isSameScale(from, to) &&
           (!isAscii || std::strcmp(from.tform, to.tform) == 0) &&
           (!keepsNulls ||
            (from.tnull == to.tnull && (!isAscii || std::strcmp(from.strnull, to.strnull) == 0)));
}

/// Bytes that move together in each row.
struct Span {
    // from and to are byte offsets within a row, starting at 0.
    long long from, to, length;
};

/// Neighbours in both tables become one span.
void add(std::vector<Span>& spans, const Span& next) {
    if (!spans.empty()) {
        Span& last = spans.back();
        // Both sides must continue without a gap: 4 bytes from 0 to 8 and then 2 bytes from 4 to
        // 12 become 6 bytes from 0 to 8.
        if (last.from + last.length == next.from && last.to + last.length == next.to) {
            last.length += next.length;
            return;
        }
    }
    spans.push_back(next);
}

/// Moves whole rows, since a call for each column and block costs many times as much. Other columns
/// of the output keep what they have; missing rows are added.
void copyBytes(const Table& input, const Table& output, const RowsToCopy& rows,
               const std::vector<Span>& spans) {
    constexpr long long bufferSize = 1 << 19;
    const long long longest = std::max({input.rowLength, output.rowLength, 1LL});
    // The longer row decides: with rows of 100 and 200 bytes, 524288 / 200 gives blocks of 2621
    // rows. A row longer than the buffer is still moved, one at a time.
    const long long block = std::max(1LL, bufferSize / longest);
    std::vector<unsigned char> from, to;
    int status = 0;
    for (long long done = 0; done < rows.count && status == 0; done += block) {
        const long long count = std::min(block, rows.count - done), first = rows.output + done;
        // The part of this block that the output already has. With 10 rows there, a block of 5
        // from row 8 on has 3 present and 2 to add.
        const long long present = std::clamp(output.rows - first + 1, 0LL, count);
        // Without spans there is nothing to move, but missing rows must still be written.
        if (spans.empty() && present == count) continue;
        from.resize(count * input.rowLength);
        // New rows start out as blanks in an ASCII table and as zeros in a binary one, which is
        // what columns without a span keep there.
        to.assign(count * output.rowLength, output.type == ASCII_TBL ? ' ' : 0);
        if (!spans.empty())
            fits_read_tblbytes(input.file, rows.input + done, 1, std::ssize(from), from.data(),
                               &status);
        // Whole rows are written back below, so the existing ones are read first; otherwise the
        // other columns would be overwritten with the filling. If a read fails, status keeps the
        // write from happening.
        if (present > 0)
            fits_read_tblbytes(output.file, first, 1, present * output.rowLength, to.data(),
                               &status);
        for (long long row = 0; row < count; ++row)
            for (const Span& span : spans)
                std::memcpy(&to[row * output.rowLength + span.to],
                            &from[row * input.rowLength + span.from], span.length);
        fits_write_tblbytes(output.file, first, 1, std::ssize(to), to.data(), &status);
    }
    if (status != 0) throw cfaces::Failure(status, "rows can't be copied");
}

/// While it lives, numbers are those that the file stores.
class Unscaled {
public:
    // This changes only the scaling that the library applies, not the keys in the header. The
    // destructor restores the old one, also when the copy throws.
    Unscaled(fitsfile* file, int column, const tcolumn& old)
        : file_(file), column_(column), scale_(old.tscale), zero_(old.tzero) {
        set(1, 0);
    }
    ~Unscaled() { set(scale_, zero_); }
    Unscaled(const Unscaled&) = delete;
    Unscaled& operator=(const Unscaled&) = delete;

private:
    void set(double scale, double zero) const {
        int status = 0;
        fits_set_tscale(file_, column_, scale, zero, &status);
    }
    fitsfile* file_;
    int column_;
    double scale_, zero_;
};

bool isWhole(int type) {
    return type == TBIT || type == TBYTE || type == TSHORT || type == TLONG || type == TLONGLONG;
}

// Copies one column that can't be moved as bytes. copyValues decides about scaling, copyRows about
// the block size, and copyNumbers about the type in which values travel. A missing null value or
// an overflow is only noted on the way and thrown after the last row, so the remaining rows are
// copied all the same; other failures end the column at once.
class Converter {
public:
    Converter(const Table& input, const Table& output, const Pair& pair, bool keepsNulls)
        : input_(input), output_(output), pair_(pair), keepsNulls_(keepsNulls) {}

    void copy(const RowsToCopy& rows) {
        copyValues(rows);
        if (lacksNull_) throw cfaces::Failure(NO_NULL, "the output has no null value");
        if (hasOverflow_) throw cfaces::Failure(NUM_OVERFLOW, "values don't fit the output");
    }

private:
    void copyValues(const RowsToCopy& rows) {
        const bool isText = typeOf(pair_.from) == TSTRING || typeOf(pair_.to) == TSTRING;
        // With different scalings the library has to apply both. With equal ones the stored
        // numbers can go across as they are, without rounding by the scale.
        if (isText || !isSameScale(pair_.from, pair_.to)) return copyRows(rows, isText);
        const Unscaled from(input_.file, pair_.input, pair_.from);
        const Unscaled to(output_.file, pair_.output, pair_.to);
        // From here on whole columns deliver whole numbers, so copyNumbers may pass them on as
        // integers.
        isStored_ = true;
        copyRows(rows, false);
    }

    void copyRows(const RowsToCopy& rows, bool isText) {
        const long long each = elementsOf(pair_.from);
        // When cells on both sides have a fixed and equal number of elements, one call can run on
        // from row to row. Otherwise each row needs its own call.
        const bool isEven = !isList(pair_.from) && !isList(pair_.to) && !isText && each > 0 &&
                            each == elementsOf(pair_.to);
        constexpr long long mostElements = 1 << 16;
        // With 10 elements in a cell, 65536 / 10 gives 6553 rows at once; a cell with more than
        // 65536 elements is copied alone.
        const long long block = isEven ? std::max(1LL, mostElements / each) : 1;
        for (long long done = 0; done < rows.count; done += block) {
            inputRow_ = rows.input + done;
            outputRow_ = rows.output + done;
            if (isEven)
                copyNumbers(each * std::min(block, rows.count - done));
            else
                copyCell(isText);
            if (status_ != 0) throw cfaces::Failure(status_, "a column can't be copied");
        }
    }

    void copyCell(bool isText) {
        LONGLONG count = elementsOf(pair_.from), offset = 0;
        if (isList(pair_.from))
            fits_read_descriptll(input_.file, pair_.input, inputRow_, &count, &offset, &status_);
        // An empty list needs its descriptor written, since copying no elements would leave the
        // old one in place.
        if (isList(pair_.to) && count == 0) {
            fits_write_descript(output_.file, pair_.output, outputRow_, 0, 0, &status_);
        } else if (isText) {
            copyTexts(isList(pair_.from) ? 1 : count);
        } else if (typeOf(pair_.from) == TBIT && typeOf(pair_.to) == TBIT) {
            copyBits(isList(pair_.from) ? count : pair_.from.trepeat);
        } else {
            // The descriptor of a bit list counts bits, while numbers are read from bits byte by
            // byte.
            if (isList(pair_.from) && typeOf(pair_.from) == TBIT) count = (count + 7) / 8;
            // A fixed output cell takes no more than it holds, as further elements would run into
            // the next row. When the input has fewer, the rest of the cell stays as it is.
            copyNumbers(isList(pair_.to) ? count
                                         : std::min<long long>(count, elementsOf(pair_.to)));
        }
    }

    void copyTexts(long long count) {
        if (!isList(pair_.to)) count = std::min(count, elementsOf(pair_.to));
        auto texts = celltexts::read(input_.file, pair_.input, inputRow_, 1, count, "", &status_);
        for (long long element = 1; element <= std::ssize(texts); ++element) {
            char* start = texts[element - 1].data();
            fits_write_col(output_.file, TSTRING, pair_.output, outputRow_, element, 1, &start,
                           &status_);
        }
    }

    void copyBits(long long count) {
        if (!isList(pair_.to)) count = std::min<long long>(count, pair_.to.trepeat);
        std::vector<char> bits(count);
        fits_read_col_bit(input_.file, pair_.input, inputRow_, 1, count, bits.data(), &status_);
        fits_write_col_bit(output_.file, pair_.output, outputRow_, 1, count, bits.data(), &status_);
    }

    void copyNumbers(long long count) {
        // Whole numbers travel as 64 bit integers only while scaling is off; doubles would lose
        // digits beyond 2 to the power of 53. A complex element takes two doubles, hence the 2
        // parts.
        const int from = typeOf(pair_.from), to = typeOf(pair_.to);
        if (count == 0) return;
        if (from == TLOGICAL || to == TLOGICAL)
            copyAs<char>(TLOGICAL, count, 1);
        else if (from == TCOMPLEX || from == TDBLCOMPLEX)
            copyAs<double>(TDBLCOMPLEX, count, 2);
        else if (isStored_ && isWhole(from) && isWhole(to))
            copyAs<LONGLONG>(TLONGLONG, count, 1);
        else
            copyAs<double>(TDOUBLE, count, 1);
    }

    template <typename Number>
    void copyAs(int type, long long count, int parts) {
        std::vector<Number> values(count * parts);
        int anyNull = 0;
        // Where every null will be marked, the stored value needn't fit into the column. A pair of
        // numbers that aren't any is null by itself.
        Number substitute = 1;
        // Nulls can be marked in an ASCII field, in a column that isn't whole, and in a whole one
        // with a null value of its own. Elsewhere no substitute is given, so the stored number is
        // read and stays in the output.
        const bool areAllMarked = keepsNulls_ && parts == 1 &&
                                  (output_.type == ASCII_TBL || !isWhole(typeOf(pair_.to)) ||
                                   pair_.to.tnull != cfitsiostate::noNull);
        fits_read_col(input_.file, type, pair_.input, inputRow_, 1, count,
                      areAllMarked ? &substitute : nullptr, values.data(), &anyNull, &status_);
        if constexpr (std::is_same_v<Number, double>)
            fitscalls::roundForWriting<double>(output_.file, values, pair_.output);
        fits_write_col(output_.file, type, pair_.output, outputRow_, 1, count, values.data(),
                       &status_);
        // All have been written, those that don't fit as the nearest number.
        if (status_ == NUM_OVERFLOW) {
            // Noted for copy to throw at the end; the cleared status lets the nulls of this block
            // and the later rows go on.
            hasOverflow_ = true;
            status_ = 0;
        }
        if (!keepsNulls_ || lacksNull_ || parts > 1 || status_ != 0) return;
        std::vector<char> areNull(count);
        // The first read told only whether there are nulls, not where. This one is for the flags;
        // the values aren't used again.
        fits_read_colnull(input_.file, type, pair_.input, inputRow_, 1, count, values.data(),
                          areNull.data(), &anyNull, &status_);
        if (anyNull) markNulls(areNull);
    }

    void markNulls(const std::vector<char>& areNull) {
        // A list is one cell, however long. The result isn't 0, because copyNumbers returns early
        // when there is nothing to copy.
        const long long each = isList(pair_.to) ? std::ssize(areNull) : elementsOf(pair_.to);
        for (auto start = areNull.begin(); status_ == 0 && !lacksNull_;) {
            start = std::find(start, areNull.end(), 1);
            if (start == areNull.end()) return;
            const auto end = std::find(start, areNull.end(), 0);
            const long long place = start - areNull.begin();
            // A run of nulls is marked in one call. With 3 elements in a cell, nulls at places 4
            // and 5 start at 4 / 3 = 1 row further down, at element 4 % 3 + 1 = 2, and count 2.
            markNulls(outputRow_ + place / each, place % each + 1, end - start);
            start = end;
        }
    }

    void markNulls(long long row, long long element, long long count) {
        fits_write_col_null(output_.file, pair_.output, row, element, count, &status_);
        if (status_ != NO_NULL) return;
        status_ = 0;
        // Then the stored values stay, and the other rows must still be copied.
        lacksNull_ = output_.type != ASCII_TBL;
        // A whole binary column without a null value can't be marked, but an ASCII field can be
        // given a null text now.
        if (lacksNull_) return;
        fits_clear_errmsg();
        std::string text = cfaces::fromPadded(snldef_.text, sizeof snldef_.text);
        // A part of it could be a number.
        if (std::ssize(text) > pair_.to.twidth) text = "*";
        const std::string key = "TNULL" + std::to_string(pair_.output);
        // The key records the null text in the header, and the next call makes the library use it
        // at once, which the second attempt to write needs.
        fits_update_key(output_.file, TSTRING, key.c_str(), text.data(), " ", &status_);
        fits_set_atblnull(output_.file, pair_.output, text.data(), &status_);
        fits_write_col_null(output_.file, pair_.output, row, element, count, &status_);
    }

    const Table &input_, &output_;
    const Pair pair_;
    const bool keepsNulls_;
    bool isStored_ = false, lacksNull_ = false, hasOverflow_ = false;
    long long inputRow_ = 0, outputRow_ = 0;
    int status_ = 0;
};

template <typename Call>
void reported(Call call) {
    int status = 0;
    cfaces::guarded(&status, call);
    quvels::reportFitsStatus(status);
}

// Moves both row numbers on past the copied block, ready for the next call. They advance and
// status becomes 0 even when a column failed, since copyColumns has reported that itself. Negative
// counts are taken as 0.
void copyForFace(const int* input, const int* output, int* inputRow, int* outputRow,
                 const int* columnCount, const int* rowCount, const int* columns, int* status,
                 bool keepsNulls) {
    const int count = std::max(*rowCount, 0);
    quvels::copyColumns(CUnit2FITS(*input), CUnit2FITS(*output), {*inputRow, *outputRow, count},
                        {columns, columns + std::max(*columnCount, 0)}, keepsNulls);
    *inputRow += count;
    *outputRow += count;
    *status = 0;
}

}  // namespace

void quvels::copyColumns(fitsfile* input, fitsfile* output, const RowsToCopy& rows,
                         const std::vector<int>& columns, bool keepsNulls) {
    reported([&] {
        const Table from(input), to(output);
        std::vector<Span> spans;
        std::vector<Pair> others;
        for (int i = 0; i < std::ssize(columns); ++i) {
            // The place in the list is the output column, the entry is the input column: 3, 0, 1
            // fills output column 1 from 3, leaves 2 alone and fills 3 from 1.
            if (columns[i] <= 0) continue;
            if (columns[i] > std::ssize(from.columns) || i >= std::ssize(to.columns)) {
                reportFitsStatus(BAD_COL_NUM);
                continue;
            }
            const Pair pair{columns[i], i + 1, from.columns[columns[i] - 1], to.columns[i]};
            if (isStoredAlike(from, to, pair, keepsNulls))
                add(spans, {pair.from.tbcol, pair.to.tbcol, bytesOf(pair.from, from.type)});
            else
                others.push_back(pair);
        }
        copyBytes(from, to, rows, spans);
        for (const Pair& pair : others)
            reported([&] { Converter(from, to, pair, keepsNulls).copy(rows); });
    });
}

void fimcol_(const int* input, const int* output, int* inputRow, int* outputRow,
             const int* columnCount, const int* rowCount, const char*, const int* columns,
             const int*, int* status, int) {
    copyForFace(input, output, inputRow, outputRow, columnCount, rowCount, columns, status, false);
}

void fnmcol_(const int* input, const int* output, int* inputRow, int* outputRow,
             const int* columnCount, const int* rowCount, const char*, const int* columns,
             const int*, int* status, int) {
    constexpr int length = sizeof snldef_.text;
    // markNulls takes the null text for ASCII fields from here, so a blank one is replaced first.
    // The replacement stays in this shared text after the call.
    if (cfaces::fromPadded(snldef_.text, length).empty())
        cfaces::toPadded("NaN", snldef_.text, length);
    copyForFace(input, output, inputRow, outputRow, columnCount, rowCount, columns, status, true);
}

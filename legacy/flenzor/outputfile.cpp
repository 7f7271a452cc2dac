/*
 * Builds the output file in the order in which its parts are written. create_flickering_file
 * starts it with an event table that has no rows yet, addPixelsTable later appends PIXELS with its
 * header and columns, writePixels fills that table phase by phase, and copyGoodTimes adds the last
 * extension. requireColumnKeywords belongs before all of these, because it looks for the same
 * keywords that addPixelsTable copies much later. Failed CFITSIO calls become exceptions that
 * carry the status number.
 */
#include "outputfile.h"

#include <algorithm>
#include <stdexcept>

#include "fitscalls/times.h"
#include "libzwutils_2.7/zwutils.h"
#include "qorlog.h"

namespace flenzor {
namespace {

// Chooses the pair of read and write calls in copyKeyword, so that a value keeps its type on the
// way.
enum class KeywordType { real, whole, text };

// What PIXELS takes over for x and y. An entry added here is both demanded of the input and
// copied. FITS keywords have at most eight characters, so a prefix of five leaves room for column
// numbers up to 999.
constexpr struct ColumnKeyword {
    const char* prefix;
    KeywordType type;
} columnKeywords[] = {{"TCRPX", KeywordType::real},  {"TCRVL", KeywordType::real},
                      {"TCDLT", KeywordType::real},  {"TCTYP", KeywordType::text},
                      {"TCUNI", KeywordType::text},  {"TNULL", KeywordType::whole},
                      {"TLMIN", KeywordType::whole}, {"TLMAX", KeywordType::whole}};

void check(int status, const std::string& message) {
    if (status != 0) throw std::runtime_error(message + " error status " + std::to_string(status));
}

void copyKeyword(qorfits::FilePtr from, const std::string& source, qorfits::FilePtr to,
                 const std::string& target, KeywordType type) {
    // There is no default, so a new KeywordType needs its own case here or its keywords are
    // silently not copied.
    switch (type) {
        case KeywordType::real:
            return qorfits::writeKeyValDbl(to, target, qorfits::getKeyValDbl(from, source), "");
        case KeywordType::whole:
            return qorfits::writeKeyValLLong(to, target, qorfits::getKeyValLLong(from, source), "");
        case KeywordType::text:
            return qorfits::writeKeyValStr(to, target, qorfits::getKeyValStr(from, source), "");
    }
}

void copy_column_keywords(qorfits::FilePtr events, qorfits::FilePtr output,
                          const ColumnKeyword& keyword, const ColumnInfo& columns,
                          const PixelsColumns& numbers) {
    const std::string prefix = keyword.prefix;
    // The number at the end of a keyword is that of the column, which differs between the tables.
    // If x is column 11 of the events and column 4 of PIXELS, TCRPX11 is read and TCRPX4 written.
    const std::pair<int, int> places[] = {{columns.x.number, numbers.x},
                                          {columns.y.number, numbers.y}};
    for (const auto& [source, target] : places)
        copyKeyword(events, prefix + std::to_string(source), output,
                    prefix + std::to_string(target), keyword.type);
}

/// Copies the keywords that describe the observation, not the table.
void copyGeneralKeywords(fitsfile* from, fitsfile* to) {
    // Keywords on the structure and columns of the event table are left out, as they would
    // contradict those of PIXELS. The continuation class goes along so that long strings arrive
    // whole.
    constexpr int classes[] = {TYP_REFSYS_KEY, TYP_COMM_KEY, TYP_CONT_KEY, TYP_USER_KEY};
    int count = 0, status = 0;
    fits_get_hdrspace(from, &count, nullptr, &status);
    // Header records count from 1. Their order is kept, which continuation records depend on.
    for (int number = 1; number <= count; ++number) {
        char card[FLEN_CARD];
        fits_read_record(from, number, card, &status);
        if (std::ranges::count(classes, fits_get_keyclass(card)))
            fits_write_record(to, card, &status);
    }
    check(status, "unable to copy header from infile to extension PIXELS");
}

void stampParameters(qorfits::FilePtr output) {
    int status = 0;
    ZWpar_stamp(qorfits::cfitsio(output), 0, &status);
    check(status, "unable to write the parameters to the history");
}

PixelsColumns insertColumns(fitsfile* table, const ColumnInfo& columns, bool hasFraction) {
    int count = 0;
    // Appends a column and returns its number. Optional columns that are skipped use up no number
    // and keep 0: with a chip column x is number 4, without one it is 3.
    const auto insert = [&](const std::string& name, const char* format) {
        int status = 0;
        fits_insert_col(table, ++count, const_cast<char*>(name.c_str()), const_cast<char*>(format),
                        &status);
        check(status, "unable to insert column");
        return count;
    };
    PixelsColumns numbers;
    numbers.start = insert("START", "1D");
    numbers.stop = insert("STOP", "1D");
    // An unsigned byte, which holds chip numbers from 0 to 255.
    if (columns.chip.isUsed()) numbers.chip = insert(columns.chip.name, "1B");
    numbers.x = insert(columns.x.name, "1I");
    numbers.y = insert(columns.y.name, "1I");
    // A signed 16-bit integer, so counts above 32767 don't fit; writeColumn has a hint for that
    // case.
    numbers.counts = insert("COUNTS", "1I");
    if (hasFraction) numbers.fraction = insert("FRACTION", "1D");
    if (columns.channel.isUsed()) numbers.channel = insert(columns.channel.name, "1I");
    return numbers;
}

void createFile(const std::string& name, qorfits::FilePtr& output) {
    try {
        qorfits::create(name, "", &output);
    } catch (const std::exception&) {
        // The log gets a likely cause, while the exception goes on unchanged to end the run.
        qorlog_err("create_flickering_file", "Failed to create flickering file. File exists?\n");
        throw;
    }
}

/// Writes a value of each pixel, unless the column isn't there.
template <typename Value>
void writeColumn(fitsfile* table, int column, const std::string& name, long long firstRow,
                 const std::vector<FlickeringPixel>& pixels, Value value) {
    if (column == 0) return;
    // Doubles hold each int exactly, and CFITSIO converts them to the type of the column, so one
    // call serves all columns.
    std::vector<double> values(pixels.size());
    std::ranges::transform(pixels, values.begin(), value);
    int status = 0;
    fits_write_col(table, TDOUBLE, column, firstRow, 1, static_cast<LONGLONG>(values.size()),
                   values.data(), &status);
    // Only COUNTS gets the advice: shorter phases hold fewer counts per pixel, but an overflow in
    // another column wouldn't go away with them.
    const char* const advice =
        status == NUM_OVERFLOW && name == "COUNTS"
            ? ": a pixel has more than 32767 counts in a phase; a larger n_division gives fewer"
            : "";
    if (status != 0)
        throw std::runtime_error("unable to write to column " + name + " error status " +
                                 std::to_string(status) + advice);
}

}  // namespace

// Fails at the first keyword that isn't there, before the search has spent any time.
void requireColumnKeywords(qorfits::FilePtr events, const ColumnInfo& columns) {
    for (const ColumnKeyword& keyword : columnKeywords)
        for (const RangedColumn* column : {&columns.x, &columns.y}) {
            const std::string key = keyword.prefix + std::to_string(column->number);
            if (!qorfits::keywordExists(events, key))
                throw std::runtime_error("The " + column->name + " column of " +
                                         qorfits::fileName(events) + " has no " + key +
                                         " keyword, which the table of pixels needs");
        }
}

void create_flickering_file(qorfits::FilePtr events, const FlickParams& par,
                            qorfits::FilePtr& output) {
    createFile(par.outfile, output);
    // The parameters stand before the report, not where closing the file would put them.
    qorfits::disableParameterStamping(output);
    // Only the copied header and columns are wanted here; RowCopier brings the rows that are kept.
    qorfits::addHDU(events, "EVENTS", output, "EVENTS");
    stampParameters(output);
}

// The input must still stand at EVENTS, whose header is read here. The columns go in before their
// keywords, since only insertColumns knows the numbers that the keywords end in.
PixelsColumns addPixelsTable(qorfits::FilePtr events, const ColumnInfo& columns,
                             const FlickParams& par, qorfits::FilePtr output) {
    qorfits::addEmptyTbl(output, "PIXELS");
    copyGeneralKeywords(qorfits::cfitsio(events), qorfits::cfitsio(output));
    stampParameters(output);
    // The fraction is worth a column only when duration is set; otherwise each interval is simply
    // its phase.
    const PixelsColumns numbers = insertColumns(qorfits::cfitsio(output), columns, par.duration);
    for (const ColumnKeyword& keyword : columnKeywords)
        copy_column_keywords(events, output, keyword, columns, numbers);
    return numbers;
}

void writePixels(fitsfile* table, const PixelsColumns& numbers, const ColumnInfo& columns,
                 const std::vector<FlickeringPixel>& pixels) {
    int status = 0;
    // Asked once, before the first column is written. That write makes the table longer, so a
    // count taken again for the next column would put its values further down. With 3 rows
    // present, all columns start at row 4.
    LONGLONG rows = 0;
    fits_get_num_rowsll(table, &rows, &status);
    check(status, "unable to get number of rows from extension PIXELS");
    const auto write = [&](int column, const std::string& name, auto value) {
        writeColumn(table, column, name, rows + 1, pixels, value);
    };
    using Pixel = const FlickeringPixel&;
    write(numbers.start, "START", [](Pixel pixel) { return pixel.interval.start; });
    write(numbers.stop, "STOP", [](Pixel pixel) { return pixel.interval.stop; });
    write(numbers.chip, columns.chip.name, [](Pixel pixel) { return pixel.chip; });
    write(numbers.x, columns.x.name, [](Pixel pixel) { return pixel.x; });
    write(numbers.y, columns.y.name, [](Pixel pixel) { return pixel.y; });
    write(numbers.counts, "COUNTS", [](Pixel pixel) { return pixel.counts; });
    // The length of the whole observation, not of the phase: a pixel that flickers for 250 s of
    // 1000 s gets 0.25, however many phases there are.
    const double duration = columns.tstop - columns.tstart;
    write(numbers.fraction, "FRACTION",
          [&](Pixel pixel) { return (pixel.interval.stop - pixel.interval.start) / duration; });
    write(numbers.channel, columns.channel.name, [](Pixel pixel) { return pixel.meanChannel(); });
}

void copyGoodTimes(qorfits::FilePtr events, qorfits::FilePtr output) {
    fitsfile* const input = qorfits::cfitsio(events);
    int status = 0;
    // An input without good times is no error, and the output then goes without them. Any other
    // failure stays in status, makes the copy do nothing and is reported by check.
    if (fitscalls::moveToGoodTimes(input, &status) == BAD_HDU_NUM) return;
    fits_copy_hdu(input, qorfits::cfitsio(output), 0, &status);
    check(status, "unable to copy the good times of " + qorfits::fileName(events));
}

}  // namespace flenzor

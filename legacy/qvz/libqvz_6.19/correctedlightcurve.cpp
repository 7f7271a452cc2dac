/*
 * Writes light curves with corrected rates as new FITS files, starting from copies of the input's
 * HDUs. One entry point creates the output with just the primary header and leaves both files open
 * for the caller; the other writes a complete file, with the primary, the table and its new
 * values. Each step checks the CFITSIO status and throws on failure, and the entry points turn
 * that into messages, since they return no status.
 */
#include <fitsio.h>

#include <algorithm>
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "fitsunits/fitsunits.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "libzwutils_2.7/outputfile.h"
#include "lightcurvecorrections.h"
#include "messages/messages.h"
#include "reports.h"

namespace qvz {
namespace {

// Room kept in each copied header, so that the keywords written afterwards needn't push the data
// back.
constexpr int addedKeywords = 10;

void require(int status, const char* complaint) {
    if (status) throw cfaces::Failure(status, complaint);
}

// Where the complaint is empty, the FITS status alone tells what went wrong.
void report(const cfaces::Failure& failure) {
    if (*failure.what()) jyv::error(failure.what());
    quvels::reportFitsStatus(failure.status);
}

/// Sets AUTHOR, or else CREATOR; a header without them stays so.
void setAuthor(fitsfile* file, const std::string& author) {
    // Returns after the first that exists, so CREATOR stays untouched in a header with both.
    for (const char* keyword : {"AUTHOR", "CREATOR"}) {
        if (!readKey<std::string>(file, keyword)) continue;
        int status = 0;
        fits_modify_key_str(file, keyword, author.c_str(), nullptr, &status);
        return require(status, "");
    }
}

/// Replaces an old file.
void create(int unit, const std::string& path) {
    int status = 0;
    // The exclamation mark makes CFITSIO overwrite; without it, an existing file would be an
    // error.
    fitscalls::createUnit(unit, "!" + path, &status);
    require(status, "unable to open outfile");
}

/// An author's text keeps its blanks.
void copyPrimary(fitsfile* from, fitsfile* to, std::string author) {
    constexpr std::size_t longestAuthor = 80;
    int status = 0;
    fits_movabs_hdu(from, 1, nullptr, &status);
    require(status, "unable to move to new HDU");
    fits_copy_hdu(from, to, addedKeywords, &status);
    require(status, "unable to copy primary extension");
    author += "/QVZ/QGV";
    // Cuts a long text but never lengthens a short one. The suffix comes before the cut, so it is
    // what a long author loses first.
    author.resize(std::min(author.size(), longestAuthor));
    setAuthor(to, author);
    fits_write_date(to, &status);
    require(status, "");
}

// How corrections is read depends on mode: for 1 it is a single number, above 1 it has one value
// for each row, and otherwise it isn't read.
struct Corrected {
    std::string inputName, collimatorFile;
    int rowCount;
    const float *rates, *errors;
    int mode;
    const float* corrections;
};

// The first name found wins, so RATE is taken before COUNTS. Column numbers start at 1, which
// leaves 0 for a missing one.
int requireColumn(fitsfile* file, std::initializer_list<const char*> names, const char* complaint) {
    for (const char* name : names)
        if (const int column = findColumn(file, name)) return column;
    throw cfaces::Failure(COL_NOT_FOUND, complaint);
}

struct NewValues {
    int column;
    const float* values;
    float* undefined;  ///< the value that stands for it
    const char* complaint;
};

/// In stretches of rows: column by column, the whole file would pass once for each.
void writeColumns(fitsfile* file, const std::vector<NewValues>& columns, int rowCount) {
    int status = 0;
    long stretch = 1;
    // The number of rows that CFITSIO handles best at once. With 2500 rows and a stretch of 1000,
    // the loop writes 1000, 1000 and 500.
    fits_get_rowsize(file, &stretch, &status);
    for (long row = 0; row < rowCount; row += stretch)
        for (const auto& [column, values, undefined, complaint] : columns) {
            const long count = std::min(stretch, rowCount - row);
            // The rounding needs values it can change, and the caller's are const.
            std::vector<float> copy(values + row, values + row + count);
            fitscalls::roundForWriting<float>(file, copy, column);
            // FITS rows count from 1. Values equal to undefined are written as nulls; with a null
            // pointer, all are written as they are.
            fits_write_colnull(file, TFLOAT, column, row + 1, 1, count, copy.data(), undefined,
                               &status);
            require(status, complaint);
        }
}

/// Nothing, but a warning, for a status other than 0.
void writeHistory(fitsfile* file, const Corrected& light, int status) {
    constexpr std::size_t longest = 120;
    // CFITSIO does nothing when status already is an error, so a failure handed in skips both
    // lines and leads to the warning. A line longer than one card goes on in the next.
    for (const std::string& line :
         {"Input file " + light.inputName, "Collimator Cube file " + light.collimatorFile})
        fits_write_history(file, line.substr(0, longest).c_str(), &status);
    if (status) jyv::error("WARNING: cannot write HISTORY keyword");
}

void writeValues(fitsfile* file, int rate, int error, int columnCount, const Corrected& light) {
    constexpr int decimals = 4;
    float undefined = -99;
    int status = 0;
    std::vector<NewValues> columns{
        {rate, light.rates, &undefined, "unable to write rate array"},
        {error, light.errors, &undefined, "unable to write error array"}};
    if (light.mode == 1) {
        // One correction for all rows fits in the header; this changes the keyword or adds it.
        fits_update_key_flt(file, "COLL_CORR", light.corrections[0], decimals,
                            "Collimator Correction", &status);
        require(status, "unable to write coll. correction header value");
    } else if (light.mode > 1) {
        char name[] = "COLLIMAT", format[] = "E";
        // The column goes behind the last one, so the numbers of rate and error stay valid. It
        // must be there before writeColumns asks for the stretch, which depends on the length of a
        // row.
        fits_insert_col(file, columnCount + 1, name, format, &status);
        require(status, "unable to insert new column array");
        columns.push_back(
            {columnCount + 1, light.corrections, nullptr, "unable to write coll. resp. array"});
    }
    writeColumns(file, columns, light.rowCount);
}

void copyLightCurve(fitsfile* input, fitsfile* output, const Corrected& light) {
    int status = 0, columnCount = 0;
    // The output still stands at its primary HDU here; the copy below moves it on to the table.
    fits_write_chksum(output, &status);
    require(status, "unable to write checksums in output primary");
    fits_movabs_hdu(input, 2, nullptr, &status);
    require(status, "unable to move to extension");
    fits_get_num_cols(input, &columnCount, &status);
    require(status, "unable to get column names (TTYPE values)");
    // The columns are looked up in the input before the copy, so a table without them is refused
    // early. The copy has the same numbers.
    const int rate =
        requireColumn(input, {"RATE", "COUNTS"}, "unable to get column number for RATE or COUNTS");
    const int error = requireColumn(input, {"ERROR"}, "unable to get column number for ERROR");
    fits_copy_hdu(input, output, addedKeywords, &status);
    require(status, "could not copy the extension");
    // A failure, such as a header without VIGNAPP, is reported but doesn't stop the writing of the
    // values.
    const int failed =
        quietly([&](int* s) { fits_modify_key_log(output, "VIGNAPP", 1, nullptr, s); });
    if (failed) reportError("unable to modify VIGNAPP value", failed);
    // A history would tell of a correction that the header doesn't know.
    writeHistory(output, light, failed);
    fits_write_date(output, &status);
    writeValues(output, rate, error, columnCount, light);
    // Comes last, as any later change to the header or data would make the checksums wrong.
    fits_write_chksum(output, &status);
    require(status, "unable to write checksums in output extension");
}

void writeCorrected(fitsfile* input, const std::string& name, const Corrected& light) {
    constexpr std::size_t authorLength = 21;
    std::string author = "QVZCOL";
    // With the padding, the suffix that copyPrimary adds starts at the 22nd character.
    author.resize(authorLength, ' ');
    zwutils::OutputFile output(name, true);
    copyPrimary(input, output, author);
    copyLightCurve(input, output, light);
    // Reached only when both HDUs are written; a failure is thrown past it.
    output.finish(0);
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;

void wrtprim_(const int* input, const int* output, const int* isInputOpen, int* isOutputOpen,
              const char* name, const char* author, int nameLength, int authorLength) {
    const std::string path = fromPadded(name, nameLength);
    try {
        // Refuses the input itself.
        zwutils::checkOutput(path, true);
        qvz::create(*output, path);
        *isOutputOpen = 1;
        // The flag was set just before, so a failure in here also closes the new file below.
        qvz::copyPrimary(CUnit2FITS(*input), CUnit2FITS(*output),
                         std::string(quvels::wholeText(author, authorLength)));
        // Success leaves both units open for the caller to go on with; only failures reach the
        // closing.
        return;
    } catch (const cfaces::Failure& failure) {
        qvz::report(failure);
    } catch (const std::runtime_error& error) {
        jyv::error("unable to open outfile");
        jyv::error(error.what());
    }
    if (*isInputOpen) qvz::closeUnit(*input);
    if (*isOutputOpen) qvz::closeUnit(*output);
}

void wt_clrsplc_(const int* input, const char* inputName, const int* isInputOpen,
                 const char* collimatorFile, const char* outputName, const int* rowCount,
                 const float* rates, const float* errors, const int* mode, const float* corrections,
                 const void*, int inputNameLength, int collimatorFileLength, int outputNameLength) {
    try {
        qvz::writeCorrected(CUnit2FITS(*input), fromPadded(outputName, outputNameLength),
                            {fromPadded(inputName, inputNameLength),
                             fromPadded(collimatorFile, collimatorFileLength), *rowCount, rates,
                             errors, *mode, corrections});
    } catch (const cfaces::Failure& failure) {
        qvz::report(failure);
    } catch (const std::runtime_error& error) {
        jyv::error(error.what());
    }
    // Unlike in wrtprim_, the input is closed after success too.
    if (*isInputOpen) qvz::closeUnit(*input);
}

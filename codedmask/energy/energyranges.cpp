/*
 * Turns a description of energy bins into arrays of lower and upper bounds. read_ebins takes the
 * text as a list of ranges first, then as the name of a FITS file with an EBOUNDS table, and last
 * as the name of a text file that holds such a list. Lists from either source go through
 * parse_franges, which splits them with parseRange. The callers own the arrays, and a count of 0
 * means failure.
 */
#include <algorithm>
#include <cctype>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <sstream>
#include <string>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "jorvask.h"
#include "text/plainlocale.h"
#include "text/text.h"
#include "zwio.h"

namespace {

// The forms are bits: 1 for a lower bound, 2 for an upper one, 3 for both. parse_frange returns
// them as plain numbers, so they must not change.
enum Form { dash = 0, from = 1, to = 2, both = 3, invalid = 126 };

struct Range {
    Form form = invalid;
    float low = 0, high = 0;
    int length = 0;  ///< of its text
};

// The forms are tried from the fullest down: "10-20", "10-", "-20", "-". The order matters because
// "10-20" also begins like "10-". A number without a dash is invalid.
Range parseRange(const char* text) {
    const text::PlainLocale plain;
    Range range;
    int end = 0;
    if (std::sscanf(text, "%f-%f%n", &range.low, &range.high, &end) == 2)
        return {both, range.low, range.high, end};
    end = 0;
    std::sscanf(text, "%f%*[-]%n", &range.low, &end);
    if (end > 0) return {from, range.low, 0, end};
    // For "-20" the attempts above have already read -20 into low, so the result states its bounds
    // afresh: no lower one, and 20 as the upper.
    if (std::sscanf(text, "-%f%n", &range.high, &end) == 1) return {to, 0, range.high, end};
    // A dash alone counts only before the end, a comma or white space; "-x" is invalid.
    const unsigned char next = *text == '-' ? text[1] : 'x';
    if (next == '\0' || next == ',' || std::isspace(next)) return {dash, 0, 0, 1};
    return {};
}

const char* skipSpace(const char* text) {
    while (std::isspace(static_cast<unsigned char>(*text))) ++text;
    return text;
}

/// In keV. Every row must tell its bound.
void readBounds(fitsfile* fits, const char* column, float* bounds, int* status) {
    const auto read = fitscalls::readColumn<float>(fits, column, NAN, status);
    // The check runs before the copy, but the bounds are copied even when it fails, so callers
    // must look at the status.
    if (std::ranges::any_of(read, [](float bound) { return std::isnan(bound); }))
        *status = VALUE_UNDEFINED;
    std::ranges::copy(read, bounds);
}

void readRows(fitsfile* fits, float* lo, float* hi, int* status) {
    // Converted before reading, so that bounds stored in eV, for example, arrive in keV.
    cfaces::guarded(
        status, [&] { fitscalls::convertColumns(fits, {"E_MIN", "E_MAX"}, "keV"); },
        [](const std::exception& error) { std::fprintf(stderr, "ERROR: %s\n", error.what()); });
    zovtaq_chat(5, "   (reading from columns %d and %d)\n", fitscalls::findColumn(fits, "E_MIN"),
                fitscalls::findColumn(fits, "E_MAX"));
    readBounds(fits, "E_MIN", lo, status);
    readBounds(fits, "E_MAX", hi, status);
    // The file is the caller's, who may go on to write into it.
    int failed = 0;
    // Has a status of its own, as CFITSIO would skip the call if reading had failed, and its
    // result must not replace that of the reading.
    fits_set_hdustruc(fits, &failed);
}

struct Bins {
    float *lo, *hi;
    int nmax;

    // Open ends become 0 and 65536.
    int parse(const char* text) const { return parse_franges(text, lo, hi, nmax, 0, 65536); }
};

int readFitsBins(fitsfile* fits, const char* spec, const Bins& bins, const char* colname) {
    int status = 0, closing = 0;
    long count = 0;
    if (read_ebounds(fits, &count, bins.nmax, bins.lo, bins.hi, &status)) {
        std::fprintf(stderr, "ERROR: could not read energy bins from %s\n", spec);
        // read_ebounds may have stored the row count before it failed.
        count = 0;
    }
    if (!text::isEqualNoCase(colname, "ENERGY"))
        std::fprintf(stderr,
                     "\nWARNING: You have asked for ENERGY bins from file:\n    %s\n"
                     "  but the input 'energy' column name is named '%s' and not\n"
                     "  'ENERGY'.  This is a mismatch that will likely cause \n"
                     "  unexpected results.\n\n",
                     spec, colname);
    fits_close_file(fits, &closing);
    return static_cast<int>(count);
}

int readTextBins(const char* spec, const Bins& bins) {
    zovtaq_chat(5, "Attempting read of ASCII energy bins file\n");
    int count = 0;
    if (std::ifstream file{spec}) {
        // The whole file is parsed as one list, so a line break does not replace the comma:
        // "10-20," and "30-40" on two lines give two ranges, but without the comma the result is
        // 0.
        std::ostringstream all;
        all << file.rdbuf();
        const std::string text = all.str();
        zovtaq_chat(5, "   (read %d chars)\n", static_cast<int>(text.size()));
        count = bins.parse(text.c_str());
        if (count == 0)
            std::fprintf(stderr, "ERROR: could not read ASCII energy bins from %s\n", spec);
    }
    if (count == 0) std::fputs("ERROR: could not parse energy ranges or energy bin file\n", stderr);
    return count;
}

int reported(int count, const Bins& bins, const char* source) {
    if (count <= 0) return 0;
    zovtaq_chat(5, "  ...found %d energy ranges by %s\n", count, source);
    for (int i = 0; i < count; ++i) zovtaq_chat(5, "      %f    %f\n", bins.lo[i], bins.hi[i]);
    return count;
}

}  // namespace

int parse_frange(const char* text, float* lo, float* hi) {
    const Range range = parseRange(text);
    *lo = range.low;
    *hi = range.high;
    return range.form;
}

// With defaults 0 and 65536, "-10,20-" gives 0 to 10 and 20 to 65536. A comma at the end is
// accepted. One invalid range makes the whole result 0, though earlier bounds are already stored.
int parse_franges(const char* text, float* lo, float* hi, int nmax, float default_lo,
                  float default_hi) {
    if (nmax <= 0 || !lo || !hi || !text || !*text) return 0;
    // At most nmax - 1 ranges fit: for nmax 3, two are returned and a third makes the result 0.
    // read_ebounds keeps the same limit.
    for (int count = 0; count < nmax - 1;) {
        const Range range = parseRange(text);
        if (range.form == invalid) return 0;
        lo[count] = range.form == dash || range.form == to ? default_lo : range.low;
        hi[count] = range.form == dash || range.form == from ? default_hi : range.high;
        ++count;
        text = skipSpace(text + range.length);
        if (*text && *text != ',') return 0;
        if (*text) text = skipSpace(text + 1);
        if (!*text) return count;
    }
    return 0;
}

int read_ebounds(fitsfile* fptr, long* nrows, int nmax, float* lo, float* hi, int* status) {
    if (!status) return NULL_INPUT_PTR;
    if (*status) return *status;
    if (!fptr || !nrows || !lo || !hi) return *status = NULL_INPUT_PTR;
    if (fitscalls::moveToTable(fptr, "EBOUNDS", status)) return *status;
    *nrows = static_cast<long>(fitscalls::countRows(fptr, status));
    if (*status == 0 && *nrows != 0 && *nrows < nmax) {
        readRows(fptr, lo, hi, status);
        return *status;
    }
    std::fputs("ERROR: number of ebounds rows is too large\n", stderr);
    // A table without rows ends here as well, with -1; an earlier status is kept.
    if (*status == 0) *status = -1;
    return *status;
}

int read_ebins(const char* spec, float* lo, float* hi, int nmax, const char* colname) {
    if (!spec || !lo || !hi || nmax <= 0) return 0;
    const Bins bins{lo, hi, nmax};
    zovtaq_chat(5, "Attempting direct parse of energy bins\n");
    // Text that parses as ranges is never tried as a file name.
    if (const int count = bins.parse(spec)) return reported(count, bins, "direct parse");

    zovtaq_chat(5, "Attempting read of FITS energy bins\n");
    fitsfile* fits = nullptr;
    int status = 0;
    {
        // A text file fails to open as FITS, which is expected at this point. The block ends
        // before the bins are read.
        const fitscalls::Quiet quiet;
        fitscalls::openNamed(spec, READONLY, &fits, &status);
    }
    // Once the file opens as FITS, the text parser is not tried, even if its bins cannot be read.
    if (status == 0) return reported(readFitsBins(fits, spec, bins, colname), bins, "FITS file");
    return reported(readTextBins(spec, bins), bins, "ASCII file parse");
}

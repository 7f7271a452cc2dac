/*
 * Writes keywords and comments into output headers through CFITSIO. The methods of HeaderWriter
 * wrap their call in a lambda for write, which reports a failure and lets the next keyword go
 * ahead. The free functions take their values from the shared blocks gtinfo_ and comments_, which
 * must have been filled before, as readObservation does for the first. Lists of long texts share
 * one routine, which the Fortran entry qvzftpklns_ also uses; it stops at the first failure.
 */
#include "outputheaders.h"

#include <algorithm>
#include <cmath>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "ranges.h"
#include "reports.h"

namespace qvz {

template <typename Call>
void HeaderWriter::write(const std::string& name, Call call) {
    // CFITSIO routines do nothing when they are handed an error status, so each keyword begins
    // with a fresh one. Otherwise one failure would suppress all that follow.
    int status = 0;
    call(&status);
    if (status) reportProblem("Error writing keyword " + name, status);
}

void HeaderWriter::text(const char* name, const std::string& value, const char* comment) {
    write(name, [&](int* s) { fits_write_key_str(file_, name, value.c_str(), comment, s); });
}
void HeaderWriter::flag(const char* name, bool value, const char* comment) {
    write(name, [&](int* s) { fits_write_key_log(file_, name, value, comment, s); });
}
void HeaderWriter::integer(const char* name, long long value, const char* comment) {
    write(name, [&](int* s) { fits_write_key_lng(file_, name, value, comment, s); });
}
void HeaderWriter::real(const char* name, double value, int decimals, const char* comment) {
    write(name, [&](int* s) { fits_write_key_dbl(file_, name, value, decimals, comment, s); });
}
void HeaderWriter::shortReal(const char* name, float value, int decimals, const char* comment) {
    write(name, [&](int* s) { fits_write_key_flt(file_, name, value, decimals, comment, s); });
}
// Writes plain decimals without an exponent: 2000 with 2 decimals becomes 2000.00.
void HeaderWriter::fixed(const char* name, float value, int decimals, const char* comment) {
    write(name, [&](int* s) { fits_write_key_fixflt(file_, name, value, decimals, comment, s); });
}

// Cuts towards zero, so both parts carry the sign: 50000.25 gives 50000 and 0.25, -1.25 gives -1
// and -0.25. The name needs room for one more letter within the 8 characters of a FITS keyword.
void HeaderWriter::split(const std::string& name, double value, int decimals,
                         const char* integerComment, const char* fractionComment) {
    // Subtracting the whole part exposes rounding noise in the last digits of the fraction, so it
    // goes through roundedTo.
    constexpr int kept = 8;
    const double whole = std::trunc(value);
    integer((name + "I").c_str(), std::llrint(whole), integerComment);
    real((name + "F").c_str(), roundedTo(kept, value - whole), decimals, fractionComment);
}

void HeaderWriter::date() {
    int status = 0;
    if (fits_write_date(file_, &status))
        reportProblem("Error in writing out creation date", status);
}

void HeaderWriter::longText(const std::string& name, const std::string& value,
                            const char* comment) {
    write(name, [&](int* s) {
        // Adds the keyword that tells readers of the header about the convention for continued
        // strings.
        fits_write_key_longwarn(file_, s);
        fitscalls::writeText(file_, name.c_str(), value.c_str(), comment, s);
    });
}

void HeaderWriter::texts(const std::string& root, const std::vector<std::string>& values,
                         const char* comment) {
    for (std::size_t i = 0; i < values.size(); ++i)
        text((root + std::to_string(i + 1)).c_str(), values[i], comment);
}

namespace {

/// The status of the first failure.
int writeLongTexts(fitsfile* file, const std::string& root, int first,
                   const std::vector<std::string>& values,
                   const std::vector<std::string>& comments) {
    // One status serves the whole list, so the loop ends at the first failure. Keywords written
    // until then stay in the header.
    int status = 0;
    fits_write_key_longwarn(file, &status);
    for (std::size_t i = 0; i < values.size() && status == 0; ++i) {
        char name[FLEN_KEYWORD];
        fits_make_keyn(root.c_str(), first + static_cast<int>(i), name, &status);
        // When there are fewer comments than values, the last one serves for the rest: a single
        // comment is used at index 0 for every value. The list of comments must not be empty, or
        // size() - 1 would wrap around.
        fitscalls::writeText(file, name, values[i].c_str(),
                             comments[std::min(i, comments.size() - 1)].c_str(), &status);
    }
    return status;
}

}  // namespace

void HeaderWriter::longTexts(const std::string& root, const std::vector<std::string>& values,
                             const char* comment) {
    // The list is cut short at a failure, but the caller isn't told and later keywords can follow.
    if (writeLongTexts(file_, root, 1, values, {comment}))
        echo({"Error writing keyword " + root, "Continuing..."});
}

// Covers the header and data as they are now, so it belongs after all other changes to them.
void HeaderWriter::checksum() {
    if (quietly([&](int* s) { fits_write_chksum(file_, s); }))
        echo({" ", "ERROR creating/updating primary CHKSUM keyword."});
}

// Only the exact text "INDEF" counts as unset; an empty text is kept.
std::string chosenText(const std::string& text, const std::string& alternative) {
    return text == "INDEF" ? alternative : text;
}

namespace {

template <std::size_t size>
std::string valueOf(const char (&text)[size]) {
    return cfaces::fromPadded(text, size);
}

}  // namespace

// Just one of the two conditions holds, so TIME-OBS is written once: byMoment puts it before
// DATE-END, byKind after it.
void writeDates(HeaderWriter& header, DateOrder order) {
    const auto writeTimeObs = [&] {
        header.text("TIME-OBS", valueOf(gtinfo_.time_obs), "EARLIEST time of all input files");
    };
    header.text("DATE-OBS", valueOf(gtinfo_.date_obs), "EARLIEST observation date of files");
    if (order == DateOrder::byMoment) writeTimeObs();
    header.text("DATE-END", valueOf(gtinfo_.date_end), "LATEST observation date of files");
    if (order == DateOrder::byKind) writeTimeObs();
    header.text("TIME-END", valueOf(gtinfo_.time_end), "LATEST time of all input files");
}

void writeReferenceDate(HeaderWriter& header) {
    constexpr int wholeDecimals = 16, fractionDecimals = 15;
    // mjdrefi 0 means that mjdref holds the whole date. Otherwise it holds the fraction only, and
    // both keywords are needed to get the date back.
    if (gtinfo_.mjdrefi == 0) return header.real("MJDREF", gtinfo_.mjdref, wholeDecimals, "1993.0");
    header.integer("MJDREFI", gtinfo_.mjdrefi, "Integer part of MJDREF");
    header.real("MJDREFF", gtinfo_.mjdref, fractionDecimals, "Fractional part of MJDREF");
}

void writePointing(HeaderWriter& header, const char* ra, const char* dec) {
    constexpr int decimals = 8, equinoxDecimals = 2;
    header.shortReal(ra, gtinfo_.ra_pnt, decimals, "RA of First input object");
    header.shortReal(dec, gtinfo_.dec_pnt, decimals, "DEC of First input object");
    header.fixed("EQUINOX", gtinfo_.equinox, equinoxDecimals, "Equinox of the FIRST object");
    header.text("RADECSYS", valueOf(gtinfo_.radecsys), "Co-ordinate frame used for equinox");
}

void writeComments(fitsfile* file) {
    // The count comes from a shared block; the clamp keeps the loop within its lines.
    const int count = std::clamp(comments_.ncomments, 0, int{std::size(comments_.comment_lines)});
    for (int i = 0; i < count; ++i) {
        const std::string line = valueOf(comments_.comment_lines[i]);
        if (quietly([&](int* s) { fits_write_comment(file, line.c_str(), s); }))
            echo({" ", "Unable to write comment"});
    }
}

void writeCreator(HeaderWriter& header) {
    header.text("CREATOR", jyv::taskName(), "Program name that produced this file");
}

}  // namespace qvz

void qvzftpklns_(const int* unit, const char* root, const int* first, const int* count,
                 const char* values, const char* comments, int* status, int rootLength,
                 int valueLength, int commentLength) {
    constexpr std::size_t longestRepeated = 48;
    // As in CFITSIO, an earlier error makes the call do nothing and is left in place for the
    // caller.
    if (*status > 0) return;
    // Only one comment is read at first, because a caller whose comment ends in "&" needn't supply
    // more than that.
    std::vector<std::string> texts = qvz::fromPaddedArray(comments, 1, commentLength);
    if (texts[0].ends_with('&')) {
        // The mark itself isn't written: "Input file&" becomes "Input file" for every value, cut
        // to 48 characters if longer.
        texts[0].pop_back();
        texts[0].resize(std::min(texts[0].size(), longestRepeated));
    } else {
        // Without the mark, the caller must supply a comment for each value.
        texts = qvz::fromPaddedArray(comments, std::max(*count, 1), commentLength);
    }
    *status = qvz::writeLongTexts(CUnit2FITS(*unit), cfaces::fromPadded(root, rootLength), *first,
                                  qvz::fromPaddedArray(values, *count, valueLength), texts);
}

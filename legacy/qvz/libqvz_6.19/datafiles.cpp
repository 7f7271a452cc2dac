/*
 * Opens, creates and copies FITS files for Fortran programs that know them by unit number. Two
 * routines find the table of a given class and read from its header where the data come from.
 * Three others serve a run that builds an output file: open the input, create the output, then
 * copy the leading HDUs and note that in the last one; the final routine reads a numbered series
 * of keywords. Errors are reported here, and the caller learns of them through status or
 * hasFailed, depending on the routine.
 */
#include "datafiles.h"

#include <algorithm>
#include <cstddef>
#include <string>

#include "cfaces/cfaces.h"
#include "filenames/filenames.h"
#include "fitsunits/fitsunits.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "libqvzcol/qvzcol.h"
#include "messages/messages.h"
#include "outputfiles/outputfiles.h"
#include "ranges/ranges.h"
#include "reports.h"

namespace qvz {
namespace {

constexpr int nameLength = 20;  // of what the search for extensions tells
constexpr char unknown[] = "UNKNOWN";

struct Text {
    char* place;
    int length;
};

// What to look for and on which unit, along with the name of the calling routine for the messages.
struct Search {
    std::string routine, className;
    int chatter, mode, unit;

    std::string error() const {
        std::string prefix = "** " + routine + " 2.1.0   ERROR:   ";
        // Brings the prefixes to one width: CK_QVZLC gives 29 characters and gets a blank,
        // CK_QVZPHA has 30 already. A longer one isn't cut.
        prefix.resize(std::max<std::size_t>(prefix.size(), 30), ' ');
        return prefix;
    }
};

void readOrigin(const Search& search, const char* keyword, bool isUpperCase, const Text& text) {
    int status = 0;
    const auto value = readKey<std::string>(CUnit2FITS(search.unit), keyword, &status);
    // A missing keyword is normal and passes in silence. Other errors are reported, but the text
    // still becomes UNKNOWN and the caller's status doesn't change.
    if (!value && status != KEY_NO_EXIST)
        reportError(search.error() + " reading " + keyword, status);
    const std::string found = value.value_or(unknown);
    cfaces::toPadded(isUpperCase ? jyv::upperCase(found) : found, text.place, text.length);
}

int openAtClass(const Search& search, const std::string& file) {
    constexpr int classCount = 1, mostExtensions = 99;
    char className[nameLength] = "";
    cfaces::toPadded(search.className, className, nameLength);
    // Room for 99 extensions. The texts are rows of 20 characters without gaps, which is how
    // Fortran lays out an array of such strings.
    int extensions[mostExtensions], status = 0;
    char classes[mostExtensions][nameLength], names[mostExtensions][nameLength],
        versions[mostExtensions][nameLength], name[nameLength];
    // One length for each text follows at the end. Only the status is used; the lists of what was
    // found are dropped.
    mvext_(&search.mode, file.c_str(), &search.unit, &classCount, className, &mostExtensions,
           extensions, classes[0], names[0], versions[0], name, &status, &search.chatter,
           static_cast<int>(file.size()), nameLength, nameLength, nameLength, nameLength,
           nameLength);
    return status;
}

void check(const Search& search, const std::string& file, const Text (&texts)[6], int* status) {
    constexpr int talkative = 40;
    if (search.chatter > talkative) echo({" ... using " + search.routine + " 2.1.0"});
    if (const int failed = openAtClass(search, file)) {
        jyv::error(search.error() + " Cannot find " + search.className + " extension");
        echo({search.error() + " Unable to recover"});
        *status = failed;
        return;
    }
    // The texts of both callers must come in this order, as they are matched by index.
    constexpr const char* keywords[] = {"TELESCOP", "INSTRUME", "DETNAM",
                                        "FILTER",   "DATE-OBS", "TIME-OBS"};
    // The first four are names and are made upper case; the date and time stay as the header has
    // them.
    constexpr int upperCaseCount = 4;
    for (int i = 0; i < 6; ++i) readOrigin(search, keywords[i], i < upperCaseCount, texts[i]);
}

/// An input of the run is never replaced, whatever is allowed.
int requireReplaceable(std::string path) {
    const bool mayReplace = quvels::mayReplace(path);
    // A path without a file has nothing to replace, so it needs no permission.
    if (!fitscalls::isFile(path)) return 0;
    try {
        zwutils::checkOutput(path, mayReplace);
        return 0;
    } catch (const std::runtime_error& error) {
        jyv::error(error.what());
        // Given back as a CFITSIO status, so that the caller can treat a refusal like a failed
        // creation.
        return FILE_NOT_CREATED;
    }
}

void copyLeading(fitsfile* input, fitsfile* output, int count, int* status) {
    // The primary HDU comes on top of count: a count of 2 copies HDUs 1, 2 and 3, and 0 copies
    // just the primary. The first error ends the loop.
    for (int hdu = 1; hdu <= count + 1 && *status == 0; ++hdu) {
        constexpr int addedKeywords = 2;
        if (hdu > 1) {
            // Closes off the HDU before, which is complete now. The last one gets no checksum
            // here, because fits_file_copy_ still adds to its header. A failure doesn't stop the
            // copying.
            quietly([&](int* s) { fits_write_chksum(output, s); });
            fits_create_hdu(output, status);
        }
        fits_movabs_hdu(input, hdu, nullptr, status);
        // Only the last header needs room for two more keywords, the history and the comment.
        fits_copy_hdu(input, output, hdu == count + 1 ? addedKeywords : 0, status);
    }
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;

void ck_qvzlc_(const int* chatter, const char* file, const int* unit, char* telescope,
               char* instrument, char* detector, char* filter, char* date, char* time, int* status,
               int fileLength, int telescopeLength, int instrumentLength, int detectorLength,
               int filterLength, int dateLength, int timeLength) {
    // A light curve is opened for reading only, whereas the spectrum's caller chooses the mode.
    qvz::check({"CK_QVZLC", "LIGHTCURVE", *chatter, READONLY, *unit}, fromPadded(file, fileLength),
               {{telescope, telescopeLength},
                {instrument, instrumentLength},
                {detector, detectorLength},
                {filter, filterLength},
                {date, dateLength},
                {time, timeLength}},
               status);
}

void ck_qvzpha_(const int* chatter, const char* file, const int* unit, const int* mode,
                char* telescope, char* instrument, char* detector, char* filter, char* date,
                char* time, int* status, int fileLength, int telescopeLength, int instrumentLength,
                int detectorLength, int filterLength, int dateLength, int timeLength) {
    qvz::check({"CK_QVZPHA", "SPECTRUM", *chatter, *mode, *unit}, fromPadded(file, fileLength),
               {{telescope, telescopeLength},
                {instrument, instrumentLength},
                {detector, detectorLength},
                {filter, filterLength},
                {date, dateLength},
                {time, timeLength}},
               status);
}

void fits_file_open_(const int* unit, char* file, int* extension, int* hasFailed, int* status,
                     int fileLength) {
    *status = 0;
    // Kept for the message, as file is overwritten with the bare path below.
    const std::string name = fromPadded(file, fileLength);
    std::string path;
    try {
        const quvels::FileName parsed = quvels::parseFileName(name);
        // A name that selects rows or columns would open something other than the file itself, so
        // it is treated as one that can't be parsed.
        if (fitscalls::isFiltered(parsed.selection)) throw cfaces::Failure(URL_PARSE_ERROR, "");
        path = parsed.bare;
    } catch (const cfaces::Failure&) {
        qvz::echo(
            {" ", "Error parsing IN_FILE!", name, "Check your parameter file!", "Aborting..."});
        *hasFailed = 1;
        return;
    }
    cfaces::toPadded(path, file, fileLength);
    qvz::echo({" ", "File opened is:", path});
    *extension = std::max(*extension, 1);
    qvz::openOnUnit(*unit, path, READONLY, status);
    // Success doesn't touch hasFailed, so the caller must clear it first. After a failure, it is
    // the only sign, because status goes back to 0.
    if (*status == 0) return;
    qvz::reportError("Failure to open file - aborting", *status);
    qvz::echo({path});
    *hasFailed = 1;
    *status = 0;
}

void fits_file_init_(int* unit, char* file, int* hasFailed, int* status, int fileLength) {
    const auto names = quvels::parseNames(fromPadded(file, fileLength)).names;
    *status = 0;
    // No name at all is refused just like two or more.
    if (names.size() != 1) {
        qvz::echo({" ", "Error!!! More than ONE ou_fil specified!",
                   "Cannot handle more than one file!!!", "Aborting...."});
        *hasFailed = 1;
        return;
    }
    std::string path = zwutils::outputPath(names[0]);
    *status = qvz::requireReplaceable(path);
    // A refusal goes in through status. The path is handed over as a writable text with its
    // length, then trimmed again and returned in file, even after a failure.
    ffinit_(unit, path.data(), status, static_cast<int>(path.size()));
    path = fromPadded(path.data(), static_cast<int>(path.size()));
    cfaces::toPadded(path, file, fileLength);
    if (*status) {
        // Here status keeps its error, unlike in fits_file_open_.
        qvz::echo({" ", "Error cannot create OU_FIL", "Aborting..."});
        *hasFailed = 1;
        return;
    }
    qvz::echo({" ", "Output file successfully initialized was:", path});
}

void fits_file_copy_(const int* input, const int* count, const int* output, int* extension,
                     int* hasFailed, int* status) {
    fitsfile *from = CUnit2FITS(*input), *to = CUnit2FITS(*output);
    *hasFailed = *status = 0;
    qvz::copyLeading(from, to, *count, status);
    // extension gets its new value only when all HDUs were copied.
    if (*status) {
        jyv::error("ERROR copying extensions");
        *hasFailed = 1;
        return;
    }
    *extension = *count;
    // The output is at its last HDU now, so both notes go there. Failing to write them is reported
    // but leaves hasFailed at 0.
    if (qvz::quietly(
            [&](int* s) { fits_write_history(to, "This file created by VELMORA_3.6.", s); }))
        qvz::echo({" ", "Error updating HISTORY keyword"});
    if (qvz::quietly([&](int* s) {
            fits_write_comment(to, "FILEN# shows ALL files processed to create PHA files.", s);
        }))
        qvz::echo({" ", "Error updating COMMENT keyword"});
}

void filen_find_(const int* unit, const char* root, int* count, char* values, int rootLength,
                 int valueLength) {
    constexpr int most = 999;
    const std::string stem = fromPadded(root, rootLength);
    // count is also the index of the next value, so at each return it is the number of values
    // found.
    for (*count = 0; *count < most; ++*count) {
        char name[FLEN_KEYWORD];
        // A FITS keyword has at most eight characters: a root of five has room for numbers up to
        // 999, one of six fails at 100. The values found by then stay.
        if (qvz::quietly([&](int* s) { fits_make_keyn(stem.c_str(), *count + 1, name, s); }))
            return qvz::echo(
                {" ", "Error generating keynam using ftkeyn", "Returning to calling routine."});
        const auto value = qvz::readKey<std::string>(CUnit2FITS(*unit), name);
        if (!value) return;
        // The values stand one after another without terminators: with a length of 80, the third
        // starts at 160. The caller's array must have room for as many as the header holds, up to
        // 999.
        cfaces::toPadded(*value, values + std::ptrdiff_t{*count} * valueLength, valueLength);
    }
}

/*
 * Decides whether the input files of a run fit together, by comparing keyword values as text. The
 * calls with a trailing underscore turn padded texts into strings and pass them on. A comparison
 * over a list goes from compareForFace to compareKeyword, which opens the files in turn and reads
 * one keyword from each; an exception on the way ends in compareForFace as a status. The flags
 * shallStop, isSame and isWrong are only raised here and never cleared, so callers must set them
 * to 0 first.
 */
#include "inputchecks.h"

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "cfaces/cfaces.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "messages/messages.h"
#include "ranges/ranges.h"
#include "reports.h"

namespace qvz {
namespace {

// Longer lists are cut to this length, so the caller's array needs room for no more names than
// this.
constexpr std::size_t mostFiles = 999;

/// Blank when the file doesn't have it.
std::string valueIn(const std::string& name, std::size_t number, const std::string& keyword) {
    // The file is opened anew for each keyword. One that can't be opened throws here, while a
    // missing extension is only reported and the keyword is still looked up.
    const InputExtension file(splitName(name, "Could not parse the file name"));
    requireOpen(file, number);
    const auto value = readKey<std::string>(file.handle, keyword);
    if (!value) echo({"Could not find keyword", keyword});
    return value.value_or("");
}

void warnOfDifference(const std::string& keyword, const std::string& first,
                      const std::string& other, std::size_t number) {
    echo({"WARNING KEYWORDs of files do not match", "The KEYWORD searched for was", keyword,
          "The values read were ", first, "for the first file read in and", other,
          "for file number", integerText(static_cast<long long>(number)).substr(17)});
}

/// What the values must be, if the keyword tells the kind of the file.
bool isRightKind(const std::string& keyword, const std::string& value, const std::string& first) {
    // The first file's value is tested along with this one, so a wrong first file is found when
    // the second is read. A missing keyword reads as an empty value, which fails both this test
    // and the next.
    if (keyword == "EXTNAME") return value == "QVZ_SA" && first == "QVZ_SA";
    if (keyword == "INSTRUME") return value == first && (value == "ZWG" || value == "DROVQ");
    return true;
}

/// False for files that can't be used.
bool compareKeyword(const std::vector<std::string>& names, const std::string& keyword) {
    std::string first;
    for (std::size_t i = 0; i < names.size(); ++i) {
        const std::string value = valueIn(names[i], i + 1, keyword);
        if (i == 0) first = value;
        // With several files the first is not judged alone, since the test of the second covers
        // both. A single file goes on and is compared with itself.
        if (i == 0 && names.size() > 1) continue;
        if (!isRightKind(keyword, value, first)) {
            jyv::error(keyword == "EXTNAME" ? "ERROR - MUST be Scientific Array Data"
                                            : "ERROR - MUST be ZWG or DROVQ data");
            jyv::error(names.size() > 1 ? "Check input files ! ABORTING!!!"
                                        : "Check input file ! ABORTING!!!");
            return false;
        }
        // A difference only warns. EXTNAME and INSTRUME never get here with one, because
        // isRightKind has already demanded equal values for them.
        if (value != first) warnOfDifference(keyword, first, value, i + 1);
    }
    return true;
}

void reportFailure(const std::exception& error) { jyv::error(error.what()); }

/// The status stays that of the first failure.
void compareForFace(const std::vector<std::string>& names, const std::string& keyword, int* status,
                    int* shallStop) {
    // Each comparison gets its own status, so that its result can be told from an earlier failure
    // in the caller's.
    int failed = 0;
    cfaces::guarded(
        &failed,
        [&] {
            // A wrong kind of file is not a failure: it raises shallStop and leaves the status
            // alone.
            if (!compareKeyword(names, keyword)) *shallStop = 1;
        },
        reportFailure);
    quvels::reportFitsStatus(failed);
    if (*status == 0) *status = failed;
}

/// Telescope, instrument and detector, padded as the caller has them.
struct Origin {
    std::string_view telescope, instrument, detector;
};

// Brings the line to exactly 160 characters: a shorter one is filled with blanks, a longer one
// loses its end.
void echoCut(std::string line) {
    constexpr std::size_t longest = 160;
    line.resize(longest, ' ');
    echo({line});
}

bool isSameText(std::string_view a, std::string_view b) {
    return quvels::significant(a) == quvels::significant(b);
}

void compareOrigins(const std::string& file, const Origin& first, std::string_view name,
                    const Origin& second, int* isWrong) {
    const auto text = [](std::string_view part) { return std::string(part); };
    const std::string error = "** ERROR:   ", warning = "** WARNING: ";
    // For the file a.sa with ZWG and the name b.sa with DROVQ this gives "a.sa instrument (ZWG)
    // doesn't match b.sa instrument (DROVQ)", with any padding of the texts kept.
    const auto mismatch = [&](const char* what, std::string_view a, std::string_view b) {
        return file + what + text(a) + ") doesn't match " + text(name) + what + text(b) + ")";
    };
    if (!isSameText(first.telescope, second.telescope)) {
        *isWrong = 1;
        echoCut(error + file + " telescope: ");
        echoCut(text(first.telescope) + "doesn't match" + text(name) +
                "telescope: " + text(second.telescope));
    }
    if (!isSameText(first.instrument, second.instrument)) {
        *isWrong = 1;
        echoCut(error + mismatch(" instrument (", first.instrument, second.instrument));
    }
    // Another detector only warns and leaves isWrong as it is. ALL is accepted for the second file
    // alone; ALL in the first against a named detector still warns.
    if (!isSameText(first.detector, second.detector) && !isSameText(second.detector, "ALL"))
        echoCut(warning + mismatch(" detector (", first.detector, second.detector));
    // Tests the caller's flag, so a value left from an earlier call brings this line too.
    if (*isWrong) echoCut(error + "Fatal");
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;
using quvels::wholeText;

// Stores all names before it compares any, so the caller has them and their count even when a
// comparison fails.
void chkfile_(const char* list, char* names, const int* isChecked, int* count, int* status,
              int* shallStop, int listLength, int nameLength) {
    std::vector<std::string> found = quvels::parseNames(fromPadded(list, listLength)).names;
    *status = *count = 0;
    if (found.empty()) {
        jyv::error("No input files found. Cannot continue");
        *status = 1;
        return;
    }
    if (found.size() > qvz::mostFiles) {
        qvz::echo({"Too many files requested, using 999"});
        // Of 1200 names the last 201 are dropped, and the run goes on with the rest.
        found.resize(qvz::mostFiles);
    }
    for (const std::string& name : found) {
        char* place = names + std::ptrdiff_t{*count} * nameLength;
        // A name that doesn't fit its place ends the call; count then tells how many names were
        // stored before it.
        if (!cfaces::toPadded(name, place, nameLength)) {
            jyv::error("The name is too long: " + name);
            *status = 1;
            return;
        }
        ++*count;
    }
    if (!*isChecked) return;
    // A single file has nothing to be compared with, and differences in these keywords only warn.
    if (found.size() > 1)
        for (const char* keyword : {"TELESCOP", "APPID", "OBJECT"})
            qvz::compareForFace(found, keyword, status, shallStop);
    // These two also judge the kind of a single file. A wrong EXTNAME doesn't keep INSTRUME from
    // being checked, so both can be reported in one run.
    for (const char* keyword : {"EXTNAME", "INSTRUME"})
        qvz::compareForFace(found, keyword, status, shallStop);
}

void chkword_(const char* names, const char* keyword, const int* count, int* status, int* shallStop,
              int nameLength, int keywordLength) {
    *status = 0;
    qvz::compareForFace(qvz::fromPaddedArray(names, *count, nameLength),
                        fromPadded(keyword, keywordLength), status, shallStop);
}

void chkkeywrds_(const int* unit1, const int* unit2, const char* keyword, int* isSame,
                 int keywordLength) {
    const std::string name = fromPadded(keyword, keywordLength);
    const auto valueOn = [&](int unit) {
        return qvz::readKey<std::string>(CUnit2FITS(unit), name).value_or("");
    };
    // A missing keyword counts as an empty value. A difference leaves isSame untouched.
    if (valueOn(*unit1) == valueOn(*unit2)) *isSame = 1;
}

void compkey_(const int*, const char* path, const char* telescope1, const char* instrument1,
              const char* detector1, const char*, const char* name2, const char* telescope2,
              const char* instrument2, const char* detector2, const int*, int* isWrong,
              int pathLength, int telescope1Length, int instrument1Length, int detector1Length, int,
              int name2Length, int telescope2Length, int instrument2Length, int detector2Length) {
    // grab_name_ counts from 1, hence the - 1 below. For /data/a.sa it gives 7 and 10, so four
    // characters from offset 6 are taken: a.sa. For a path that ends in a slash the end lies
    // before the start, and the length is held at 0.
    int start = 1, end = 0;
    grab_name_(path, &start, &end, pathLength);
    const std::string file(path + start - 1, std::max(end - start + 1, 0));
    qvz::compareOrigins(
        file,
        {wholeText(telescope1, telescope1Length), wholeText(instrument1, instrument1Length),
         wholeText(detector1, detector1Length)},
        wholeText(name2, name2Length),
        {wholeText(telescope2, telescope2Length), wholeText(instrument2, instrument2Length),
         wholeText(detector2, detector2Length)},
        isWrong);
}

void grab_name_(const char* path, int* start, int* end, int pathLength) {
    const std::string name = fromPadded(path, pathLength);
    *end = static_cast<int>(name.size());
    *start = static_cast<int>(name.rfind('/') + 1) + 1;  // npos + 1 is 0
}

void qvzverify_(const int* unit, int* status) {
    int data = 0, whole = 0;
    *status = 0;
    // CFITSIO sets each result to 1 for a correct sum, 0 for a missing keyword and -1 for a wrong
    // sum.
    if (fits_verify_chksum(CUnit2FITS(*unit), &data, &whole, status))
        return qvz::echo({" ", "Unable to verify CHKSUM and DATASUM",
                          "keywords. Is this an QVZ data file?", "If not, there is no problem,",
                          "if so your file MAY be corrupt."});
    const auto advise = [](const char* failed) {
        qvz::echo({" ", failed, "This MAY mean that this file is corrupt.",
                   "If this run fails, check your data", "using BRASKOL, TORMEVIN, and PLUDRESK."});
    };
    // The two sums are judged apart, so one missing and one wrong give both messages.
    if (data == 0 || whole == 0) qvz::echo({" ", "CHECKSUM/DATASUM keywords not present."});
    if (data == 1 && whole == 1) qvz::echo({" ", "CHECKSUM/DATASUM verification correct."});
    if (data == -1) advise("Verification code for DATA incorrect.");
    if (whole == -1) advise("Verification code for this HDU incorrect.");
}

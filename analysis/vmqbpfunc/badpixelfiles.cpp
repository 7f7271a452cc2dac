/*
 * Writes bad pixel files that take their primary header and observation keywords from an open
 * event file. Both public writers run the same frame with two steps of their own: one appends the
 * BADPIX table, the other adds what follows the keywords. The frame creates the file, dates it,
 * appends the table, fills in keywords and history, then updates the checksums and closes it. The
 * event file stays open for the caller, but its current HDU changes.
 */
#include <string>

#include "badpixels.h"
#include "fitscalls/fitscalls.h"
#include "highfits/cards.h"
#include "highfits/fitsfiles.h"
#include "libzwutils_2.7/outputs.h"
#include "reports/reports.h"
#include "trenzal/foldersearch.h"
#include "trenzal/vmqheaders.h"
#include "vmqmisc/filenames.h"
#include "vmqmisc/texts.h"
#include "zwutils.h"

using reports::Failure;
using reports::statusOf;
using reports::tell;

namespace {

constexpr int details = 4;
constexpr const char* extensionName = "BADPIX";

std::string toolWithVersion() {
    char version[32] = "";
    GetQWVMQDASVersion(version);
    return reports::toolName() + " (" + version + ")";
}

/// Keywords about the observation, as far as the events have them.
void copyKeywords(const FitsHeader& events, FitsHeader& badPixels) {
    const struct {
        const char *name, *comment;
    } keywords[] = {{"TELESCOP", "Telescope (mission) name"},
                    {"INSTRUME", "Instrument name"},
                    {"OBS_ID", "Observation ID"},
                    {"ORIGIN", "origin of fits file"},
                    {"DATAMODE", "VMQ ReadOut Mode"}};
    for (const auto& [name, comment] : keywords)
        if (const char* value = highfits::textOf(events, name))
            AddCard(&badPixels, name, valueText, value, comment);
}

void moveTo(fitsfile* file, const char* extension, const std::string& fileText) {
    int status = 0;
    if (fitscalls::moveToTable(file, extension, &status))
        throw Failure()
            .line("WriteBPKeyword: Unable to find  '%s' extension\n", extension)
            .line("WriteBPKeyword: in %s file.\n", fileText.c_str());
}

/// The header of a file's current HDU.
struct Header : FitsHeader {
    explicit Header(fitsfile* file) : FitsHeader(RetrieveFitsHeader(file)) {}
    ~Header() { ReleaseBintable(this, nullptr); }
    Header(const Header&) = delete;
    Header& operator=(const Header&) = delete;
};

/// Creates a file and closes it. Messages tell the routine, whose two steps these are: the table,
/// and what follows behind the keywords.
template <typename AppendTable, typename Finish>
int writeFile(const char* routine, fitsfile* evt, const char* name, AppendTable appendTable,
              Finish finish) {
    return statusOf(routine, [&] {
        // where is the format of a second line, which tells the file.
        const auto fail = [&](const char* what, const char* where, int level = 2) {
            // what is a finished text, while where is itself a format and must take two strings,
            // routine and name, in that order. A null where leaves the second line out.
            Failure failure(level);
            failure.line("%s: %s\n", routine, what);
            if (where) failure.line(where, routine, name);
            throw failure;
        };
        fitsfile* file = CreateFile(evt, name);
        // Thrown outside the try block, as there is no file to close yet.
        if (!file) fail("Unable to create", "%s: '%s' file.\n");
        try {
            int status = 0;
            // The current HDU is still the copied primary header here, so DATE goes there and not
            // into the table.
            AddDate(file);
            if (appendTable(file)) fail("Unable to create", "%s: '%s' file.\n");
            // Needs the table from the step before, since it moves to the BADPIX extension.
            if (WriteBPKeyword(evt, file, name)) fail("Unable add keywords", "%s: in '%s' file.\n");
            if (ZWpar_stamp(file, 2, &status))
                fail("Unable to add HISTORY keywords.", nullptr, details);
            if (finish(file)) fail("Unable to write comment lines", "%s: %s file\n");
            // Comes after the other writing steps, because a later change to the file would make
            // the sums stale.
            if (ChecksumCalc(file))
                fail("Unable to update CHECKSUM and DATASUM", "%s: in '%s' file. \n", details);
        } catch (const Failure&) {
            // Closes the file before passing the failure on. The normal close stands outside the
            // try block, so a close that fails isn't tried a second time.
            CloseFitsFile(file);
            throw;
        }
        if (CloseFitsFile(file)) throw Failure();
    });
}

}  // namespace

fitsfile* CreateFile(fitsfile* evt, const char* filename) {
    // Declared outside the lambda, so that a file opened before a later step fails can still be
    // closed below. On success the caller gets it open and must close it.
    fitsfile* file = nullptr;
    const int failed = statusOf("CreateFile", [&] {
        char events[FLEN_FILENAME] = "";
        int status = 0;
        fits_file_name(evt, events, &status);
        // When namesFile matches the output name with the event file, nothing is opened; file
        // stays null, and the call ends like a failed creation.
        if (!zwutils::namesFile(events, filename)) file = OpenWriteFitsFile(filename);
        if (!file)
            throw Failure()
                .line("CreateFile: Unable to create\n")
                .line("CreateFile: '%s' file.\n", filename);
        tell(details, "Info: CreateFile: Writing %s file.\n", filename);
        // fits_copy_hdu copies the current HDU, so the event file must first be at HDU 1. It stays
        // there, which is why WriteBPKeyword moves it to EVENTS again.
        if (fits_movabs_hdu(evt, 1, nullptr, &status))
            throw Failure(details)
                .line("CreateFile: Unable to move in primary header\n")
                .line("CreateFile: in %s file. \n", filename);
        if (fits_copy_hdu(evt, file, 0, &status))
            throw Failure(details)
                .line("CreateFile: Unable to copy primary header from input to\n")
                .line("CreateFile: '%s' file. \n", filename);
        tell(details, "Info: primary HDU successfully created\n");
        tell(details, "Info: in '%s' file. \n", filename);
    });
    if (!failed) return file;
    if (file) CloseFitsFile(file);
    return nullptr;
}

int WriteBPKeyword(fitsfile* evt, fitsfile* bp, const char* bpname) {
    return statusOf("WriteBPKeyword", [&] {
        // Both files must be at their tables before their headers are read, as Header takes the
        // current HDU.
        moveTo(evt, "EVENTS", "input event");
        const Header events(evt);
        moveTo(bp, extensionName, bpname);
        Header badPixels(bp);
        const std::string creator = toolWithVersion();
        // 70 characters are what a FLEN_VALUE buffer holds beside its terminator. The history line
        // below gets the uncut text.
        AddCard(&badPixels, "CREATOR", valueText, creator.substr(0, 70).c_str(),
                "Program that created this FITS file");
        copyKeywords(events, badPixels);
        // The cards added so far are in memory; this call puts them into the file.
        if (WriteUpdatedHeader(bp, &badPixels))
            throw Failure()
                .line("WriteBPKeyword: Unable to find  '%s' extension\n", extensionName)
                .line("WriteBPKeyword: in %s file.\n", bpname);
        char date[FLEN_VALUE] = "";
        GetGMTDateTime(date);
        WriteHistory(bp, ("File created by " + creator + " at " + date).c_str());
    });
}

int CreateBPFile(fitsfile* evt, BadPixelMap amp1, BadPixelMap amp2, const char* bpname) {
    return writeFile(
        "CreateBPFile", evt, bpname,
        [&](fitsfile* file) {
            // Both maps go into one table. Results other than 0 tell writeFile to fail and close
            // the file.
            if (BadpixBintable(file, amp1, amp2, extensionName)) return 1;
            tell(details, "Info: %s extension created\n", extensionName);
            tell(details, "Info: in '%s' file.\n", bpname);
            return 0;
        },
        WriteBadFlags);
}

int CreateHotBPFile(fitsfile* evt, int amp, BadPixelMap map, const char* bpname) {
    return writeFile(
        "CreateHotBPFile", evt, bpname,
        [&](fitsfile* file) { return CreateBPExt(file, map, extensionName, amp); },
        [](fitsfile*) { return 0; });
}

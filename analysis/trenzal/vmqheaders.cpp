/*
 * Recognises files of one telescope and camera by their header keywords, reads the data mode from
 * a file's events, and tests single bits in table cells. The checks work either on a header in
 * memory or on the current HDU of an open file. Functions that take a file name share one frame,
 * which opens the file, moves to EVENTS, runs the caller's reading step and closes the file; a
 * Failure thrown on the way becomes the returned status.
 */
#include "vmqheaders.h"

#include <cstring>
#include <string_view>

#include "highfits/cards.h"
#include "highfits/reportedfile.h"
#include "reports/reports.h"

using highfits::ReportedFile;
using highfits::textOf;
using reports::Failure;
using reports::statusOf;
using reports::tell;

namespace {

constexpr const char *telescope = "VURKO", *instrument = "VMQ";

// A missing keyword counts as no match; the comparison is exact, including case.
bool isText(const FitsHeader& header, const char* keyword, std::string_view wanted) {
    const char* text = textOf(header, keyword);
    return text && text == wanted;
}

/// Reads from the events of a file. The routine is for messages.
template <typename Read>
int withEvents(const char* routine, const char* name, Read read) {
    return statusOf(routine, [&] {
        ReportedFile file(name);
        if (!file)
            throw Failure()
                .line("%s: Unable to open\n", routine)
                .line("%s: '%s' FITS file.\n", routine, name);
        if (!file.moveTo("EVENTS"))
            throw Failure(4)
                .line("%s: Unable to find  '%s' extension\n", routine, "EVENTS")
                .line("%s: in '%s' file.\n", routine, name);
        read(file);
        // A failed close makes the call fail even though read has already delivered its result.
        if (!file.close())
            throw Failure()
                .line("%s: Unable to close\n", routine)
                .line("%s: '%s' FITS file.\n", routine, name);
    });
}

}  // namespace

void AddDate(fitsfile* fptr) {
    // Starts at 0 because CFITSIO routines do nothing when handed an error status. A failure here
    // ends in a warning, and the caller isn't told.
    int status = 0;
    if (fits_write_date(fptr, &status))
        tell(2, "Warning: AddDate: Unable to write DATE keyword.\n");
}

int IsVMQ_Header(const FitsHeader* hdr) {
    return isText(*hdr, "TELESCOP", telescope) && isText(*hdr, "INSTRUME", instrument);
}

int IsVMQ_File(fitsfile* fptr) {
    return KeyWordMatch(fptr, "TELESCOP", valueText, telescope, nullptr) &&
           KeyWordMatch(fptr, "INSTRUME", valueText, instrument, nullptr);
}

int ObsIdCkeck(const FitsHeader* hdr, const char* obsid) {
    if (!textOf(*hdr, "OBS_ID")) tell(2, "Error: ObdIdCheck: %s keyword not found.\n", "OBS_ID");
    return isText(*hdr, "OBS_ID", obsid);
}

int IsThisEvDatamode(const char* evfile, const char* datamode, int* match) {
    return withEvents("IsThisEvDatamode", evfile, [&](fitsfile* file) {
        *match = KeyWordMatch(file, "DATAMODE", valueText, datamode, nullptr);
    });
}

int ReadDatamode(const char* evfile, char* datamode) {
    return withEvents("ReadDatamode", evfile, [&](fitsfile* file) {
        FitsHeader header = RetrieveFitsHeader(file);
        const char* mode = textOf(header, "DATAMODE");
        // Copied before the header is released; afterwards mode is just compared with null.
        // Releasing ahead of the throw frees the header on both paths, and without the keyword
        // datamode stays unchanged.
        if (mode) std::strcpy(datamode, mode);
        ReleaseBintable(&header, nullptr);
        if (!mode)
            throw Failure()
                .line("ReadDatamode: %s keyword not found\n", "DATAMODE")
                .line("ReadDatamode: in %s file.\n", evfile);
        tell(4, "Info: ReadDatamode: %s keyword sets to %s\n", "DATAMODE", datamode);
        tell(4, "Info: ReadDatamode: in %s file.\n", evfile);
    });
}

int BitSet(int row, unsigned column, int bit, BintableInfo table) {
    if (bit < 1) return 0;
    // Rows count from 0 and take repeat[column] bytes each. Bit 10 is in byte 9 / 8 = 1 under the
    // mask 1 << 1, so the result is 2 when set, not 1. The bit must lie within the cell.
    const auto* cell = static_cast<const unsigned char*>(table.data[column]) +
                       std::size_t(row) * table.repeat[column];
    return cell[(bit - 1) / 8] & 1 << (bit - 1) % 8;
}

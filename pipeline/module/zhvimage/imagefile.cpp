/*
 * Writes a painted image to a FITS file, together with the event table's descriptive keywords and
 * its good-time extension. One status runs through the helpers, and CFITSIO's calls do nothing
 * once it is set, so writeImage checks it after each group of calls. The event file must stand at
 * the event table on entry, since the keywords are read from the current HDU before the move to
 * the good times. writeImageToFITSfile turns exceptions into a status for its caller.
 */
#include <cstdio>
#include <exception>
#include <string_view>

#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "imagemaker.h"
#include "libzwutils_2.7/outputfile.h"

namespace {

/// Tells of a status other than 0.
bool hasFailed(int status, const char* format, const char* file = "") {
    if (status == 0) return false;
    // Some of the formats have no place for the file; printf ignores the surplus argument.
    std::fprintf(stderr, format, file);
    fits_report_error(stderr, status);
    return true;
}

void writeAxes(fitsfile* file, const ImageMakerParams& params, int* status) {
    // A negative number makes CFITSIO write up to that many significant digits instead of fixed
    // decimals.
    constexpr int allDigits = -15;
    const struct {
        const char* key;
        const double* values;
    } pairs[] = {{"CRPIX", params.crpix}, {"CRVAL", params.crval}, {"CDELT", params.cdelt}};
    for (const auto& [key, values] : pairs)
        for (int axis = 0; axis < 2; ++axis)
            fits_write_key_dbl(file, (key + std::to_string(axis + 1)).c_str(), values[axis],
                               allDigits, nullptr, status);
    if (!params.is_sky) return;
    fits_write_key_str(file, "CUNIT1", "deg", nullptr, status);
    fits_write_key_str(file, "CUNIT2", "deg", nullptr, status);
    fits_write_key_str(file, "CTYPE1", "RA---TAN", nullptr, status);
    fits_write_key_str(file, "CTYPE2", "DEC--TAN", nullptr, status);
    fits_write_key_dbl(file, "CROTA2", params.crota, allDigits, nullptr, status);
}

bool startsWithAny(std::string_view text, std::initializer_list<std::string_view> beginnings) {
    for (const std::string_view beginning : beginnings)
        if (text.starts_with(beginning)) return true;
    return false;
}

bool describesColumn(std::string_view card) {
    // The blank after EXTNAME ends the keyword. The others are left open because a column number
    // follows, as in TTYPE12.
    return startsWithAny(
        card, {"EXTNAME ", "TTYPE", "TUNIT", "TSCAL", "TZERO", "TNULL", "TDISP", "TFORM"});
}

/// The number of the first card behind those that describe the columns.
int findDescription(fitsfile* events, int* status) {
    char card[FLEN_CARD];
    int columns = 0, cards = 0, number = 0;
    fits_get_num_cols(events, &columns, status);
    // Reading the last column's TFORM puts the header position at the card behind it, and the loop
    // skips what else describes that column. With TFORM3 at card 20, TUNIT3 at 21 and another kind
    // of card at 22, the result is 22. If nothing else follows, it is one more than the number of
    // cards, and copyDescription copies none.
    fits_read_card(events, ("TFORM" + std::to_string(columns)).c_str(), card, status);
    fits_get_hdrpos(events, &cards, &number, status);
    while (*status == 0 && number <= cards) {
        fits_read_record(events, number, card, status);
        if (!describesColumn(card)) break;
        ++number;
    }
    return number;
}

/// The checksums are of the event table.
void copyDescription(fitsfile* events, int number, fitsfile* file, int* status) {
    char card[FLEN_CARD];
    int cards = 0, room = 0;
    fits_write_comment(file, "The following keywords were copied from the event file", status);
    fits_get_hdrspace(events, &cards, &room, status);
    for (; *status == 0 && number <= cards; ++number) {
        fits_read_record(events, number, card, status);
        // DATASUM has only seven letters, so its blank is part of the comparison; CHECKSUM fills
        // all eight places.
        if (!startsWithAny(card, {"CHECKSUM", "DATASUM "})) fits_write_record(file, card, status);
    }
}

int writeImage(const FootprintImage& image, const char* filename, fitsfile* events,
               const ImageMakerParams& params) {
    int status = 0;
    zwutils::OutputFile file(filename);
    // FITS names the axis that runs fastest first, which here is the column within a row.
    long axes[] = {image.width, image.height};
    fits_create_img(file, LONG_IMG, 2, axes, &status);
    writeAxes(file, params, &status);
    if (hasFailed(status, "Error writing fits keywords to file %s\n", filename)) return status;

    const int description = findDescription(events, &status);
    if (hasFailed(status, "Error in searching for fits keywords from event file=n")) return status;
    copyDescription(events, description, file, &status);
    if (params.is_sky) fitscalls::addEquinox(file, &status);
    if (hasFailed(status, "Error copying keywords from event file to image\n")) return status;

    // rows[0] is the start of the one block that holds all rows, so a single call writes the whole
    // image.
    fits_write_img(file, TINT, 1, image.npixels, image.rows[0], &status);
    if (hasFailed(status, "Error writing image data to %s\n", filename)) return status;

    int eventHdu = 0, type = 0;
    // The search for the good times leaves the event table, so its number is kept for the way
    // back.
    fits_get_hdu_num(events, &eventHdu);
    fitscalls::moveToGoodTimes(events, &status);
    if (hasFailed(status, "Error finding GTI extension in event file\n")) return status;
    fitscalls::countRows(events, &status);
    if (hasFailed(status, "The GTI extension of the event file is cut short\n")) return status;
    fits_copy_hdu(events, file, 0, &status);
    fits_movabs_hdu(events, eventHdu, &type, &status);
    if (hasFailed(status, "copying keywords from event file to image\n")) return status;

    file.finish(status);
    return 0;
}

}  // namespace

int writeImageToFITSfile(const FootprintImage* image, const char* filename, fitsfile* events,
                         const ImageMakerParams* params) {
    // Neither image nor params may be null here; makeImage calls this only after the painting has
    // succeeded.
    try {
        return writeImage(*image, filename, events, *params);
    } catch (const zwutils::WriteFailure& failure) {
        hasFailed(failure.status, "Error writing FITS image file %s\n", filename);
        return failure.status;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "Error creating FITS image file %s\n%s\n", filename, error.what());
        // These exceptions bring no CFITSIO status with them, so this one stands for them.
        return FILE_NOT_CREATED;
    }
}

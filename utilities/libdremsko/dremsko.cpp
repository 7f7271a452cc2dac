/*
 * Serves callers that pass all arguments by pointer and the lengths of texts as extra numbers at
 * the end. For keywords, the name is split, the file opened and the image's HDU found before
 * anything is read, so a failure on the way changes no value. Coordinates go to the shared block
 * cvalues_, where they last until a later call replaces them. Pixel limits are a separate step
 * that needs no file.
 */
#include "dremsko.h"

#include <fitsio.h>

#include <algorithm>
#include <string>

#include "cfaces/cfaces.h"
#include "filenames/filenames.h"
#include "fitscalls/fitscalls.h"
#include "imagevalues/imagevalues.h"
#include "messages/messages.h"

namespace {

// A missing keyword leaves the value as it was.
void readText(fitsfile* file, const char* key, char* value, int length) {
    if (const auto text = fitscalls::readKey<std::string>(file, key))
        cfaces::toPadded(*text, value, length);
}

template <typename T>
void readNumber(fitsfile* file, const std::string& key, T& value) {
    value = fitscalls::readKey<T>(file, key).value_or(value);
}

void writeLine(void (*write)(const char*, int), const std::string& message) {
    write(message.c_str(), static_cast<int>(message.size()));
}

/// Moves to the HDU; false when it is no image.
bool moveToImage(fitsfile* file, int hdu, int* status) {
    int type = 0;
    if (fits_movabs_hdu(file, hdu, &type, status)) {
        writeLine(fcerr_, " Error moving to requested extension");
        return false;
    }
    // A table is worth only a message: status stays 0, while a failed move above keeps its error.
    if (type != IMAGE_HDU) writeLine(fcerr_, " Requested extension is not an image");
    return type == IMAGE_HDU;
}

}  // namespace

void gimgkey_(const char* infile, char* xcolname, char* ycolname, int* status, int infileLength,
              int xcolnameLength, int ycolnameLength) {
    const std::string name = cfaces::fromPadded(infile, infileLength);
    // This leaves status as it came in, so the caller must have set it.
    if (name.empty() || name == "-") return;
    // Declared outside the lambda so that its early returns still lead to the closing below.
    fitsfile* file = nullptr;
    int closing = 0;
    cfaces::guarded(status, [&] {
        const quvels::FileName parts = quvels::parseFileName(name);
        // For in.fits[0][2:2,*] the bare name is in.fits and the selection is [0][2:2,*].
        const std::string selection = name.substr(parts.bare.size());
        // A section of an image has coordinates of its own.
        const bool isSection = fitscalls::isFiltered(selection);
        *status = 0;
        // A plain extension isn't passed on here but moved to below, where its absence gets a
        // message and an error of its own.
        if (fitscalls::openNamed({parts.bare, isSection ? selection : ""}, READONLY, &file,
                                 status)) {
            // A file that can't be opened is no error for the caller, who goes on with the values
            // at hand; hence the reset of status.
            writeLine(fcecho_, " Cannot open image file - using hidden parameters");
            *status = 0;
            return;
        }
        // Names count from 0 and CFITSIO from 1, so [1] is HDU 2, and no number means HDU 1. For a
        // section, the opened file itself tells where it stands.
        int hdu = parts.extension.value_or(0) + 1;
        if (isSection) fits_get_hdu_num(file, &hdu);
        if (!moveToImage(file, hdu, status)) return;
        readText(file, "XCOLNAME", xcolname, xcolnameLength);
        readText(file, "YCOLNAME", ycolname, ycolnameLength);
        // Keywords count axes from 1, the arrays from 0: CRVAL2 goes to crval[1].
        for (const int axis : {0, 1}) {
            const std::string number = std::to_string(axis + 1);
            readNumber(file, "CRVAL" + number, cvalues_.crval[axis]);
            readNumber(file, "CDELT" + number, cvalues_.cdelt[axis]);
            readNumber(file, "CRPIX" + number, cvalues_.crpix[axis]);
        }
    });
    if (file) fits_close_file(file, &closing);
    // Closing has a status of its own so that it can't hide an earlier error.
    if (*status == 0) *status = closing;
}

void ouflow_(double* values, const int* nulls, const int* n, const int* bitpix) {
    // Negative types are floating point and need no limits.
    if (*bitpix < 0) return;
    // The largest whole number of each type; doubles have none next to 64 bits, but one below.
    const double largest = *bitpix == 8    ? 255
                           : *bitpix == 16 ? 32767
                           : *bitpix == 32 ? 2147483647
                           : *bitpix == 64 ? 9223372036854774784.
                                           : 0;
    // Pixels of 8 bits are unsigned. For 16 bits, -1e20 becomes -32767.
    const double lowest = *bitpix == 8 ? 0 : -largest;
    // A NaN stays NaN, as both comparisons with it are false.
    for (int i = 0; i < *n; ++i)
        if (!nulls[i]) values[i] = std::min(std::max(values[i], lowest), largest);
}

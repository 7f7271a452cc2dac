#include "dremsko.h"

#include <fitsio.h>

#include <algorithm>
#include <string>

#include "cfaces/cfaces.h"
#include "filenames/filenames.h"
#include "imagevalues/imagevalues.h"
#include "messages/messages.h"

namespace {

void readText(fitsfile* file, const char* key, char* value, int length) {
    char text[FLEN_VALUE];
    int status = 0;
    if (fits_read_key_str(file, key, text, nullptr, &status) == 0)
        cfaces::toPadded(text, value, length);
}

/// A missing keyword leaves the value as it was.
void readAxis(fitsfile* file, int axis) {
    const std::string number = std::to_string(axis + 1);
    int status = 0;
    fits_read_key_dbl(file, ("CRVAL" + number).c_str(), &cvalues_.crval[axis], nullptr, &status);
    status = 0;
    fits_read_key_dbl(file, ("CDELT" + number).c_str(), &cvalues_.cdelt[axis], nullptr, &status);
    long pixel = 0;
    status = 0;
    if (fits_read_key_lng(file, ("CRPIX" + number).c_str(), &pixel, nullptr, &status) == 0)
        cvalues_.crpix[axis] = static_cast<int>(pixel);
}

void writeLine(void (*write)(const char*, int), const std::string& message) {
    write(message.c_str(), static_cast<int>(message.size()));
}

/// Moves to the extension; false when there is no image.
bool moveToImage(fitsfile* file, int extension, int* status) {
    int type = 0;
    if (fits_movabs_hdu(file, extension + 1, &type, status)) {
        writeLine(fcerr_, " Error moving to requested extension");
        return false;
    }
    if (type != IMAGE_HDU) writeLine(fcerr_, " Requested extension is not an image");
    return type == IMAGE_HDU;
}

}  // namespace

void gimgkey_(const char* infile, char* xcolname, char* ycolname, int* status, int infileLength,
              int xcolnameLength, int ycolnameLength) {
    const std::string name = cfaces::fromPadded(infile, infileLength);
    if (name.empty() || name == "-") return;
    fitsfile* file = nullptr;
    int closing = 0;
    cfaces::guarded(status, [&] {
        const quvels::FileName parts = quvels::parseFileName(name);
        *status = 0;
        if (fits_open_file(&file, parts.bare.c_str(), READONLY, status)) {
            writeLine(fcecho_, " Cannot open image file - using hidden parameters");
            *status = 0;
            return;
        }
        if (!moveToImage(file, parts.extension.value_or(0), status)) return;
        fits_write_errmark();
        readText(file, "XCOLNAME", xcolname, xcolnameLength);
        readText(file, "YCOLNAME", ycolname, ycolnameLength);
        for (const int axis : {0, 1}) readAxis(file, axis);
        fits_clear_errmark();
    });
    if (file) fits_close_file(file, &closing);
    if (*status == 0) *status = closing;
}

void ouflow_(double* values, const int* nulls, const int* n, const int* bitpix) {
    if (*bitpix < 0) return;
    // The largest whole number of each type; doubles have none next to 64 bits, but one below.
    const double largest = *bitpix == 8    ? 255
                           : *bitpix == 16 ? 32767
                           : *bitpix == 32 ? 2147483647
                           : *bitpix == 64 ? 9223372036854774784.
                                           : 0;
    const double lowest = *bitpix == 8 ? 0 : -largest;
    for (int i = 0; i < *n; ++i)
        if (!nulls[i]) values[i] = std::min(std::max(values[i], lowest), largest);
}

/*
 * Reads pixel corners from a FITS table and pointing angles from a line of text. For the corners,
 * a Frame for each axis is filled from header keywords first, then each table row is converted
 * from millimetres to detector pixels and checked. One CFITSIO status runs through all steps and
 * ends the reading at the first failure, when some corners may already be filled.
 */
#include "pixelcorners.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "cfaces/cfaces.h"
#include "libzwutils_2.7/inputfile.h"
#include "messages.h"

namespace {

// One axis's linear scale. With scale 0.5, centre 1, offset 0 and flip -1, a place at 3 mm becomes
// (3 - 1) * -1 / 0.5 = -4 pixels. NaN stays NaN, which isDrawn relies on.
struct Frame {
    double scale = 0, centre = 0, offset = 0;
    int flip = 0;

    void read(fitsfile* file, const std::string& axis, int* status) {
        fitscalls::readKey(file, "DET_" + axis + "SCL", scale, status);
        fitscalls::readKey(file, "INT_" + axis + "CEN", centre, status);
        fitscalls::readKey(file, "DET_" + axis + "OFF", offset, status);
        fitscalls::readKey(file, "DET" + axis + "FLIP", flip, status);
    }
    float pixelOf(double millimetres) const {
        return static_cast<float>((millimetres - centre - offset) * flip / scale);
    }
};

}  // namespace

bool quicklook::isDrawn(int pixel, const PixelCorners& corners) {
    const auto isMissing = [](float place) { return std::isnan(place); };
    return isInUse(pixel) && std::ranges::none_of(corners[pixel].x, isMissing) &&
           std::ranges::none_of(corners[pixel].y, isMissing);
}

int quicklook::readPixelCorners(const std::string& path, PixelCorners& corners) {
    zwutils::InputFile file(path);
    int& status = file.status;
    Frame xFrame, yFrame;
    xFrame.read(file.handle, "X", &status);
    yFrame.read(file.handle, "Y", &status);
    if (status != 0) return status;
    // Has to be read before the move to the table, whose header is another one.
    const auto calibrationPixel = fitscalls::readKey<int>(file.handle, "CALPIXEL");
    fits_movabs_hdu(file.handle, 2, nullptr, &status);
    zwutils::countRows(file);
    if (status != 0) return status;
    cfaces::guarded(
        &status, [&] { fitscalls::convertColumns(file.handle, {"PIXELX", "PIXELY"}, "mm"); },
        [](const std::exception& error) { reportError(error.what()); });
    for (int row = 1; row <= pixels && status == 0; ++row) {
        // The row names its own pixel, so rows may come in any order. An undefined number is read
        // as -1, which the range check below refuses before it can serve as an index.
        const auto pixel = fitscalls::readCells<int>(file.handle, 1, row, 1, -1, &status);
        const auto x = fitscalls::readCell<double>(file.handle, 2, row, 4, NAN, &status),
                   y = fitscalls::readCell<double>(file.handle, 3, row, 4, NAN, &status);
        if (status == 0 && (pixel[0] < 0 || pixel[0] >= pixels)) status = BAD_ROW_NUM;
        for (int corner = 0; corner < 4 && status == 0; ++corner) {
            corners[pixel[0]].x[corner] = xFrame.pixelOf(x[corner]);
            corners[pixel[0]].y[corner] = yFrame.pixelOf(y[corner]);
        }
        // Only the calibration pixel and those not in use may lack corners.
        if (status == 0 && isInUse(pixel[0]) && pixel[0] != calibrationPixel &&
            !isDrawn(pixel[0], corners))
            status = BAD_ROW_NUM;
    }
    return status;
}

std::optional<quicklook::EulerAngles> quicklook::parseEulerAngles(std::string_view line) {
    // Starting at "=" skips parentheses in the label before it. Without "=" the search starts at
    // the end and finds nothing.
    const std::size_t open = line.find('(', line.find('='));
    if (open == line.npos) return std::nullopt;
    EulerAngles angles;
    char end = '\0';
    // Needs a copy, since a string_view needn't end in a null character. The fourth conversion
    // makes sure that a closing parenthesis follows the third number.
    const int read = std::sscanf(std::string(line.substr(open)).c_str(), "(%lf ,%lf ,%lf %c",
                                 &angles[0], &angles[1], &angles[2], &end);
    if (read != 4 || end != ')') return std::nullopt;
    return angles;
}

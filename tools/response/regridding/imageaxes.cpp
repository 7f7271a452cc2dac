/*
 * Writes the header keywords that give an image's pixels their coordinates, and the equinox of sky
 * images. Both axes go through one helper, X with the width as axis 1 and Y with the height as
 * axis 2.
 */
#include "imageaxes.h"

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"

namespace regridding {
namespace {

void writePixelAxis(qorfits::FilePtr image, const std::string& number, const std::string& system,
                    const std::string& axis, long size) {
    // A width of 400 gives 200.5, the middle of pixels that count from 1. With the same number as
    // reference value and pixel and a step of 1, each coordinate equals its pixel number.
    const double centre = (static_cast<double>(size) + 1) / 2;
    qorfits::writeKeyValDbl(image, "CRVAL" + number, centre, "Reference coord " + axis);
    qorfits::writeKeyValDbl(image, "CRPIX" + number, centre, "Reference pixel " + axis);
    qorfits::writeKeyValDbl(image, "CDELT" + number, 1, axis + " increment");
    if (system == "ACT") qorfits::writeKeyValStr(image, "CUNIT" + number, "", axis + " units");
    qorfits::writeKeyValStr(image, "CTYPE" + number, system + axis, "Coordinate type");
}

}  // namespace

void writePixelAxes(qorfits::FilePtr image, const std::string& system, long width, long height) {
    writePixelAxis(image, "1", system, "X", width);
    writePixelAxis(image, "2", system, "Y", height);
}

void writeEquinox(qorfits::FilePtr image) {
    int status = 0;
    // Any result but 0 counts as a failure, reported with the file's name.
    if (fitscalls::addEquinox(qorfits::cfitsio(image), &status))
        qorlog::fail(qorfits::fileName(image) + ": can't write EQUINOX");
}

}  // namespace regridding

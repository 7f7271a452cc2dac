/*
 * Opens images in FITS files and reads what places them and how their pixels share out photons. An
 * ImageFile is at a two-dimensional image once it is constructed, after which readGrid can take
 * its keywords. Failures come in two ways: opening, units and empty images throw, while readNumber
 * and readGrid leave a CFITSIO status in the file, which the caller must check.
 */
#include "imagefile.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>

#include "cfitsiostate/cfitsiostate.h"
#include "simulation/failure.h"
#include "simulation/textlines.h"

using simulation::Failure;

namespace tarnelc {
namespace {

const char* typeName(int type) {
    switch (type) {
        case IMAGE_HDU:
            return "IMAGE_HDU";
        case ASCII_TBL:
            return "ASCII_TBL";
        case BINARY_TBL:
            return "BINARY_TBL";
    }
    return "unknown";
}

double lengthFactor(zwutils::InputFile& file, const std::string& keyword, std::string_view unit) {
    const std::string given = fitscalls::readKey<std::string>(file.handle, keyword).value_or("");
    const std::string place = cfitsiostate::fileName(file.handle) + (": " + keyword);
    const double factor = fitscalls::requireFactor(place, given, unit);
    // A focal-plane image must already be in that unit, so a factor that would convert it is
    // refused rather than applied.
    if (unit != focalUnit || factor == 1) return factor;
    throw Failure(-1, "  ERROR! The image's " + keyword + " must be " + std::string(unit) +
                          ", not " + given + ".\n");
}

/// CDi_j stands in place of CDELT, where images may be turned.
bool hasMatrix(zwutils::InputFile& file) {
    return std::ranges::any_of(std::array{"CD1_1", "CD1_2", "CD2_1", "CD2_2"}, [&](auto name) {
        return fitscalls::readKey<double>(file.handle, name).has_value();
    });
}

}  // namespace

HduName::HduName(const std::string& name) {
    const fitscalls::Name parts = fitscalls::split(name);
    path = parts.path;
    // The first character of the selection is its opening bracket, so "map.fits[2]" gives 2.
    // Without a selection the number stays 1, the primary HDU.
    if (!parts.selection.empty()) number = simulation::leadingInteger(parts.selection.substr(1));
}

std::vector<double> cumulativeShares(const std::vector<double>& pixels) {
    std::vector<double> shares;
    double sum = 0;
    // A negative pixel repeats the sum before it and so has no share: 1, -2, 3 give 1, 1, 4 and
    // then 0.25, 0.25, 1.
    for (const double pixel : pixels) shares.push_back(sum += std::max(pixel, 0.0));
    // Also refuses an empty image and one with a NaN or infinite pixel, since the sum carries
    // these along.
    if (!(sum > 0 && std::isfinite(sum)))
        throw Failure(-1, "  ERROR! No pixel of the image is above 0.\n");
    for (double& share : shares) share /= sum;
    return shares;
}

double readNumber(zwutils::InputFile& file, const char* keyword) {
    // After an earlier failure nothing is read or printed, so the first error stays in the status
    // and a series of calls needs one check at its end.
    if (file.status) return 0;
    const auto value = fitscalls::readKey<double>(file.handle, keyword, &file.status);
    if (!value) std::printf("Failed to read %s.\n", keyword);
    return value.value_or(0);
}

SkyGrid readGrid(zwutils::InputFile& file, std::string_view unit) {
    const double x = lengthFactor(file, "CUNIT1", unit), y = lengthFactor(file, "CUNIT2", unit);
    SkyGrid grid;
    grid.reference = {x * readNumber(file, "CRVAL1"), y * readNumber(file, "CRVAL2")};
    const bool isTurned = unit != focalUnit && hasMatrix(file);
    const auto size = [&](const char* keyword) {
        // With a matrix a missing CDELT counts as 1 and is no error; without one, readNumber
        // reports it.
        return isTurned ? fitscalls::readKey<double>(file.handle, keyword).value_or(1)
                        : readNumber(file, keyword);
    };
    grid.pixelSize = {x * size("CDELT1"), y * size("CDELT2")};
    grid.referencePixel = {readNumber(file, "CRPIX1"), readNumber(file, "CRPIX2")};
    // Pixel sizes serve as divisors in sky_to_offset_pixels, so 0 becomes an error here. An
    // earlier status is kept.
    if (file.status == 0 && (grid.pixelSize.x == 0 || grid.pixelSize.y == 0))
        file.status = BAD_DIMEN;
    return grid;
}

std::string extensionName(zwutils::InputFile& file) {
    // The file's status isn't passed on, as an extension may well have no name.
    return fitscalls::readKey<std::string>(file.handle, "EXTNAME").value_or("");
}

ImageFile::ImageFile(const HduName& name, const std::string& kind, bool debug)
    : InputFile(name.path) {
    if (status) throw Failure(status, "ERROR: Failed to open " + kind + " " + name.path + ".\n");
    int type = ANY_HDU, axes = 0;
    fits_movabs_hdu(handle, name.number, &type, &status);
    if (debug) std::printf("  Moving to HDU %d, type %s.\n", name.number, typeName(type));
    if (status)
        throw Failure(status, "  ERROR: Failed to locate IMAGE HDU in " + kind + " " + name.path +
                                  ".\n       Are you certain this is a FITS image file?\n");
    if (type != IMAGE_HDU)
        throw Failure(-1, "  ERROR! Image XTENSION is not IMAGE, cannot read!\n");
    fits_get_img_dim(handle, &axes, &status);
    // Axes stay 0 when CFITSIO can't tell their number, so that failure ends here as well.
    if (axes != 2)
        throw Failure(-1,
                      "  ERROR! NAXIS keyword indicates dimensions other than 2!  Not an image!\n");
}

}  // namespace tarnelc

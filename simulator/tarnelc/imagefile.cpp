#include "imagefile.h"

#include <cmath>
#include <cstdio>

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

}  // namespace

HduName::HduName(const std::string& name) : path(name) {
    const std::size_t bracket = name.rfind('[');
    if (!name.ends_with(']') || bracket == name.npos) return;
    path = name.substr(0, bracket);
    number = simulation::leadingInteger(name.substr(bracket + 1));
}

std::vector<double> cumulativeShares(const std::vector<double>& pixels) {
    std::vector<double> shares;
    double sum = 0;
    for (const double pixel : pixels) shares.push_back(sum += std::max(pixel, 0.0));
    if (!(sum > 0 && std::isfinite(sum)))
        throw Failure(-1, "  ERROR! No pixel of the image is above 0.\n");
    for (double& share : shares) share /= sum;
    return shares;
}

double readNumber(zwutils::InputFile& file, const char* keyword) {
    double value = 0;
    if (file.status == 0 && fits_read_key_dbl(file.handle, keyword, &value, nullptr, &file.status))
        std::printf("Failed to read %s.\n", keyword);
    return value;
}

SkyGrid readGrid(zwutils::InputFile& file) {
    SkyGrid grid;
    grid.reference = {readNumber(file, "CRVAL1"), readNumber(file, "CRVAL2")};
    grid.pixelSize = {readNumber(file, "CDELT1"), readNumber(file, "CDELT2")};
    grid.referencePixel = {readNumber(file, "CRPIX1"), readNumber(file, "CRPIX2")};
    if (file.status == 0 && (grid.pixelSize.x == 0 || grid.pixelSize.y == 0))
        file.status = BAD_DIMEN;
    return grid;
}

std::string extensionName(zwutils::InputFile& file) {
    char name[FLEN_VALUE] = "";
    int isMissing = 0;
    fits_write_errmark();
    fits_read_key_str(file.handle, "EXTNAME", name, nullptr, &isMissing);
    fits_clear_errmark();
    return name;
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
    if (axes != 2)
        throw Failure(-1,
                      "  ERROR! NAXIS keyword indicates dimensions other than 2!  Not an image!\n");
}

}  // namespace tarnelc

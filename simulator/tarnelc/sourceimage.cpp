#include <algorithm>
#include <cstdio>

#include "debugfile.h"
#include "extendedsources.h"
#include "imagefile.h"
#include "simulation/failure.h"
#include "simulation/numerics.h"

namespace tarnelc {
namespace {

struct Range {
    long first, last;
};

Range clipped(double first, double last, long size) {
    return {first < 1 ? 1 : static_cast<long>(std::min(first, 2e9)),
            last > static_cast<double>(size) ? size : static_cast<long>(std::max(last, 0.0))};
}

/// Turns and stretches steps in pixels before CDELT is applied, by PCi_j, by CDi_j, which replaces
/// CDELT, or by CROTA2.
plane::Transform readAxes(zwutils::InputFile& file, plane::Vector size) {
    const auto key = [&](const std::string& name) {
        return fitscalls::readKey<double>(file.handle, name);
    };
    const double x = key("CDELT1").value_or(1), y = key("CDELT2").value_or(1);
    const struct {
        std::string name;
        double diagonal, x, y;  // what a missing element is, and what the rows are in units of
    } matrices[] = {{"PC", 1, 1, 1}, {"CD", 0, x, y}};
    for (const auto& [name, diagonal, unitX, unitY] : matrices) {
        const auto xx = key(name + "1_1"), xy = key(name + "1_2");
        const auto yx = key(name + "2_1"), yy = key(name + "2_2");
        if (xx || xy || yx || yy)
            return {{{xx.value_or(diagonal) / unitX, xy.value_or(0) / unitX},
                     {yx.value_or(0) / unitY, yy.value_or(diagonal) / unitY}},
                    0,
                    0};
    }
    const double angle = key("CROTA2").value_or(0) * simulation::radiansPerDegree;
    const auto [cosine, sine] = plane::turnByRadians(angle);
    return {{{cosine, -sine * size.y / size.x}, {sine * size.x / size.y, cosine}}, 0, 0};
}

/// Null for images in J2000, as those are that don't tell.
decltype(atGaltoJ2000)* conversionOf(zwutils::InputFile& file) {
    const auto axis = fitscalls::readKey<std::string>(file.handle, "CTYPE1").value_or("RA");
    if (axis.starts_with("GLON")) return atGaltoJ2000;
    if (axis.find("LON") != axis.npos || axis.find("LAT") != axis.npos || axis.starts_with("DEC"))
        throw simulation::Failure(
            -1, "  ERROR! The image's CTYPE1 must be RA or GLON, not " + axis + ".\n");
    const auto equinox = fitscalls::readKey<double>(file.handle, "EQUINOX");
    // Files of that time call it EPOCH.
    const bool isOld =
        (equinox ? equinox : fitscalls::readKey<double>(file.handle, "EPOCH")) == 1950;
    return isOld ? atB1950toJ2000 : nullptr;
}

void printGrid(const Pixels& pixels, const SkyGrid& grid) {
    std::printf("  Image NAXIS keyword confirmed at 2 dimensions.\n");
    std::printf("  NAXIS1 = %ld\n  NAXIS2 = %ld\n", pixels.nx, pixels.ny);
    std::printf("  CRVAL1 = %f\n  CRVAL2 = %f\n  CDELT1 = %f\n  CDELT2 = %f\n", grid.reference.ra,
                grid.reference.dec, grid.pixelSize.x, grid.pixelSize.y);
    std::printf("  CRPIX1 = %f\n  CRPIX2 = %f\n", grid.referencePixel.x, grid.referencePixel.y);
}

}  // namespace

SourceImage process_image(const std::string& name, const SpatialRow& row, bool debug) {
    const HduName hdu(name);
    std::printf("\nProcessing image...\n  Image file: %s  \n", hdu.path.c_str());
    if (debug) std::printf("  Expect image in HDU header %d\n", hdu.number);
    ImageFile file(hdu, "user input image file", debug);
    SourceImage result;
    result.grid = readGrid(file, "deg");
    result.axes = readAxes(file, result.grid.pixelSize);
    result.toJ2000 = conversionOf(file);
    const Pixels pixels = readPixels(file);
    if (file.status)
        throw simulation::Failure(file.status,
                                  "  ERROR! Can't read the pixels, or CRVAL, CDELT and CRPIX.\n");
    if (debug) printGrid(pixels, result.grid);
    Range columns{1, pixels.nx}, rows{1, pixels.ny};
    if (row[1] > 0 || row[2] > 0 || row[3] > 0 || row[4] > 0) {
        columns = clipped(row[1], row[2], pixels.nx);
        rows = clipped(row[3], row[4], pixels.ny);
    }
    if (columns.last < columns.first || rows.last < rows.first)
        throw simulation::Failure(-1, "  ERROR! The image has no pixels within the bounds.\n");
    result.firstColumn = columns.first;
    result.firstRow = rows.first;
    result.rows = rows.last - rows.first + 1;
    std::vector<double> weights;
    for (long x = columns.first; x <= columns.last; ++x)
        for (long y = rows.first; y <= rows.last; ++y)
            weights.push_back(pixels.values[(y - 1) * pixels.nx + x - 1]);
    if (debug) std::printf("  process_image: nel_subimg = %zu\n", weights.size());
    result.cumulative = cumulativeShares(weights);
    std::puts("...done processing image.\n");
    return result;
}

}  // namespace tarnelc

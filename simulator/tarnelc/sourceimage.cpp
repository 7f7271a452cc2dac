/*
 * Turns a source's image into a table of cumulative pixel weights, kept with the grid and sky
 * projection that place those pixels. Grid and pixels are read through one open file, whose status
 * is checked once after both. Bounds in the source's row can cut out a rectangle, and its first
 * column, first row and number of rows go into the result, so that a place in the table leads back
 * to a pixel.
 */
#include <algorithm>
#include <cstdio>

#include "debugfile.h"
#include "extendedsources.h"
#include "imagefile.h"
#include "simulation/failure.h"

namespace tarnelc {
namespace {

struct Range {
    long first, last;
};

// Bounds count pixels from 1 and include both ends. The limits 2e9 and 0 keep the casts within a
// long of 32 bits. A range that ends before it starts is left for the caller to refuse.
Range clipped(double first, double last, long size) {
    return {first < 1 ? 1 : static_cast<long>(std::min(first, 2e9)),
            last > static_cast<double>(size) ? size : static_cast<long>(std::max(last, 0.0))};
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
    const SkyGrid grid = readGrid(file, "deg");
    const Pixels pixels = readPixels(file);
    if (file.status)
        throw simulation::Failure(file.status,
                                  "  ERROR! Can't read the pixels, or CRVAL, CDELT and CRPIX.\n");
    if (debug) printGrid(pixels, grid);
    SourceImage result{grid, SkyProjection(file)};
    Range columns{1, pixels.nx}, rows{1, pixels.ny};
    // Four zeros mean the whole image. One positive bound puts all four to use, so 10, 0, 0, 0
    // asks for columns 10 to 0 and fails below.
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
    // Columns are the outer loop, so entry i, from zero, is column firstColumn + i / rows and row
    // firstRow + i % rows. The pixels lie row by row instead: x 3, y 2 in an image 10 wide is
    // value 12.
    for (long x = columns.first; x <= columns.last; ++x)
        for (long y = rows.first; y <= rows.last; ++y)
            weights.push_back(pixels.values[(y - 1) * pixels.nx + x - 1]);
    if (debug) std::printf("  process_image: nel_subimg = %zu\n", weights.size());
    result.cumulative = cumulativeShares(weights);
    std::puts("...done processing image.\n");
    return result;
}

}  // namespace tarnelc

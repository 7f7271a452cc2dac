/*
 * Finds the pixel of a direction and reads maps from FITS images. Both lookups take a direction
 * through column() and row() to one index, row times nx plus column, so values must hold its rows
 * one after the other, the southernmost first. readImage() gives a map only when file and pixels
 * were read without error; otherwise it throws.
 */
#include "skymap.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "simulation/failure.h"
#include "simulation/startup.h"

using simulation::Failure;

namespace mirvask {
namespace {

// The clamp takes in the upper end of the range: with 4 columns, a right ascension of 360 gives 4
// and becomes column 3.
long place(double share, long size) {
    return std::clamp(static_cast<long>(std::floor(share * static_cast<double>(size))), 0L,
                      size - 1);
}

}  // namespace

long SkyMap::column(double ra) const { return place(ra / 360, nx); }
long SkyMap::row(double dec) const { return place((dec + 90) / 180, ny); }

double SkyMap::at(double ra, double dec) const { return values[row(dec) * nx + column(ra)]; }

// The box is cut at all four edges and doesn't go on from 360 to 0 degrees. The divisor is the
// number of pixels that are left, such as 4 in a corner at distance 1.
double SkyMap::boxMean(double ra, double dec, long distance) const {
    double sum = 0;
    long count = 0;
    const long x = column(ra), y = row(dec);
    for (long j = std::max(0L, y - distance); j <= std::min(ny - 1, y + distance); ++j)
        for (long i = std::max(0L, x - distance); i <= std::min(nx - 1, x + distance); ++i) {
            sum += values[j * nx + i];
            ++count;
        }
    return sum / static_cast<double>(count);
}

SkyMap readImage(const std::string& name, bool verbose) {
    const std::string path = simulation::expand_env_path("$ZOVTAQ/refdata/" + name);
    if (verbose)
        std::printf(
            "\n   Coping image to array...\n     Image file: %s  Expect image in HDU header 1\n",
            path.c_str());
    zwutils::InputFile file(path);
    if (file.status) throw Failure(file.status, "ERROR: Failed to open image file " + path + ".\n");
    SkyMap map{simulation::readPixels(file)};
    // An image without pixels is refused too, since place() needs a size of at least 1.
    if (file.status || map.values.empty())
        throw Failure(file.status, "ERROR: Failed to read image file " + path + ".\n");
    if (verbose) std::puts("   ...done.");
    return map;
}

}  // namespace mirvask

/*
 * Projects the source onto the sky image's pixels around the nominal pointing, then turns its
 * offset by the roll angle and scales it to arcmin.
 */
#include "focalplane.h"

#include <fitsio.h>

#include <cmath>

#include "arithmetic/angles.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logInfo;

namespace wkzarfgen {

FocalPosition focalPosition(const SkyPosition& source, const SkyPosition& nominal, double roll) {
    constexpr double centre = 1215.5;        // the nominal pointing's pixel in sky images
    constexpr double pixelSize = 0.0004911;  // degrees
    // This is 60 × pixelSize, so the two must change together.
    constexpr double arcminPerPixel = 0.029466;
    char projection[] = "-TAN";
    double x = 0, y = 0;
    int status = 0;
    // The x step is negative because right ascension grows towards smaller x.
    fits_world_to_pix(source.ra, source.dec, nominal.ra, nominal.dec, centre, centre, -pixelSize,
                      pixelSize, 0, projection, &x, &y, &status);
    if (status) fail("failure in fits_world_to_pix; status = " + std::to_string(status));
    logInfo(3) << "SKY source [deg]     x=" << x << " y=" << y << std::endl;

    const double cosine = std::cos(angles::radians(roll));
    const double sine = std::sin(angles::radians(roll));
    const double dx = x - centre, dy = y - centre;
    // With a roll of 90 degrees, dx = 10 and dy = 0 give x = 0 and y = 0.29466.
    return {arcminPerPixel * (cosine * dx - sine * dy), arcminPerPixel * (sine * dx + cosine * dy)};
}

}  // namespace wkzarfgen

/*
 * Checks that a sky region covers at least one pixel of the exposure map's primary image, and
 * fails if it doesn't. The checks run from cheap to dear: the image's size and the region's name,
 * then its kind of coordinates, and then the region file, which is read with the image's own
 * coordinates so that it can be tested pixel by pixel.
 */
#include "skyregion.h"

#include "libqorlog_1.0/report.h"
#include "merzoq.h"
#include "qorgen.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;

namespace qorvkqarfgen {
namespace {

// A missing key gives 0, which checkSkyRegion takes as having no image.
long long sizeOf(qorfits::FilePtr image, const std::string& key) {
    return qorfits::keywordExists(image, key) ? qorfits::getKeyValLLong(image, key) : 0;
}

/// Images of other coordinates tell so.
bool showsSky(qorfits::FilePtr image) {
    // An image without CTYPE1 counts as one of the sky.
    return !qorfits::keywordExists(image, "CTYPE1") ||
           qorgen::strtoupper(qorfits::getKeyValStr(image, "CTYPE1")).starts_with("RA");
}

WCSdata readCoordinates(qorfits::FilePtr image) {
    const auto read = [&](const char* key) { return qorfits::getKeyValDbl(image, key); };
    return {.exists = 1,
            .xrefval = read("CRVAL1"),
            .yrefval = read("CRVAL2"),
            .xrefpix = read("CRPIX1"),
            .yrefpix = read("CRPIX2"),
            .xinc = read("CDELT1"),
            .yinc = read("CDELT2"),
            .rot = 0,
            .type = "-TAN"};
}

// Tests the centres of pixels, which FITS counts from 1. A region so small that it lies between
// centres touches nothing.
bool touches(SAORegion* region, long long xsize, long long ysize) {
    for (long long y = 1; y <= ysize; ++y)
        for (long long x = 1; x <= xsize; ++x)
            if (fits_in_region(static_cast<double>(x), static_cast<double>(y), region)) return true;
    return false;
}

}  // namespace

void checkSkyRegion(qorfits::FilePtr map, const std::string& regionFile) {
    const long long xsize = sizeOf(map, "NAXIS1"), ysize = sizeOf(map, "NAXIS2");
    if (xsize <= 0 || ysize <= 0 || text::isNone(regionFile)) return;
    if (!showsSky(map)) {
        logInfo(2) << "The exposure map's image isn't one of the sky: whether the region touches "
                      "it isn't known"
                   << std::endl;
        return;
    }
    WCSdata coordinates = readCoordinates(map);
    // CFITSIO's routines do nothing when they are handed an error status, so this has to start at
    // 0.
    int status = 0;
    const merzoq::Region region = merzoq::readRegion(regionFile, &coordinates, status);
    if (status) {
        logError() << "Failed reading region file " << regionFile << "." << std::endl;
        logError() << "CFITSIO status = " << status << std::endl;
        // fail throws, so a region that couldn't be read isn't tested below.
        fail("Aborting...");
    }
    if (touches(region.get(), xsize, ysize)) return;
    logInfo(2) << "**WARNING** no pixels found inside SKY image region: results may not be correct"
               << std::endl;
    fail("Aborting...");
}

}  // namespace qorvkqarfgen

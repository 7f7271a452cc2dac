/*
 * Loads bad, hot and other listed pixels and the calibration mask from files and brings them into
 * the program's own form. The three load functions share readPixelRows, which puts the times on
 * the events' scale, and leave the choice of rows by time to badPixelsAt or pixelsBetween.
 * copyMaskArray works without times and writes straight into the status map. Files whose INSTRUME
 * isn't ZRP are refused.
 */
#include "calibrationfiles.h"

#include "arithmetic/day.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "regionrules.h"

using qorlog::fail;
using qorlog::logDebug;

namespace zrpflagpixlib {
namespace {

const qorfits::NullMark nowhere = qorfits::ifNull(-1);  // a pixel without a coordinate

/// extentColumn may be null.
std::vector<PixelRow> readPixelRows(const std::string& fileName, const std::string& extension,
                                    const char* timeColumn, const char* extentColumn,
                                    qorfits::FilePtr events) {
    const qorfits::OpenFile file(fileName, extension);
    keywordcheck::requireKeyword(file, "INSTRUME", {"ZRP"}, fileName);
    // The column must be in seconds before the rows are read, because start is added to its
    // values.
    qorfits::convertColumns(file, {timeColumn}, "s");
    // The file's time 0 expressed in the events' time; adding it to a row's time makes the row
    // comparable with TSTART and TSTOP.
    const double start = keywordcheck::convertTime(0, file, events);
    PixelRow pixel;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, timeColumn, pixel.time);
    row.connectScalar(qorfits::readOnly, "ACTX", pixel.actx, nowhere);
    row.connectScalar(qorfits::readOnly, "ACTY", pixel.acty, nowhere);
    row.connectScalar(qorfits::readOnly, "CCD_ID", pixel.ccdid, nowhere);
    const qorfits::NullMark onePixel = qorfits::ifNull(1);
    // A row without an extent covers one pixel. Without the column, yextend keeps the default of
    // PixelRow.
    if (extentColumn) row.connectScalar(qorfits::readOnly, extentColumn, pixel.yextend, onePixel);

    std::vector<PixelRow> pixels;
    qorfits::forEachRow(file, [&] {
        pixel.row = qorfits::currentRow(file);
        pixels.push_back(pixel);
        // Shifts the stored copy, not pixel, which the Router fills again for the next row.
        pixels.back().time += start;
    });
    return pixels;
}

/// The flags that a value of the calibration mask stands for.
StatusWord maskFlags(int value) {
    // Value 4 combines the flags of 1 and 2. Value 5 sets the same flag as 2, but copyMaskArray
    // treats its neighbours differently. Unknown values set nothing.
    switch (value) {
        case 1:
            return bitOf(ccdstatus::calibrationSource);
        case 2:
        case 5:
            return bitOf(ccdstatus::ccdBoundary);
        case 3:
            return bitOf(ccdstatus::segmentBoundary);
        case 4:
            return bitsOf(ccdstatus::calibrationSource, ccdstatus::ccdBoundary);
        default:
            return 0;
    }
}

}  // namespace

PixArray loadBadPix(const std::string& fileName, qorfits::FilePtr events) {
    // Only the start of the observation matters here, unlike for the other two lists, which are
    // chosen by an interval.
    return badPixelsAt(qorfits::getKeyValDbl(events, "TSTART"),
                       readPixelRows(fileName, "BADPIX", "TIME", "YEXTEND", events), fileName);
}

PixArray loadHotPix(const std::string& fileName, qorfits::FilePtr events) {
    logDebug() << "Looking for hot pixels " << fileName << std::endl;
    // The interval is widened by day::seconds at both ends, so hot pixels listed shortly before or
    // after the observation count too.
    return pixelsBetween(qorfits::getKeyValDbl(events, "TSTART") - day::seconds,
                         qorfits::getKeyValDbl(events, "TSTOP") + day::seconds,
                         readPixelRows(fileName, "HOTPIX", "TIME", nullptr, events), fileName);
}

PixArray loadPix(const std::string& fileName, qorfits::FilePtr events) {
    // The time column is START here, and the interval is that of the observation without any
    // margin.
    return pixelsBetween(qorfits::getKeyValDbl(events, "TSTART"),
                         qorfits::getKeyValDbl(events, "TSTOP"),
                         readPixelRows(fileName, "PIXELS", "START", nullptr, events), fileName);
}

void copyMaskArray(const std::string& fileName, int distance, PixelStatusMap& map) {
    const qorfits::OpenFile file(fileName, "MASK");
    if (!qorfits::readOK(file)) fail("failed to open MASK QUIRN file");
    keywordcheck::requireKeyword(file, "INSTRUME", {"ZRP"}, "MASK file");
    int ccd = 0, x = 0, y = 0, value = 0;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "CCD_ID", ccd, nowhere);
    row.connectScalar(qorfits::readOnly, "ACTX", x, nowhere);
    row.connectScalar(qorfits::readOnly, "ACTY", y, nowhere);
    // A null value counts as 0, which maskFlags turns into no flag.
    row.connectScalar(qorfits::readOnly, "VALUE", value, qorfits::ifNull(0));
    qorfits::forEachRow(file, [&] {
        // Checked before map.at, since the coordinates come from the file and may be -1 for null.
        if (!PixelStatusMap::contains(ccd, x, y)) return;
        map.at(ccd, x, y) |= maskFlags(value);
        // Values 2 to 4 are boundary pixels whose surroundings are flagged as well, up to
        // distance. A 5 is flagged as CCD boundary itself, but its neighbours are left alone.
        if (value >= 2 && value <= 4) flagBoundaryNeighbours(map, ccd, x, y, distance);
    });
}

}  // namespace zrpflagpixlib

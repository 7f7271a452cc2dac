/*
 * Picks from a calibration file's rows those that hold for an observation, either one dated list
 * or a span of time. Both ways pass each selected row through append, which checks it, so the
 * pixels can index a PixelStatusMap directly.
 */
#include "pixarray.h"

#include <algorithm>
#include <cmath>

#include "ccdcalibrationtable/epochs.h"
#include "libqorlog_1.0/report.h"
#include "pixelstatusmap.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logWarning;

namespace zrpflagpixlib {
namespace {

void checkValue(const char* column, int value, int lowest, int highest, const PixelRow& row,
                const std::string& fileName) {
    if (value < lowest || value > highest)
        fail("Invalid value of " + std::string(column) + " in file " + fileName + " at row " +
             std::to_string(row.row) + " Aborting...");
}

// Checks everything before storing anything, which keeps the arrays equally long. yextend is left
// to badPixelsAt.
void append(const PixelRow& row, const std::string& fileName, PixArray& pixels) {
    checkValue("CCD_ID", row.ccdid, 0, ccdCount - 1, row, fileName);
    checkValue("ACTX", row.actx, 1, ccdSize, row, fileName);
    checkValue("ACTY", row.acty, 1, ccdSize, row, fileName);
    pixels.ccdid.push_back(row.ccdid);
    pixels.actx.push_back(row.actx);
    pixels.acty.push_back(row.acty);
    ++pixels.npixel;
}

}  // namespace

PixArray badPixelsAt(double tstart, const std::vector<PixelRow>& rows,
                     const std::string& fileName) {
    std::vector<double> times;
    for (const PixelRow& row : rows) times.push_back(row.time);
    // Also true for a file without rows, which therefore fails here too.
    if (std::ranges::all_of(times, [](double time) { return std::isnan(time); }))
        fail("No row with a time in " + fileName);
    const auto listTime = ccdcalibrationtable::epochBefore(times, tstart);
    if (!listTime)
        fail("First time in " + fileName + " should not be greater than TSTART in event file");
    logDebug() << "Starting row of time block in " << fileName << " = "
               << std::ranges::find(rows, *listTime, &PixelRow::time)->row << std::endl;

    PixArray pixels;
    for (const PixelRow& row : rows) {
        // Exact comparison works because listTime is itself one of the times, and NaN equals
        // nothing. With times 10, 20, 20 and 30 and tstart 25, both rows of 20 are taken.
        if (row.time != *listTime) continue;
        append(row, fileName, pixels);
        pixels.yextend.push_back(row.yextend);
    }
    return pixels;
}

// yextend stays empty, so maskColumns can't take such a list. NaN fails both comparisons, and a
// file without rows gives an empty list and no warning.
PixArray pixelsBetween(double start, double stop, const std::vector<PixelRow>& rows,
                       const std::string& fileName) {
    PixArray pixels;
    for (const PixelRow& row : rows)
        if (start <= row.time && row.time <= stop) append(row, fileName, pixels);
    if (pixels.npixel == 0 && !rows.empty())
        logWarning(1) << "No pixel of " << fileName
                      << " is flagged: its times aren't those of the observation" << std::endl;
    return pixels;
}

}  // namespace zrpflagpixlib

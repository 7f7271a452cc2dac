/*
 * Paints mask pixels into a detector image by their status flags and counts them by kind. draw
 * takes one pixel at a time and looks up its flags in the map, so the map must be complete before
 * the first call. Cells that no pixel reaches stay null.
 */
#include "badpixelimage.h"

#include <algorithm>

namespace zrpflagpixlib {

void BadPixelImage::draw(const MaskPixel& pixel, const PixelStatusMap& map,
                         StatusWord badStatusMask) {
    constexpr Area cells{1, size, 1, size};
    if (!cells.contains(pixel.detx, pixel.dety) ||
        !PixelStatusMap::contains(pixel.ccdid, pixel.actx, pixel.acty))
        return;

    const StatusWord flags = map.at(pixel.ccdid, pixel.actx, pixel.acty);
    long long& cell = rows_[pixel.dety - 1][pixel.detx - 1];
    // Starts afresh, so that the last pixel drawn on a cell decides its value; the counts keep
    // both.
    cell = good;
    const auto count = [&](StatusWord selection, Value value, int& counter) {
        if (!(flags & selection)) return false;
        cell = value;
        ++counter;
        return true;
    };
    // The order sets the precedence, since each match overwrites the cell. A bad pixel in the
    // calibration source raises both counters but shows as 2, and one out of area ends as null.
    const bool inSource =
        count(bitOf(ccdstatus::calibrationSource), calibrationSource, counts_.calibrationSource);
    const bool isBad = count(badStatusMask, bad, counts_.bad);
    const bool isOutside =
        count(bitsOf(ccdstatus::outOfCcd, ccdstatus::outOfWindow, ccdstatus::outOfArea), null,
              counts_.outOfArea);
    if (!inSource && !isBad && !isOutside) ++counts_.good;
}

// Counts cells that were never drawn as well as those set to null by draw.
long long BadPixelImage::nullCells() const {
    long long cells = 0;
    for (const auto& row : rows_) cells += std::ranges::count(row, null);
    return cells;
}

BadPixelImage::Rows ccdImage(const PixelStatusMap& map, int ccd) {
    BadPixelImage::Rows rows(ccdSize, std::vector<long long>(ccdSize));
    for (int y = 1; y <= ccdSize; ++y)
        for (int x = 1; x <= ccdSize; ++x) rows[y - 1][x - 1] = map.at(ccd, x, y);
    return rows;
}

}  // namespace zrpflagpixlib

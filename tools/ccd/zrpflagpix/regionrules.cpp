/*
 * Applies the rules that turn windows, charge injection and pixel lists into flags on the
 * PixelStatusMap. Nearly all go through mark, which adds flags and cuts areas off at the CCD's
 * edge, so the rules may name rows and columns beyond it. Positions are computed in long long, so
 * that large distances from the user don't overflow. flagSurroundingBad reads what other rules
 * have set and needs those flags on the map first.
 */
#include "regionrules.h"

#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logError;

namespace zrpflagpixlib {
namespace {

// The columns on both sides of the one that the segments are divided at.
constexpr int leftOfSegmentBoundary = segmentWidth;
// With segments of 320 columns these are ACTX 320 and 322, on either side of 321.
constexpr int rightOfSegmentBoundary = segmentWidth + 2;

// Rows across the whole CCD; with last below first the area is empty and mark does nothing.
Area rows(long long first, long long last) { return {1, ccdSize, first, last}; }

void flagChargeInjectionRow(PixelStatusMap& map, int ccd, long long row, int trailing,
                            int preceding) {
    map.mark(ccd, rows(row, row), bitOf(ccdstatus::chargeInjectionRow));
    map.mark(ccd, rows(row + 1, row + trailing), bitOf(ccdstatus::chargeInjectionTrailing));
    map.mark(ccd, rows(row - preceding, row - 1), bitOf(ccdstatus::chargeInjectionPreceding));
    // These rows are marked whatever trailing and preceding are, even if both are 0.
    const struct {
        int distance;
        Flag flag;
    } diagnostics[] = {{+1, ccdstatus::firstTrailingRow},  {-1, ccdstatus::firstPrecedingRow},
                       {+2, ccdstatus::secondTrailingRow}, {-2, ccdstatus::secondPrecedingRow},
                       {+3, ccdstatus::thirdTrailingRow},  {-3, ccdstatus::thirdPrecedingRow}};
    for (const auto& [distance, flag] : diagnostics)
        map.mark(ccd, rows(row + distance, row + distance), bitOf(flag));
}

/// The last row of a list entry's bad part; it is the one before acty where yextend is 0.
int lastBadRow(const PixArray& pixels, int entry) {
    const long long extent = pixels.yextend[entry];
    const long long last = pixels.acty[entry] + extent - 1;
    // From ACTY 600 an extent of 41 ends at 640 and is accepted; 42 would end at 641 and throws.
    // The cases below only choose the message.
    if (extent >= 0 && last <= ccdSize) return static_cast<int>(last);

    logError() << "for pixel in row " << entry << " in badpix file" << std::endl;
    if (extent < 0)
        logError() << "YEXTEND is negative: " << extent << std::endl;
    else if (extent > ccdSize)
        logError() << "(YEXTEND>ZRP_CCD_SIZE): " << extent << ">" << +ccdSize << std::endl;
    else
        logError() << "YEXTEND extends beyond CCD size from ACTY" << last << ">" << +ccdSize
                   << std::endl;
    fail("Illegal YEXTEND value");
}

}  // namespace

// Marks the whole square and then puts the pixel's own word back, so it gains nothing itself but
// keeps the flag if another pixel gave it before. The pixel must lie on the CCD, though the square
// needn't.
void flagNeighbours(PixelStatusMap& map, int ccd, int x, int y, int distance, Flag flag) {
    const long long reach = distance;
    const StatusWord own = map.at(ccd, x, y);
    map.mark(ccd, {x - reach, x + reach, y - reach, y + reach}, bitOf(flag));
    map.at(ccd, x, y) = own;
}

void flagBoundaryNeighbours(PixelStatusMap& map, int ccd, int x, int y, int distance) {
    const long long reach = distance;
    const bool onOuterRow = y == 1 || y == ccdSize;
    const bool onOuterColumn = x == 1 || x == ccdSize;
    // From a corner, a line along either axis would run along the boundary itself, not into the
    // CCD.
    if (onOuterRow && onOuterColumn) return;

    const Area below{x, x, y - reach, y - 1}, above{x, x, y + 1, y + reach};
    const Area left{x - reach, x - 1, y, y}, right{x + 1, x + reach, y, y};
    // Only the side that leads away from the boundary is marked: for ACTX 320 and distance 2 that
    // is 318 and 319. Outer rows and columns are tested first, so where the segment boundary meets
    // them the outer one decides.
    if (onOuterRow)
        map.mark(ccd, y == 1 ? above : below, bitOf(ccdstatus::nearOuterBoundary));
    else if (onOuterColumn)
        map.mark(ccd, x == 1 ? right : left, bitOf(ccdstatus::nearOuterBoundary));
    else if (x == leftOfSegmentBoundary)
        map.mark(ccd, left, bitOf(ccdstatus::nearSegmentBoundary));
    else if (x == rightOfSegmentBoundary)
        map.mark(ccd, right, bitOf(ccdstatus::nearSegmentBoundary));
}

// Applies to CCDs 0 and 1 only. A start of 101 and size of 200 put rows 1 to 100 and 301 to 640
// out of the window, make 101 and 300 its boundary, and mark rows on both sides of each as near
// it.
void flagWindow(PixelStatusMap& map, int start, int size, int distance) {
    const long long first = start, last = first + size - 1, reach = distance;
    for (int ccd : {0, 1}) {
        map.mark(ccd, rows(1, first - 1), bitOf(ccdstatus::outOfWindow));
        map.mark(ccd, rows(last + 1, ccdSize), bitOf(ccdstatus::outOfWindow));
        // A window without rows has no boundary; the two lines above have already marked the whole
        // CCD.
        if (last < first) continue;
        for (long long row : {first, last}) {
            map.mark(ccd, rows(row, row), bitOf(ccdstatus::windowBoundary));
            map.mark(ccd, rows(row - reach, row - 1), bitOf(ccdstatus::nearOuterBoundary));
            map.mark(ccd, rows(row + 1, row + reach), bitOf(ccdstatus::nearOuterBoundary));
        }
    }
}

void flagChargeInjectionRows(PixelStatusMap& map, const ChargeInjection& injection, int trailing,
                             int preceding) {
    const long long period = injection.period;
    long long row = static_cast<long long>(injection.offset) + injection.first;
    // Moves to the first row of the pattern that is on the CCD: row -10 with period 50 gives 60 /
    // 50 * 50 = 50, so 40.
    if (row < 1 && period > 0) row += (period - row) / period * period;
    for (; row >= 1 && row <= ccdSize; row += period) {
        for (int ccd = 0; ccd < ccdCount; ++ccd)
            flagChargeInjectionRow(map, ccd, row, trailing, preceding);
        // Without a period there is just one row, and a period of 0 would repeat it forever.
        if (period < 1) break;
    }
}

// Two listed pixels within distance of each other also get neighbourFlag, each from the other.
void flagPixelList(PixelStatusMap& map, const PixArray& pixels, Flag pixelFlag, Flag neighbourFlag,
                   int distance) {
    for (int i = 0; i < pixels.npixel; ++i) {
        const int ccd = pixels.ccdid[i], x = pixels.actx[i], y = pixels.acty[i];
        map.at(ccd, x, y) |= bitOf(pixelFlag);
        flagNeighbours(map, ccd, x, y, distance, neighbourFlag);
    }
}

// Splits the column of each entry into the bad part, from acty over yextend rows, and the rest.
// With acty 100 and yextend 50 rows 100 to 149 are bad, 1 to 99 and 150 to 640 the rest. Needs
// yextend for each pixel, as badPixelsAt provides it.
void maskColumns(PixelStatusMap& map, const PixArray& pixels, int distance) {
    const long long reach = distance;
    for (int i = 0; i < pixels.npixel; ++i) {
        const int ccd = pixels.ccdid[i], x = pixels.actx[i];
        const int first = pixels.acty[i], last = lastBadRow(pixels, i);
        // An extent of 0 or 1 is no column and gets no badColumn here, yet the rest of its column
        // is still marked below.
        if (pixels.yextend[i] > 1) {
            map.mark(ccd, {x, x, first, last}, bitOf(ccdstatus::badColumn));
            map.mark(ccd, {x - reach, x - 1, first, last}, bitOf(ccdstatus::nearBadPixel));
            map.mark(ccd, {x + 1, x + reach, first, last}, bitOf(ccdstatus::nearBadPixel));
        }
        for (int y = 1; y <= ccdSize; ++y) {
            if (first <= y && y <= last) continue;
            map.at(ccd, x, y) |= bitOf(ccdstatus::restOfBadColumn);
            // The squares overlap, so from distance 1 on, pixels of the rest carry this flag too,
            // as do the adjoining ends of the bad part.
            flagNeighbours(map, ccd, x, y, distance, ccdstatus::nearRestOfBadColumn);
        }
    }
}

// Looks for bad pixels in rows and columns 2 to 639; pixels on the edge can still be marked as
// neighbours of those.
void flagSurroundingBad(PixelStatusMap& map) {
    for (int ccd = 0; ccd < ccdCount; ++ccd)
        for (int x = 2; x < ccdSize; ++x)
            for (int y = 2; y < ccdSize; ++y)
                if (map.at(ccd, x, y) & badNeighbourFlags)
                    flagNeighbours(map, ccd, x, y, 1, ccdstatus::badSurroundingPixel);
}

}  // namespace zrpflagpixlib

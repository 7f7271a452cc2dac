/// The rules that tell which pixels of the CCDs are bad, lie on a boundary or near such a pixel.
/// Each adds its flags to the map and removes none. Distances are in pixels; 0 or less reaches
/// nothing. All coordinates are ACTX and ACTY, from 1.
#pragma once

#include "pixarray.h"
#include "pixelstatusmap.h"

namespace zrpflagpixlib {

using ccdstatus::Flag;

/// What makes a surrounding pixel spoil an event's 3x3 pulse heights.
inline constexpr StatusWord badNeighbourFlags =
    bitsOf(ccdstatus::chargeInjectionRow, ccdstatus::badPixel, ccdstatus::badColumn,
           ccdstatus::hotPixel, ccdstatus::flickeringPixel, ccdstatus::chargeInjectionTrailing,
           ccdstatus::chargeInjectionPreceding);

/// Flags the square around a pixel, without the pixel itself.
void flagNeighbours(PixelStatusMap& map, int ccd, int x, int y, int distance, Flag flag);

/// Flags the pixels inwards of one on the CCD's edge and outwards of one beside the segment
/// boundary. Corners and other pixels have no such neighbours.
void flagBoundaryNeighbours(PixelStatusMap& map, int ccd, int x, int y, int distance);

/// The readout window, ACTY start to start + size - 1, of the CCDs that have one: 0 and 1.
void flagWindow(PixelStatusMap& map, int start, int size, int distance);

/// Rows with injected charge: offset + first, then every period rows. Without a period there is
/// only the first. trailing and preceding are the numbers of rows that it affects on both sides.
struct ChargeInjection {
    int period = 0, offset = 0, first = 0;
};
void flagChargeInjectionRows(PixelStatusMap& map, const ChargeInjection& injection, int trailing,
                             int preceding);

void flagPixelList(PixelStatusMap& map, const PixArray& pixels, Flag pixelFlag, Flag neighbourFlag,
                   int distance);

/// Flags bad columns, and below and above each bad pixel or column the rest of its column. Throws
/// where a column reaches beyond the CCD.
void maskColumns(PixelStatusMap& map, const PixArray& pixels, int distance);

/// Flags the pixels around the bad ones. Those on the outermost rows and columns don't count.
void flagSurroundingBad(PixelStatusMap& map);

}  // namespace zrpflagpixlib

/*
 * Reads a pixel map table into four maps keyed by pixel number and looks values up in them. Rows
 * may come in any order, and a later row for the same pixel replaces the earlier one.
 */
#include "pixelmap.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace qmvpixelmap {
namespace {

// find leaves the map as it is, whereas [] would add the pixel and can't be used on a const map.
double valueOf(const std::map<int, int>& values, int pixel) {
    const auto found = values.find(pixel);
    return found == values.end() ? 0 : found->second;
}

}  // namespace

void load(const std::string& fileName, DataType& map) {
    // Without this, pixels that only an earlier file listed would survive.
    map = {};
    const qorfits::OpenFile file(fileName, "PIXMAP");
    if (!qorfits::readOK(file))
        fail("QUIRN file with QMV pixel map, " + fileName + "[PIXMAP], has no data");
    // Stands in for a null SPCPIXEL: the difference to place 4 is then 1004, far beyond a small
    // neighbour distance.
    constexpr int farAway = -1000;  // from all other places
    int pixel = 0, xmside = 0, xmpixel = 0, spcquad = 0, spcpixel = 0;
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "PIXEL", pixel, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "XMSIDE", xmside);
    row.connectScalar(qorfits::readOnly, "XMPIXEL", xmpixel);
    row.connectScalar(qorfits::readOnly, "SPCQUAD", spcquad);
    row.connectScalar(qorfits::readOnly, "SPCPIXEL", spcpixel, qorfits::ifNull(farAway));
    for (; qorfits::readOK(file); qorfits::nextRow(file)) {
        qorfits::readRow(file);
        map.xmside[pixel] = xmside;
        map.xmpixel[pixel] = xmpixel;
        map.spcquad[pixel] = spcquad;
        map.spcpixel[pixel] = spcpixel;
    }
}

double getXMSIDE(const DataType& map, int pixel) { return valueOf(map.xmside, pixel); }
double getXMPIXEL(const DataType& map, int pixel) { return valueOf(map.xmpixel, pixel); }
double getSPCQUAD(const DataType& map, int pixel) { return valueOf(map.spcquad, pixel); }
double getSPCPIXEL(const DataType& map, int pixel) { return valueOf(map.spcpixel, pixel); }

}  // namespace qmvpixelmap

/*
 * Writes a small set of Earth calibration files whose contents are easy to predict: two uniform
 * rigidity maps and one table of region outlines.
 */
#include "earthcalibration.h"

#include "testing/fitstable.h"

namespace {

FitsTable rigidityMap(double rigidity) {
    const std::vector<double> row(3, rigidity);
    // Three by three equal pixels. With the reference at pixel 1, the first axis stands at 0, 180
    // and 360 and the second at -40, 0 and 40.
    return FitsTable::image("", {row, row, row})
        .key("CRPIX1", 1)
        .key("CRVAL1", 0.0)
        .key("CDELT1", 180.0)
        .key("CRPIX2", 1)
        .key("CRVAL2", -40.0)
        .key("CDELT2", 40.0)
        .key("ALTITUDE", 6950.0);
}

FitsTable outlines() {
    const std::vector<std::string> columns{"JVD1_SAA", "JVD2_SAA", "WKZ1_SAA",
                                           "WKZ2_SAA", "ZRP_SAA",  "QMV_SAA"};
    std::vector<Column> definitions;
    for (const std::string& column : columns) definitions.push_back({column, "2D"});
    FitsTable table("SAA_VERTICES", definitions);
    for (const char* key : {"JV2NVERT", "WK1NVERT", "WK2NVERT", "ZRPNVERT", "QMVNVERT"})
        table.key(key, 0);
    table.key("JV1NVERT", 4);
    const std::vector<double> absent{-1000, -1000};
    // Latitude comes first. The corners go round the rectangle in order, so that no edges cross;
    // the count of 4 above must match these rows.
    for (const std::vector<double>& vertex :
         {std::vector<double>{-40, -180}, {-40, 180}, {-20, 180}, {-20, -180}})
        table.row({vertex, absent, absent, absent, absent, absent});
    return table;
}

}  // namespace

void writeEarthCalibration(const std::string& folder) {
    writeFits(folder + "/cor2.fits", {rigidityMap(5)});
    writeFits(folder + "/cor3.fits", {rigidityMap(7)});
    writeFits(folder + "/saa.fits", {outlines()});
}

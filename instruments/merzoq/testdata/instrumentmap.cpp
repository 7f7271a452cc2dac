/*
 * Builds the INSTMAP image from rows of pixels and describes in its header the nested coordinate
 * grids RAW, ACT, DET and FOC. Their sizes all derive from the number of rows, and the
 * instrument's name decides the scale and whether the image is in RAW or DET.
 */
#include "instrumentmap.h"

namespace {

void addGrid(FitsTable& map, const std::string& grid, int size, double scale) {
    for (const std::string axis : {"X", "Y"})
        map.key(grid + "_" + axis + "SIZ", size).key(grid + "_" + axis + "SCL", scale);
}

}  // namespace

FitsTable instrumentMap(const std::string& instrument,
                        const std::vector<std::vector<double>>& pixels) {
    const bool isStripImager = instrument.starts_with("JVD");
    const double scale = instrument == "QMV" ? 0.8 : 0.05;  // mm in a pixel
    // Only the rows are counted, and the result serves for both axes, so each row must be as long
    // as there are rows.
    const int imageSize = static_cast<int>(pixels.size());
    // Two rows for JVD1 give 2 pixels a side in RAW, 4 in ACT and DET and 16 in FOC.
    const int size = isStripImager ? 2 * imageSize : imageSize;

    FitsTable map = FitsTable::image("INSTMAP", pixels);
    map.key("TELESCOP", "QORVAN").key("INSTRUME", instrument);
    for (const std::string axis : {"1", "2"})
        map.key("CTYPE" + axis,
                (isStripImager ? "RAW" : "DET") + std::string(axis == "1" ? "X" : "Y"))
            .key("CRVAL" + axis, 1.0)
            .key("CRPIX" + axis, 1.0)
            .key("CDELT" + axis, 1.0);
    addGrid(map, "RAW", imageSize, scale);
    addGrid(map, "ACT", size, scale);
    addGrid(map, "DET", size, scale);
    // Four times the pixels at half the scale make FOC twice as wide as DET, which is more than
    // the detector's diagonal of 1.41 widths.
    addGrid(map, "FOC", 4 * size, scale / 2);
    map.key("FOC_XOFF", 0.0).key("FOC_YOFF", 0.0).key("FOC_ROTD", 0.0).key("FOCALLEN", 5600.0);
    const double centre = (size + 1) / 2.0;
    map.key("OPTAXISX", centre).key("OPTAXISY", centre).key("OPT_ROTD", 0.0);
    for (const char* flip : {"DETXFLIP", "DETYFLIP", "OPTXFLIP", "OPTYFLIP"}) map.key(flip, 1);
    if (instrument == "QMV") map.key("QMVPXWID", 0.8).key("QMVPXGAP", 0.02);
    return map;
}

std::vector<std::vector<double>> pixelsInUse(int size) {
    return std::vector(size, std::vector<double>(size, 1));
}

/*
 * Builds the telescope definitions of three kinds of instrument: CCDs, a calorimeter and a hard
 * X-ray imager. For each, header writes the keywords that the coordinate systems share,
 * addDetAndFoc adds those of the DET and FOC steps, and the instrument's own function then adds or
 * replaces the rest. Replacing works because a later key() with the same name wins, so the order
 * of these calls matters. The primary header comes first in a Definition, followed by the tables
 * of the steps.
 */
#include "definition.h"

#include "alignment.h"
#include "missionkeywords.h"

namespace {

// A square coordinate system; a system with unequal sides gets one size replaced afterwards.
struct Grid {
    std::string name;
    int size;
    double scale;  // mm in a pixel
    // The number of the first pixel: 0 for the RAW systems of the CCDs and the imager.
    int first = 1;
};

/// The primary header with its systems; the steps' own keywords are up to the caller.
FitsTable header(const std::string& instrument, const std::vector<Grid>& grids,
                 double focalLength) {
    FitsTable keys;
    addMissionKeywords(keys).key("INSTRUME", instrument).key("CCNM0001", "TELDEF");
    keys.key("NCOORDS", static_cast<int>(grids.size()));
    for (size_t i = 0; i < grids.size(); ++i) {
        const auto& [name, size, scale, first] = grids[i];
        keys.key("COORD" + std::to_string(i), name);
        for (const std::string axis : {"X", "Y"}) {
            // For RAW and X these are RAW_XSIZ, RAWXPIX1, RAW_XSCL and RAWXUNIT; the underscore is
            // in just two of them.
            keys.key(name + "_" + axis + "SIZ", size).key(name + axis + "PIX1", first);
            keys.key(name + "_" + axis + "SCL", scale).key(name + axis + "UNIT", "mm");
        }
    }
    return addAlignment(keys).key("FOCALLEN", focalLength);
}

// The axis is given in DET pixels, the same for x and y. The callers pass the middle of DET, for
// example 650.5 for 1300 pixels.
FitsTable& addDetAndFoc(FitsTable& keys, double opticalAxis) {
    return keys.key("DETXFLIP", 1)
        .key("DETYFLIP", -1)
        .key("DET_ROTD", 0.0)
        .key("FOC_XOFF", 0.0)
        .key("FOC_YOFF", 0.0)
        .key("FOC_ROTD", 0.0)
        .key("OPTCOORD", "DET")
        .key("OPTAXISX", opticalAxis)
        .key("OPTAXISY", opticalAxis);
}

// The three coefficients are a constant and the factors of x and y. Raw x from 0 to 319 becomes 1
// to 320 in segment 0 and 640 down to 321 in segment 1, so the two meet without a gap.
FitsTable segmentsToCcds() {
    FitsTable table("MULTISEG0",
                    {{"CCD_ID", "1J"}, {"SEGMENT", "1J"}, {"COE_X", "3D"}, {"COE_Y", "3D"}});
    table.key("WINXOFF", "NONE").key("WINXPROP", "NONE");
    table.key("WINYOFF", "WINOFF").key("WINYPROP", "CCD_ID");
    const std::vector<double> line{1, 0, 1};  // the segments are read from opposite sides
    for (int ccd = 0; ccd < 4; ++ccd) table.row({ccd, 0, std::vector<double>{1, 1, 0}, line});
    for (int ccd = 0; ccd < 4; ++ccd) table.row({ccd, 1, std::vector<double>{640, -1, 0}, line});
    return table;
}

// Sets the four CCDs of 640 pixels in a square with a gap of 20 pixels: they cover 1 to 640 and
// 661 to 1300 on each axis. For CCD 3, x = 1301 - x runs from 1300 down to 661.
FitsTable ccdsToDetector() {
    FitsTable table("MULTISEG1", {{"CCD_ID", "1J"}, {"COE_X", "3D"}, {"COE_Y", "3D"}});
    table.key("WINXOFF", "NONE").key("WINXPROP", "NONE");
    table.key("WINYOFF", "NONE").key("WINYPROP", "NONE");
    const auto row = [&table](int ccd, std::vector<double> x, std::vector<double> y) {
        table.row({ccd, std::move(x), std::move(y)});
    };
    row(0, {0, 1, 0}, {641, 0, -1});  // the upper two are mirrored against the lower two
    row(1, {660, 1, 0}, {641, 0, -1});
    row(2, {641, -1, 0}, {660, 0, 1});
    row(3, {1301, -1, 0}, {660, 0, 1});
    return table;
}

FitsTable calorimeterPixels() {
    FitsTable table("PIXEL_MAP", {{"PIXEL", "1J"}, {"PIXELX", "4D", "mm"}, {"PIXELY", "4D", "mm"}});
    const double width = 0.8;
    for (int pixel = 0; pixel < 36; ++pixel) {
        // Pixel numbers run along x first, six to a row, and the array is centred on 0: it reaches
        // from -2.4 to 2.4 mm.
        const double left = (pixel % 6 - 3) * width, low = (pixel / 6 - 3) * width;
        const double right = left + width, high = low + width;
        // Both lists go round the corners in the same order, starting at the lower left.
        table.row({pixel, std::vector<double>{left, right, right, left},
                   std::vector<double>{low, low, high, high}});
    }
    return table;
}

}  // namespace

Definition ccdDefinition() {
    FitsTable keys = header("ZRP",
                            {{"RAW", 640, 0.05, 0},
                             {"ACT", 640, 0.05},
                             {"DET", 1300, 0.05},
                             {"FOC", 1600, 0.05},
                             {"SKY", 1600, 0.05}},
                            5600);
    addDetAndFoc(keys, 650.5).key("FOC_XOFF", 3.0).key("FOC_YOFF", -2.0);
    // Replaces the 640 that header wrote for both axes, so RAW is 320 by 640.
    keys.key("RAW_XSIZ", 320);  // one segment's
    keys.key("STEP0", "MULTISEG").key("STEP1", "MULTISEG");
    keys.key("RANDSYS", "DET").key("RANDSCAL", "DET");
    return {keys, segmentsToCcds(), ccdsToDetector()};
}

Definition calorimeterDefinition() {
    FitsTable keys = header(
        "QMV",
        {{"RAW", 1, 0.8}, {"ACT", 8, 0.8}, {"DET", 8, 0.8}, {"FOC", 64, 0.1}, {"SKY", 64, 0.1}},
        5600);
    addDetAndFoc(keys, 4.5);
    // A RAW system is a single pixel here and the segment number tells which, so SEG_NUM must
    // equal the number of rows in PIXEL_MAP.
    keys.key("STEP0", "RAWTODET").key("SEG_COL", "PIXEL").key("SEG_NUM", 36);
    keys.key("INT_XCEN", 0.0).key("INT_YCEN", 0.0);
    keys.key("ACT_XOFF", 0.0).key("ACT_YOFF", 0.0).key("ACT_SCAL", 0.8);
    keys.key("ACTXFLIP", 1).key("ACTYFLIP", 1);
    keys.key("RANDSYS", "RAW").key("RANDSCAL", "RAW");
    return {keys, calorimeterPixels()};
}

Definition imagerDefinition(int unit) {
    FitsTable keys = header("JVD" + std::to_string(unit),
                            {{"RAW", 128, 0.25, 0},
                             {"ACT", 256, 0.25},
                             {"DET", 256, 0.25},
                             {"FOC", 512, 0.125},
                             {"SKY", 512, 0.125}},
                            12000);
    // Replaces the angle 0 that addDetAndFoc has just set; the two units are turned in opposite
    // senses.
    addDetAndFoc(keys, 128.5).key("FOC_ROTD", unit == 1 ? 22.5 : -22.5);
    // The step from RAW to ACT takes an attitude too, so that movements between the imager and the
    // optics can be put in.
    keys.key("STEP0", "SKYATT").key("RANDSYS", "RAW").key("RANDSCAL", "RAW");
    keys.key("X_POS", unit == 1 ? 500.0 : -500.0).key("Y_POS", 300.0).key("Z_POS", 11000.0);
    keys.key("ROT_ANGL", unit == 1 ? 22.5 : -22.5).key("X_SIZE", 32.0).key("Y_SIZE", 32.0);
    return {keys};
}

void writeDefinitions(const std::string& folder) {
    writeFits(folder + "/zrp.teldef", ccdDefinition());
    writeFits(folder + "/qmv.teldef", calorimeterDefinition());
    writeFits(folder + "/jvd1.teldef", imagerDefinition(1));
    writeFits(folder + "/jvd2.teldef", imagerDefinition(2));
}

/*
 * Builds the calibration tables of two instruments for tests, the pixelled Compton camera and the
 * strip imager, and writes them as FITS files. Both number their readouts without gaps, and that
 * number links a remapping row to its bad-channel row. The camera's tables share forEachPixel()
 * and comptonReadout(), so they list the same 250 readouts in the same order; the imager's loop
 * over 1280 readouts directly. writeStripCalibration() puts the tables of one family together.
 */
#include "stripcalibration.h"

#include <algorithm>
#include <iterator>
#include <stdexcept>

namespace {

// A layer's place in this list is its ASIC, so the order fixes the readout numbers; a layer put in
// the middle renumbers those behind it.
constexpr int layers[] = {0, 1, 2, 3, 4, 100, 101, 200, 201, 210};
constexpr int side = 5;  // pixels
constexpr int strips = 128, imagerReadouts = 1280;

int layerIndex(int layer) {
    const auto* found = std::ranges::find(layers, layer);
    if (found == std::end(layers)) throw std::runtime_error("no layer " + std::to_string(layer));
    return static_cast<int>(found - layers);
}

// Visits the pixels with RAWY fastest and the layer slowest, the order in which comptonReadout()
// counts, so rows added here come out by rising readout.
template <typename Use>
void forEachPixel(const Use& use) {
    for (const int layer : layers)
        for (int x = 1; x <= side; ++x)
            for (int y = 1; y <= side; ++y) use(layer, x, y);
}

FitsTable badChannelTable(const char* instrument, const char* detector, const std::string& dataMode,
                          int readouts) {
    return FitsTable("BADPIX", {{"READOUT_ID_RMAP", "1I"}, {"ACTIVE", "1B"}, {"THRESHOLD", "1E"}})
        .key("INSTRUME", instrument)
        .key("DETNAM", detector)
        .key("DATAMODE", dataMode)
        .key("NREADOUT", readouts);
}

}  // namespace

// Layer 100, RAWX 2, RAWY 3 gives (5 * 5 + 1) * 5 + 2 = 132. RAWX and RAWY have to be from 1 to 5,
// since a 6 would give the number of a pixel in the next layer or column.
int comptonReadout(int layer, int rawx, int rawy) {
    return (layerIndex(layer) * side + rawx - 1) * side + rawy - 1;
}

// Pixel 3 is the middle one, at 0, so the centres lie from -6.4 to 6.4 mm. In the layers beside
// the silicon, z is moved down by 10, to -16.4 to -3.6 mm.
std::array<double, 3> comptonPosition(int layer, int rawx, int rawy) {
    constexpr double pitch = 3.2;
    const double first = pitch * (rawx - 3), second = pitch * (rawy - 3);
    if (layer == 200 || layer == 201) return {12.0 + 2 * (layer - 200), first, second - 10};
    if (layer == 210) return {first, 12, second - 10};
    return {first, second, layer < 100 ? -5.0 * layer : -25 - 2.0 * (layer - 100)};
}

FitsTable comptonRemapping() {
    FitsTable table("REMAPPING", {{"ASIC_ID", "1I"},
                                  {"READOUT_ID", "1I"},
                                  {"ASIC_ID_RMAP", "1I"},
                                  {"READOUT_ID_RMAP", "1I"},
                                  {"LAYER", "1I"},
                                  {"RAWX", "1I"},
                                  {"RAWY", "1I"},
                                  {"SENSOR_ID", "1I"},
                                  {"CAMERAX", "1D", "mm"},
                                  {"CAMERAY", "1D", "mm"},
                                  {"CAMERAZ", "1D", "mm"}});
    table.key("INSTRUME", "WKZ");
    table.key("LAYER01", 200).key("LAYER02", 210).key("LAYER03", 220).key("LAYER04", 230);
    table.key("LAYER05", 100);
    table.key("DISTAN01", 3.3).key("DISTAN02", 10.0).key("DISTAN03", 4.0);
    table.key("DISTAN04", 7.0).key("DISTAN05", 5.5);
    table.key("ERROR01", 0.3).key("ERROR02", 0.4).key("ERROR03", 1.0);
    forEachPixel([&table](int layer, int x, int y) {
        // ASIC_ID counts from 0 and ASIC_ID_RMAP from 1, while READOUT_ID starts anew on each
        // ASIC: readout 132 is number 7 of ASIC 5, which is 6 in the remapped count.
        const int asic = layerIndex(layer), readout = comptonReadout(layer, x, y);
        const auto [cameraX, cameraY, cameraZ] = comptonPosition(layer, x, y);
        table.row({asic, readout % (side * side), asic + 1, readout, layer, x, y, asic + 1, cameraX,
                   cameraY, cameraZ});
    });
    return table;
}

FitsTable imagerRemapping() {
    FitsTable table("REMAPPING", {{"ASIC_ID", "1I"},
                                  {"READOUT_ID", "1I"},
                                  {"ASIC_ID_RMAP", "1I"},
                                  {"READOUT_ID_RMAP", "1I"},
                                  {"LAYER", "1I"},
                                  {"RAWX", "1I"},
                                  {"RAWY", "1I"}});
    table.key("INSTRUME", "JVD");
    for (int readout = 0; readout < imagerReadouts; ++readout) {
        // Readout 300 is number 12 of ASIC 9 and the 45th strip of its side; 300 / 128 = 2 is
        // even, so it is a bottom strip, of layer 1, with RAWX 45 and RAWY 0. The 0 stands for the
        // direction that a strip does not measure.
        const int asic = readout / 32, strip = readout % strips + 1;
        const bool isTop = readout / strips % 2 == 1;
        table.row({asic, readout % 32, asic + 1, readout, readout / (2 * strips), isTop ? 0 : strip,
                   isTop ? strip : 0});
    }
    return table;
}

FitsTable fluorescenceLines(const std::string& family) {
    FitsTable table(
        "LINE_ENERGY",
        {{"MATERIAL", "10A"}, {"LINE", "10A"}, {"ELOW", "1D", "keV"}, {"EHIGH", "1D", "keV"}});
    table.key("INSTRUME", family);
    // Three coefficients for each material in turn, of E^0, E^1 and E^2: CdTe side at 20 keV has 3
    // + 0.6 + 0.04 = 3.64 keV^2.
    const double variances[] = {1, 0.01, 0, 2, 0.02, 0, 3, 0.03, 0.0001};
    for (int i = 0; i < 9; ++i) table.key("VARIAN0" + std::to_string(i + 1), variances[i]);
    table.row({"Si", "CdKa", 22, 24});
    table.row({"CdTe btm", "TeKa", 26, 28});
    table.row({"CdTe side", "TeKa", 26, 28});
    return table;
}

FitsTable comptonBadChannels(const std::string& dataMode, double threshold) {
    constexpr int readouts = std::size(layers) * side * side;
    FitsTable table = badChannelTable("WKZ1", "QK1", dataMode, readouts);
    forEachPixel([&table, threshold](int layer, int x, int y) {
        const int pixel[] = {layer, x, y};
        // Readout 24 gets 0 and readout 23 gets 2, neither of them the usual 1. ranges::equal
        // compares the elements, where == on arrays would compare addresses.
        const int active = std::ranges::equal(pixel, badPixel)       ? 0
                           : std::ranges::equal(pixel, strangePixel) ? 2
                                                                     : 1;
        table.row({comptonReadout(layer, x, y), active, threshold});
    });
    return table;
}

FitsTable imagerBadChannels() {
    FitsTable table = badChannelTable("JVD1", "CAMERA", "NORMAL1", imagerReadouts);
    for (int readout = 0; readout < imagerReadouts; ++readout) table.row({readout, 1, 5});
    return table;
}

void writeStripCalibration(const std::string& folder, const std::string& family) {
    const bool isCompton = family == "WKZ";
    writeFits(folder + "/remapping.fits", {isCompton ? comptonRemapping() : imagerRemapping()});
    writeFits(folder + "/lines.fits", {fluorescenceLines(family)});
    // Both tables are called BADPIX, so a reader has to choose by the keywords; one that takes the
    // first gets thresholds of 50 keV, and for the imager the other instrument's channels.
    writeFits(folder + "/badpix.fits", {comptonBadChannels("NORMAL2", 50),
                                        isCompton ? comptonBadChannels() : imagerBadChannels()});
}

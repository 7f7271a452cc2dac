/// ccdobservation FOLDER: makes a small observation of an iron-55 source with the CCD camera, as it
/// comes from telemetry (raw.fits), its housekeeping, and a calibration database. The file
/// environment says how tools find the latter.

#include <algorithm>
#include <array>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <random>

#include "testdata/ccdcalibration.h"
#include "testdata/ccdevents.h"
#include "testing/calibrationdatabase.h"

namespace {

// Draws 20000 events from one seeded random source and writes them into a folder, together with a
// table of hot pixels and the calibration. An event starts as the energy of a line, becomes charge
// in a pixel and its eight neighbours, and then loses part of it as in a real readout. The events
// share hotPixel with the hot pixel table and columnOffset with the calibration, which ties what
// was done to them to what the files say. main makes the folder before anything is written there,
// and at the end stores the variables from writeCalibration as shell commands.
constexpr int eventCount = 20000;
constexpr double evPerChannel = 6;
constexpr double columnOffset = 2;  // that the electronics take from a pulse height

struct Pixel {
    int ccd, x, y;
};
constexpr Pixel hotPixel{2, 410, 77};

/// Photons of the two lines, their charge spread over neighbouring pixels.
class Source {
public:
    CcdEvent next() {
        const double chance = uniform_(engine_);
        // From 2 to 639, a pixel has a neighbour on either side within 1 to 640.
        const Pixel pixel =
            chance < 0.02 ? hotPixel : Pixel{whole(0, 3), whole(2, 639), whole(2, 639)};
        const double energy = uniform_(engine_) < 0.88 ? 5895 : 6490;  // eV, K alpha and K beta
        std::array<double, 9> charge{};
        charge[0] = pulseHeight(energy / evPerChannel);
        if (uniform_(engine_) < 0.3) spill(charge, sides_[whole(0, 3)]);
        if (uniform_(engine_) < 0.03) charge.fill(charge[0]);  // a particle, not a photon
        return describe(pixel, charge);
    }

private:
    int whole(int low, int high) { return std::uniform_int_distribution<int>(low, high)(engine_); }

    /// What the camera makes of a line before its electronics and transfers take their share.
    static double pulseHeight(double channel) {
        // 5895 eV make channel 982.5 and height 491.25. Both branches give 500 at channel 1000, so
        // the curve bends there without a jump.
        return channel < 1000 ? channel / 2 : channel - 500;
    }

    void spill(std::array<double, 9>& charge, int side) {
        // The side gets at most 40 % of the charge. It must be set before the centre is lowered,
        // so that both still add up to the old charge.
        charge[side] = charge[0] * uniform_(engine_) * 0.4;
        charge[0] -= charge[side];
    }

    CcdEvent describe(const Pixel& pixel, const std::array<double, 9>& charge) {
        // ACTX 320 is the last pixel of segment 0, with RAWX 319, and 321 the first of segment 1,
        // with RAWX 0. The hot pixel at 410 has RAWX 89.
        const int segment = pixel.x > 320, rawx = (pixel.x - 1) % 320;
        std::vector<double> heights;
        for (const double value : charge) {
            // A neighbour without charge skips the offset and holds just noise around 0. In row
            // 77, a height of 491.25 becomes 490.49 here, 488.49 after the offset and 483.61 after
            // the factor, before noise and rounding.
            const double kept = value * (1 - 2e-5 * pixel.y);  // lost from row to row
            heights.push_back(
                std::round((kept > 0 ? kept - columnOffset : 0) * 0.99 + noise_(engine_)));
        }
        time_ += 1000.0 / eventCount;
        return {{"TIME", time_},           {"S_TIME", time_},     {"CCD_ID", pixel.ccd},
                {"SEGMENT", segment},      {"READNODE", segment}, {"RAWX", rawx},
                {"RAWY", pixel.y - 1},     {"ACTX", pixel.x},     {"ACTY", pixel.y},
                {"PHAS_INNER3X3", heights}};
    }

    static constexpr std::array<int, 4> sides_ = {2, 4, 5, 7};
    // The fixed seed makes runs repeatable. Events draw different amounts of random numbers, so
    // one draw more or less changes those that follow.
    std::mt19937_64 engine_{55};
    std::uniform_real_distribution<double> uniform_{0, 1};
    std::normal_distribution<double> noise_{0, 3};
    double time_ = 1000;
};

void writeObservation(const std::string& folder) {
    Source source;
    std::vector<CcdEvent> events(eventCount);
    std::generate(events.begin(), events.end(), [&] { return source.next(); });
    writeFits(folder + "/raw.fits", {ccdEvents(events)});
    writeFits(
        folder + "/hotpixels.fits",
        {FitsTable("HOTPIX", {{"TIME", "1D"}, {"ACTX", "1I"}, {"ACTY", "1I"}, {"CCD_ID", "1B"}})
             .key("INSTRUME", "ZRP")
             .row({1500.0, hotPixel.x, hotPixel.y, hotPixel.ccd})});
}

std::map<std::string, std::string> writeCalibration(const std::string& folder) {
    writeCcdCalibration(folder);
    // This has to be the offset that describe() subtracts, or corrected pulse heights would miss
    // the lines.
    writeFits(folder + "/evenodd.fits", {ccdEvenOdd(columnOffset, columnOffset)});
    FitsTable badPixels(
        "BADPIX",
        {{"TIME", "1D"}, {"ACTX", "1I"}, {"ACTY", "1I"}, {"CCD_ID", "1B"}, {"YEXTEND", "1I"}});
    for (int ccd = 0; ccd < 4; ++ccd) badPixels.row({0.0, 150 * ccd + 50, 341, ccd, 300});
    writeFits(folder + "/badpixels.fits", {badPixels.key("INSTRUME", "ZRP")});

    std::vector<CalibrationSet> sets;
    const char* files[][2] = {{"evenodd.fits", "VT_EVEN_ODD"},
                              {"chargetrail.fits", "CHARGE_TRAIL"},
                              {"cti.fits", "CTI"},
                              {"spth.fits", "SPLIT_TH"},
                              {"gain.fits", "GAIN"},
                              {"grades.fits", "HIT_PATTERN"},
                              {"badpixels.fits", "BADPIX"}};
    for (const auto& [file, codeName] : files) sets.push_back({file, "QORVAN", "ZRP", codeName});
    return writeCalibrationDatabase(folder, sets);
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2) {
        std::cerr << "usage: ccdobservation FOLDER\n";
        return 2;
    }
    const std::string folder = std::filesystem::absolute(argv[1]).string();
    std::filesystem::create_directories(folder);
    writeObservation(folder);
    std::ofstream environment(folder + "/environment");
    for (const auto& [name, value] : writeCalibration(folder))
        environment << "export " << name << "='" << value << "'\n";
}

/*
 * Builds small calibration tables for tests from plain formulas, so that expected energies can be
 * worked out by hand.
 */
#include "calorimetercalibration.h"

// At 0.051 K the result is 0.5 * (1 - 0.01) = 0.495, at 0.049 K it is 0.505.
double evPerChannel(double temperature) { return 0.5 * (1 - (temperature - 0.050) * 10); }

std::vector<FitsTable> calorimeterGain() {
    std::vector<FitsTable> tables;
    for (const double temperature : {0.051, 0.050, 0.049}) {
        FitsTable table("GAIN", {{"PIXEL", "1I"}, {"H", "3D"}, {"M", "3D"}, {"L", "3D"}});
        table.key("TEMP", temperature);
        // Constant, linear and quadratic coefficients. At 0.050 K a pulse height of 12000 becomes
        // 6000 eV with constant 0, and 6010 eV with constant 10.
        const auto gain = [&](double constant) {
            return std::vector<double>{constant, evPerChannel(temperature), 0};
        };
        for (int pixel = 0; pixel < 36; ++pixel) table.row({pixel, gain(0), gain(10), gain(20)});
        tables.push_back(table);
    }
    return tables;
}

FitsTable anticoGain() {
    return FitsTable("GAIN", {{"ZJP_ID", "1J"}, {"COEF0", "1D"}, {"COEF1", "1D"}})
        .key("NCOEFF", 2)
        .row({0, 0, 0.01})
        .row({2, 0, 0.02});
}

FitsTable pixelMap() {
    FitsTable table("PIXMAP", {{"PIXEL", "1I"},
                               {"XMSIDE", "1I"},
                               {"XMPIXEL", "1I"},
                               {"SPCQUAD", "1I"},
                               {"SPCPIXEL", "1I"}});
    table.key("TELESCOP", "QORVAN").key("INSTRUME", "QMV");
    // Integer division gives the group and the remainder the place in it: pixel 20 is pixel 2 of
    // side 1 and pixel 2 of quadrant 2.
    for (int pixel = 0; pixel < 36; ++pixel)
        table.row({pixel, pixel / 18, pixel % 18, pixel / 9, pixel % 9});
    return table;
}

FitsTable deltaTimeTable() {
    std::vector<Column> columns{{"TIME", "1D"}};
    std::vector<Cell> cells{0};
    const std::pair<const char*, double> intervals[] = {
        {"DTPRIMARY", 0.07}, {"DTLOWMID", 0.0175}, {"DTMIDHIGH", 0.07}, {"ANTDTPRE", 0},
        {"ANTDTFOL", 0},     {"ANTSHIFTA", 0},     {"ANTSHIFTB", 0},    {"PROXDT", 0},
        {"CTRECDT", 0},      {"CTELDT", 0},        {"ZDQDT", 0}};
    // Names and values are added together, so each value stays under its own column, after the
    // leading TIME.
    for (const auto& [name, seconds] : intervals) {
        columns.push_back({name, "1D"});
        cells.push_back(seconds);
    }
    return FitsTable("DELTIMES", columns).row(cells);
}

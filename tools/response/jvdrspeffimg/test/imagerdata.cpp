/*
 * Builds the tables of a small made-up observation for the tests. exposureMap puts the histogram
 * of the off-axis bins first and then the good times of each bin in order; tests rely on this when
 * they change keywords of the first table. Times, fractions and the number of bins are derived
 * from goodTimes, so they agree with each other unless a test replaces a keyword. evenEfficiency
 * is independent of the map, but needs the same RAW size.
 */
#include "imagerdata.h"

namespace {

double exposureOf(const std::vector<std::pair<double, double>>& goodTimes) {
    double exposure = 0;
    for (const auto& [start, stop] : goodTimes) exposure += stop - start;
    return exposure;
}

FitsTable offAxisHistogram(const ImagerMap& map) {
    std::vector<Column> columns{
        {"OFFAXISVAL", "1D"}, {"AZIMUTH", "1D"}, {"TIMEINTERVAL", "1D"}, {"FRACTION", "1D"}};
    if (!map.declinations.empty())
        for (const char* name : {"RANOMXP", "DECNOMXP", "PA_NOMXP"})
            columns.push_back({name, "1D"});
    FitsTable table("OFFAXISHIST", columns);
    double total = 0;
    for (const auto& times : map.goodTimes) total += exposureOf(times);
    for (std::size_t bin = 0; bin < map.goodTimes.size(); ++bin) {
        const double exposure = exposureOf(map.goodTimes[bin]);
        // Bin n lies n arcmin off the axis at azimuth 90. The fractions add up to 1: bins of 10
        // and 30 s get 0.25 and 0.75.
        std::vector<Cell> cells{static_cast<double>(bin + 1), 90, exposure, exposure / total};
        if (!map.declinations.empty())
            cells.insert(cells.end(), {83.6, map.declinations.at(bin), 0});
        // Right ascension and roll equal RA_NOM and PA_NOM below, so a declination is the one
        // thing that can move the pointing. There must be one for each bin, or at throws.
        table.row(cells);
    }
    table.key("INSTRUME", "JVD1").key("TSTART", 0.0).key("MJDREFI", 56658);
    table.key("NUMEXMAP", map.goodTimes.size()).key("RAW_XSIZ", static_cast<double>(map.rawSize));
    for (const std::string axis : {"X", "Y"}) {
        table.key("RAW_" + axis + "SCL", map.pixel).key("DET_" + axis + "SCL", map.pixel);
        // FOC has half the pixel size but four times as many pixels as ACT, so it is twice as
        // wide: 12 mm against 6 mm with the default sizes.
        table.key("FOC_" + axis + "SCL", map.pixel / 2).key("FOC_" + axis + "OFF", 0.0);
        table.key("ACT_" + axis + "SIZ", map.actSize).key("DET_" + axis + "SIZ", map.actSize);
        table.key("FOC_" + axis + "SIZ", 4 * map.actSize);
        // The middle of the axis when pixels count from 1: 6.5 for twelve pixels.
        table.key("OPTAXIS" + axis, (map.actSize + 1) / 2.0);
        table.key("OPT" + axis + "FLIP", 1).key("DET" + axis + "FLIP", 1);
    }
    for (const char* key : {"CRPIX1", "CRVAL1", "CDELT1", "CRPIX2", "CRVAL2", "CDELT2"})
        table.key(key, 1.0);
    // The mean pointing is 0.1 degrees off the nominal one in both coordinates, so a program that
    // mixes them up gives a different sky position.
    table.key("RA_PNT", 83.5).key("DEC_PNT", 22.1).key("RA_NOM", 83.6).key("DEC_NOM", 22.0);
    return table.key("PA_NOM", 0.0).key("OPT_ROTD", 0.0).key("FOC_ROTD", 0.0).key("FOCALLEN", 5600);
}

}  // namespace

std::vector<FitsTable> exposureMap(const ImagerMap& map) {
    std::vector<FitsTable> tables{offAxisHistogram(map)};
    for (std::size_t bin = 0; bin < map.goodTimes.size(); ++bin) {
        // The number has three digits for up to nine bins.
        FitsTable table("GTIEXP00" + std::to_string(bin + 1), {{"START", "1D"}, {"STOP", "1D"}});
        table.key("DETNAM", "dwq");
        for (const auto& [start, stop] : map.goodTimes[bin]) table.row({start, stop});
        tables.push_back(table);
    }
    return tables;
}

FitsTable evenEfficiency(const std::map<double, std::vector<double>>& layers, int rawSize) {
    const std::size_t pixels = rawSize * rawSize;
    const std::string format = std::to_string(pixels) + "D";
    FitsTable table("QE", {{"ENERGY", "1D", "keV"},
                           {"QE0", format},
                           {"QE1", format},
                           {"QE2", format},
                           {"QE3", format},
                           {"QE4", format}});
    // Rows come in rising order of energy, as the map sorts them. Each energy needs five
    // efficiencies, one for each QE column.
    for (const auto& [energy, efficiencies] : layers) {
        std::vector<Cell> cells{energy};
        for (const double efficiency : efficiencies)
            cells.emplace_back(std::vector<double>(pixels, efficiency));
        table.row(cells);
    }
    return table.key("INSTRUME", "JVD1");
}

/*
 * Turns a TestMap into a list of tables in memory: the histogram over the off-axis bins first,
 * then a pair of tables for each bin, in bin order. The length of fractions sets the number of
 * bins, and from it follow NUMEXMAP, the histogram's rows and the numbered names.
 */
#include "exposuremaps.h"

namespace {

FitsTable offAxisHistogram(const TestMap& map) {
    FitsTable table(
        "OFFAXISHIST",
        {{"OFFAXISVAL", "1D"}, {"AZIMUTH", "1D"}, {"TIMEINTERVAL", "1D"}, {"FRACTION", "1D"}});
    table.key("INSTRUME", map.instrument).key("NUMEXMAP", map.fractions.size());
    table.key("TSTART", 500.0)
        .key("MJDREFI", 56658)
        .key("GATEVALV", map.gateValve)
        .key("FILTER", map.filter);
    table.key("DET_XSIZ", map.xsize).key("DET_YSIZ", map.ysize);
    table.key("DET_XSCL", 1.0).key("DET_YSCL", 1.0);
    // Pixels count from 1, so the middle of n of them is (n + 1) / 2: the default 4 by 3 pixels
    // give (2.5, 2). Dividing by 2.0 keeps the half.
    table.key("OPTAXISX", (map.xsize + 1) / 2.0).key("OPTAXISY", (map.ysize + 1) / 2.0);
    table.key("OPTXFLIP", 1).key("OPTYFLIP", 1).key("OPT_ROTD", 0.0);
    table.key("QMVPXWID", 0.9).key("QMVPXGAP", 0.1);
    for (const char* key : {"CRPIX1", "CRVAL1", "CDELT1", "CRPIX2", "CRVAL2", "CDELT2"})
        table.key(key, 1.0);
    // A share of 0.25 becomes an interval of 250, as if the whole observation took 1000.
    for (std::size_t bin = 0; bin < map.fractions.size(); ++bin)
        table.row({bin, 0, map.fractions[bin] * 1000, map.fractions[bin]});
    return table;
}

std::string numbered(const std::string& name, std::size_t bin) {
    const std::string number = std::to_string(bin + 1);
    // Bin 0 ends in 001 and bin 11 in 012. The number must fit in three digits, since the count of
    // zeros is unsigned.
    return name + std::string(3 - number.size(), '0') + number;
}

}  // namespace

std::vector<FitsTable> exposureMap(const TestMap& map) {
    std::vector<FitsTable> tables{offAxisHistogram(map)};
    for (std::size_t bin = 0; bin < map.fractions.size(); ++bin) {
        tables.push_back(FitsTable(numbered("GTIEXP", bin), {{"START", "1D"}, {"STOP", "1D"}}));
        FitsTable pixels(numbered("PARTIALEXP", bin),
                         {{"DETX", "1I"}, {"DETY", "1I"}, {"FRACTION", "1E"}});
        // partialPixels may be shorter than fractions. A bin beyond its end still gets its table,
        // without rows, so that the pairs stay complete.
        if (bin < map.partialPixels.size())
            for (const auto& [x, y, fraction] : map.partialPixels[bin])
                pixels.row({x, y, fraction});
        tables.push_back(pixels);
    }
    return tables;
}

/*
 * Makes the small tables that describe an observation: where it pointed, when its data are good
 * and what the calorimeter looked through. Each function returns its table by value, with the
 * header already filled in.
 */
#include "observation.h"

FitsTable housekeeping(const std::vector<TestAttitude>& attitudes) {
    std::vector<Column> columns{
        {"TIME", "1D", "s"}, {"RA", "1D", "deg"}, {"DEC", "1D", "deg"}, {"ROLL", "1D", "deg"}};
    // Adds eight columns, a right ascension and a declination for each axis. The rows below repeat
    // ra and dec four times to fill them, so another axis here needs another pair there.
    for (const std::string axis : {"JV1", "JV2", "QMV", "ZRP"})
        for (const char* coordinate : {"_RA_PNT", "_DEC_PNT"})
            columns.push_back({axis + coordinate, "1D", "deg"});
    FitsTable table("EHK", columns);
    table.key("TELESCOP", "QORVAN").key("TSTART", 0.0).key("OBJECT", "target").key("EXPOSURE", 1e6);
    table.key("RA_OBJ", 80.0).key("DEC_OBJ", 20.0);
    table.key("RA_NOM", 80.0).key("DEC_NOM", 20.0).key("PA_NOM", 0.0);
    for (const auto& [time, ra, dec, roll] : attitudes)
        table.row({time, ra, dec, roll, ra, dec, ra, dec, ra, dec, ra, dec});
    return table;
}

FitsTable goodTimes(const std::vector<std::pair<double, double>>& intervals) {
    FitsTable table("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}});
    // The header spans from the first start to the last stop, so intervals should come in order of
    // time. Without any, both are 0.
    table.key("TSTART", intervals.empty() ? 0 : intervals.front().first);
    table.key("TSTOP", intervals.empty() ? 0 : intervals.back().second);
    for (const auto& [start, stop] : intervals) table.row({start, stop});
    return table;
}

FitsTable calorimeterEvents(const std::string& filter, const std::string& gateValve) {
    // The table has no rows, as its header carries all that is told here.
    return FitsTable("EVENTS", {{"TIME", "1D", "s"}})
        .key("FILTER", filter)
        .key("GATEVALV", gateValve);
}

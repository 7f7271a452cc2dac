/// A small observation of the calorimeter, as the analysis modules read it.
#pragma once

#include <string>
#include <vector>

#include "mission/test/teldeffile.h"
#include "testing/testevents.h"

/// The keywords of the coordinates are there, but have no proper values yet.
inline FitsTable events(const std::vector<EventValues>& rows) {
    // Each column comes with the value that a row gets if it doesn't name the column. Tests and
    // the keywords below use column numbers, so the order counts: DETX to Y are 7 to 12. The
    // defaults of TI, TICK_COUNTER and S_TIME belong together: 409600 / 4096 = 100 s, and 100 mod
    // 16 = 4.
    const std::vector<EventColumn> columns{{{"TIME", "1D", "s"}, 0},
                                           {{"PIXEL", "1B"}, 5},
                                           {{"PHA", "1J"}, 1000},
                                           {{"UPI", "1D"}, 0},
                                           {{"EPI", "1D"}, 0},
                                           {{"PI", "1J", "", -999}, null},
                                           {{"DETX", "1I"}, 0},
                                           {{"DETY", "1I"}, 0},
                                           {{"FOCX", "1I"}, 0},
                                           {{"FOCY", "1I"}, 0},
                                           {{"X", "1I", "", -999}, 0},
                                           {{"Y", "1I", "", -999}, 0},
                                           {{"ROLL", "1D"}, 0},
                                           {{"TIME_QUALITY", "1B"}, 0},
                                           {{"TYPE", "2A"}, "Hp"},
                                           {{"FLAG_SECONDARY", "1B"}, 0},
                                           {{"FLAG_MIDRES", "1B"}, 0},
                                           {{"FLAG_LOWRES", "1B"}, 0},
                                           {{"TI", "1V"}, 409600},
                                           {{"TICK_COUNTER", "1I"}, 4},
                                           {{"SAMPLE_COUNT", "1I"}, 0},
                                           {{"TIME_VERNIER", "1I"}, 0},
                                           {{"PIX_COINCIDENCE", "1I"}, 0},
                                           {{"S_TIME", "1D"}, 100}};
    FitsTable table = eventTable(columns, rows);
    table.key("CALPIXEL", 2).key("MJDREFI", 51544).key("MJDREFF", 0.00074287037037037);
    // The second angle is counted from the pole, so the mean pointing is at declination 90 - 60 =
    // 30. The nominal one, the image's centre, is slightly off, which lets tests tell sky places
    // from those in FOC.
    table.key("MEAN_EA1", 50.0).key("MEAN_EA2", 60.0).key("MEAN_EA3", 90.0);
    table.key("RA_NOM", 50.05).key("DEC_NOM", 29.9);
    for (const int column : {7, 8, 9, 10, 11, 12}) {
        const std::string number = std::to_string(column);
        table.key("TCRPX" + number, 0.0).key("TCRVL" + number, 0.0).key("TCDLT" + number, 1.0);
        table.key("TLMIN" + number, 0).key("TLMAX" + number, 0).key("OPTIC" + number, 0.0);
    }
    return table;
}

/// Behind the good-time intervals stands something else.
inline void writeEventTable(const std::string& path, const FitsTable& table) {
    // The interval covers the default times. The last table lets a test see whether what follows
    // GTI survives a change of the file.
    writeFits(path, {table, FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({0, 1000}),
                     FitsTable("NOTES", {{"TEXT", "4A"}}).row({"mine"})});
}
inline void writeEvents(const std::string& path, const std::vector<EventValues>& rows) {
    writeEventTable(path, events(rows));
}

/// With the date from which its times count; the events' is the usual one.
inline FitsTable withEpoch(FitsTable table, int mjdrefi = 51544) {
    // The table is taken by value, so the caller's own stays without a date.
    return table.key("MJDREFI", mjdrefi).key("MJDREFF", 0.00074287037037037);
}

/// 4096 counts a second from mission time 0 on.
inline void writeClock(const std::string& path, int mjdrefi = 51544) {
    // Two rows are enough for a clock that runs evenly: 4096000 counts / 1000 s = 4096 a second.
    // Times up to 1000 s are covered.
    const FitsTable table("TIM", {{"TIME", "1D"}, {"L32TI", "1D"}, {"STATUS", "10X"}});
    writeFits(
        path,
        {withEpoch(table, mjdrefi).row({0, 0, bitCell(10)}).row({1000, 4096000, bitCell(10)})});
}

/// Tick counters that run with the clock.
inline void writeTicks(const std::string& path, int mjdrefi = 51544) {
    FitsTable table("ZHV_CDP_TICK", {{"S_TIME", "1D"},
                                     {"TI", "1V"},
                                     {"TICK", "1V"},
                                     {"TICK2TI", "1J"},
                                     {"PIXEL", "1B"},
                                     {"TIME_QUALITY", "1B"}});
    // One row at time 0 for each of the 32 pixels, with tick and TI both 0, so ticks fall on whole
    // seconds.
    for (int pixel = 0; pixel < 32; ++pixel) table.row({0, 0, 0, 0, pixel, 0});
    writeFits(path, {withEpoch(table, mjdrefi)});
}

/// An energy of 2 eV for each unit of the pulse height, and channels of 0.5 eV.
inline void writeGain(const std::string& path, int method = 0) {
    FitsTable table("GAIN", {{"START", "1D"},
                             {"STOP", "1D"},
                             {"PIXEL", "1I"},
                             {"METHOD", "1I"},
                             {"NP", "1I"},
                             {"P1", "1D"}});
    table.key("PI_ESCAL", 0.5);
    // A START and STOP of 0 set no limits in time. The one coefficient is a factor: 1001.5 gives
    // 2003 eV, and PI_ESCAL turns that into channel 4006.
    for (int pixel = 0; pixel < 32; ++pixel) table.row({0, 0, pixel, method, 1, 2});
    writeFits(path, {table});
}

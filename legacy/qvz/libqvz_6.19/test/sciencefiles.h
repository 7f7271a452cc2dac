/// Science files for tests: a table QVZ_SA and one of good times.
#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

// Tests fill it by position, as in {0, 1, {}, "CRAB", "DROVQ"}, so the order of the members must
// stay.
struct ScienceFile {
    double start, stop;
    std::vector<std::pair<double, double>> goodTimes = {};
    std::string object = "CRAB", instrument = "ZWG";

    // TIMEZERO is 0 and the unit is seconds, so start and stop are read back unchanged. The
    // reference day is split into MJDREFI and MJDREFF, and the only row lies at start.
    FitsTable table() const {
        return FitsTable("QVZ_SA", {{"Time", "1D", "s"}})
            .key("TELESCOP", "QVZ")
            .key("INSTRUME", instrument)
            .key("OBJECT", object)
            .key("APPID", 70)
            .key("TIMESYS", "TT")
            .key("TIMEUNIT", "s")
            .key("TIMEZERO", 0)
            .key("TIMEDEL", 0.5)
            .key("MJDREFI", 49353)
            .key("MJDREFF", 0.25)
            .key("TSTART", start)
            .key("TSTOP", stop)
            .key("DATE-OBS", "01/02/96")
            .key("TIME-OBS", "10:00:00")
            .key("DATE-END", "02/02/96")
            .key("TIME-END", "11:00:00")
            .key("TIERRELA", 1e-8)
            .key("TIERABSO", 1e-5)
            .key("RA_PNT", 83.5)
            .key("DEC_PNT", 22.0)
            .key("EQUINOX", 2000.0)
            .key("RADECSYS", "FK5")
            .row({start});
    }
    // TSTART and TSTOP are those of the file and not of the good times. Without goodTimes the
    // table has no rows.
    FitsTable goodTimeTable() const {
        FitsTable found("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}});
        found.key("TIMEUNIT", "s").key("TIMEZERO", 0).key("TSTART", start).key("TSTOP", stop);
        for (const auto& [from, to] : goodTimes) found.row({from, to});
        return found;
    }
    // Both tables are built anew for each call, so one object can write several files.
    void write(const std::string& path) const {
        writeFits(path, {FitsTable(), table(), goodTimeTable()});
    }
};

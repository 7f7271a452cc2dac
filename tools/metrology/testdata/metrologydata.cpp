/*
 * Builds input for metrology tests: event tables for the camera and imager units, and the
 * definition files that belong to them. Both table builders list each column with a default cell,
 * let the caller's rows replace what they name, and then add the mission keywords and the
 * instrument's name with its unit number.
 */
#include "metrologydata.h"

#include "testdata/cameradefinition.h"
#include "testdata/definition.h"
#include "testdata/missionkeywords.h"

FitsTable cameraStream(int unit, const std::vector<EventValues>& rows) {
    FitsTable table = eventTable({{{"TIME", "1D", "s"}, 100},
                                  {{"X_RAW", "1I", "", 32767}, 0},
                                  {{"Y_RAW", "1I", "", 32767}, 0},
                                  {{"X", "1E"}, 0},
                                  {{"Y", "1E"}, 0},
                                  {{"QUALITY", "1I"}, 0},
                                  {{"PROC_STATUS", "32X"}, bitCell(32)}},
                                 rows);
    return addMissionKeywords(table)
        .key("EXTNAME", "VONK_DATA")
        .key("INSTRUME", "VONK" + std::to_string(unit));
}

FitsTable imagerEvents(int unit, const std::vector<EventValues>& events) {
    FitsTable table = eventTable({{{"TIME", "1D", "s"}, 100},
                                  {{"ACTX", "1I", "", -1000}, 128},
                                  {{"ACTY", "1I", "", -1000}, 128}},
                                 events);
    // The start and stop are fixed and don't follow the times in the events.
    return addMissionKeywords(table)
        .key("INSTRUME", "JVD" + std::to_string(unit))
        .key("TSTART", 100.0)
        .key("TSTOP", 110.0);
}

void writeMetrologyDefinitions(const std::string& folder) {
    for (int unit : {1, 2}) {
        Definition imager = imagerDefinition(unit);
        // Set on the first table before writing, so that the file itself carries the changed pixel
        // origin.
        imager[0].key("RAWXPIX1", 1).key("RAWYPIX1", 1);
        writeFits(folder + "/jvd" + std::to_string(unit) + ".teldef", imager);
        writeFits(folder + "/vonk" + std::to_string(unit) + ".teldef", {cameraDefinition(unit)});
    }
}

/*
 * Turns a list of calibration sets into one index table and two text files, all in the given
 * folder, and returns the environment entries that point to them. The folder must exist, as
 * nothing here makes it; the calibration files that the sets name are neither written nor looked
 * for.
 */
#include "calibrationdatabase.h"

#include <set>

#include "fitstable.h"
#include "scratchfolder.h"

std::map<std::string, std::string> writeCalibrationDatabase(
    const std::string& folder, const std::vector<CalibrationSet>& sets) {
    FitsTable index("INDEX", {{"TELESCOP", "16A"},
                              {"INSTRUME", "16A"},
                              {"DETNAM", "16A"},
                              {"FILTER", "16A"},
                              {"CODENAME", "24A"},
                              {"FILE", "80A"},
                              {"EXTENSION", "1J"},
                              {"VALIDFROM", "24A"},
                              {"QUALITY", "1J"},
                              {"BOUNDARY", "160A"}});
    // A std::set, so that several files of one telescope and instrument share a line: gain and
    // response files of QORVAN ZRP give two index rows but one configuration line.
    std::set<std::string> lines;
    for (const CalibrationSet& set : sets) {
        index.row({set.telescope, set.instrument, set.detector, "-", set.codeName, set.file,
                   set.extension, set.validFrom, set.quality, set.boundary});
        lines.insert(set.telescope + " " + set.instrument + " QUIRN . index.fits QUIRN .\n");
    }
    writeFits(folder + "/index.fits", {index});

    std::string configuration;
    for (const std::string& line : lines) configuration += line;
    writeText(folder + "/quirn.config", configuration);
    writeText(folder + "/quirn.alias", "# telescope, other name, instrument\n");
    return {{"QUIRN", folder},
            {"QUIRNCONFIG", folder + "/quirn.config"},
            {"QUIRNALIAS", folder + "/quirn.alias"}};
}

#pragma once

#include <map>
#include <string>
#include <vector>

/// A file of a calibration database and what it serves for. "-" fits everything.
struct CalibrationSet {
    std::string file;  ///< name in the database's folder
    std::string telescope, instrument, codeName;
    long extension = 1;  ///< 0 is the primary HDU
    std::string validFrom = "2000-01-01";
    std::string boundary = "-";  ///< as in "DATAMODE(WINDOW1);CISTATUS(0)"
    std::string detector = "-";
    long quality = 0;  ///< others than 0 are never found
};

/// Makes a folder with calibration files a calibration database: writes its index, configuration
/// and alias files. Returns the environment entries with which programs find it.
///
///     runProgram("vendask", folder.path(), {"gainfile=QUIRN"},
///                writeCalibrationDatabase(folder.path(),
///                                         {{"gain.fits", "QORVAN", "ZRP", "GAIN"}}));
std::map<std::string, std::string> writeCalibrationDatabase(
    const std::string& folder, const std::vector<CalibrationSet>& sets);

/// Small files of the mission, and calls with padded texts.
#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

namespace missionfiles {

constexpr double start = 1e8;

/// The telescope's frame is turned by 10 degrees.
FitsTable& addGeometry(FitsTable& header);

/// The quaternion of a satellite whose z axis points there, in degrees.
std::vector<double> pointing(double ra, double dec, double roll);

struct Attitude {
    double time;
    std::vector<double> quaternion;
};
void writeAttitude(const std::string& path, const std::vector<Attitude>& records, int sensor = 0);

FitsTable gasEventHeader(double ra, double dec);
FitsTable gasEvents(int rawBins = 256);
/// x and y errors, gain and rise times are the same everywhere.
void writeGasCalibration(const std::string& path);
void writeGasGain(const std::string& path);

FitsTable ccdEventHeader(double ra, double dec);
FitsTable ccdEvents(const std::string& dataMode = "BRIGHT2");
void writeCcdCalibration(const std::string& path);
void writeCcdGain(const std::string& path);

// These return the status.

int openEvents(const std::string& path, int unit);
int openAttitude(const std::string& path, int unit);
int readGasCalibration(const std::string& path, int unit);
int readGasGain(const std::string& path, int unit);
int readCcdCalibration(const std::string& path, int unit);
int readCcdGain(const std::string& path, int unit);
/// Closes the file.
void close(int unit);

}  // namespace missionfiles

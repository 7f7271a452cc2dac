#pragma once

#include <array>
#include <string>

#include "testing/fitstable.h"

// The Compton camera of the tests has 5 x 5 pixels on each layer, RAWX and RAWY from 1 to 5, with a
// pitch of 3.2 mm. The other coordinates are those of its middle.
//
//     layers 0 to 4      silicon, around (0, 0), at CAMERAZ 0, -5, -10, -15 and -20
//     layers 100, 101    CdTe below them, at CAMERAZ -25 and -27
//     layers 200, 201    CdTe beside them, at CAMERAX 12 and 14; RAWX runs along y, RAWY along z
//     layer 210          CdTe beside them, at CAMERAY 12; RAWX runs along x, RAWY along z

/// The readout of a pixel. Each layer is read out by an ASIC of its own.
int comptonReadout(int layer, int rawx, int rawy);
std::array<double, 3> comptonPosition(int layer, int rawx, int rawy);
FitsTable comptonRemapping();

/// The strip imager's layers 0 to 4 have 128 strips on each side: readouts 256 * layer + 0 to 127
/// are RAWX 1 to 128 of the bottom side, those from 128 on RAWY 1 to 128 of the top side. Each ASIC
/// reads 32 neighbours.
FitsTable imagerRemapping();

/// Si from 22 to 24 keV, CdTe btm and CdTe side from 26 to 28 keV; the variance of an energy E is
/// 1 + 0.01 E, 2 + 0.02 E and 3 + 0.03 E + 0.0001 E^2 keV^2 for silicon, CdTe bottom and side.
FitsTable fluorescenceLines(const std::string& family);

// Bad channels: every readout of the family is good and has a threshold of 5 keV in the data mode
// NORMAL1, but for these.
constexpr int badPixel[] = {0, 5, 5}, strangePixel[] = {0, 5, 4};  ///< layer, RAWX, RAWY
FitsTable comptonBadChannels(const std::string& dataMode = "NORMAL1", double threshold = 5);
FitsTable imagerBadChannels();

/// Writes them as remapping.fits, lines.fits and badpix.fits, for the family "JVD" or "WKZ".
/// badpix.fits begins with the Compton camera's table of the mode NORMAL2, its thresholds 50 keV.
void writeStripCalibration(const std::string& folder, const std::string& family);

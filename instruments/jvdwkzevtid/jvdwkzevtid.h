/// What the tools of the hard X-ray strip imager (JVD) and the Compton camera (WKZ) share: the row
/// of an occurrence, which is one triggered read-out, and the calibration of the read-out channels.
///
///     jvdwkzevtid::SFFRowData row("WKZ");
///     qorfits::Router input(file);
///     row.connectOccurrence(input, qorfits::readOnly);
///     row.connectSignals(input);
///
/// A family is "JVD" or "WKZ", a readout the number of a channel after remapping,
/// READOUT_ID_RMAP. Failures are std::runtime_error unless stated otherwise.
#pragma once

#include <string>

#include "channeltables.h"
#include "linetable.h"
#include "occurrencerow.h"

#pragma GCC visibility push(default)
namespace jvdwkzevtid {

/// What getOccurrenceMode returns.
enum OccurrenceMode {
    ordinary = 0,
    calibrationMode = 2,
    pseudo = 3,   ///< nothing triggered it
    readAll = 4,  ///< every channel was read out
    notSure = 5   ///< how many readouts are all of them isn't known
};
/// fullReadout is what badpix::loadThreshold gives. The flag, which may be null, stays as it is.
int getOccurrenceMode(const std::string& family, const SFFRowData& row, int fullReadout,
                      bool* flag);

/// The channel of an energy in keV: 0.1 keV wide for JVD, 0.5 keV for WKZ. null becomes 1, and pi
/// -999, for what lies outside the channels 0 to 2047.
void convertEPIToPI(const std::string& family, double energy, int& pi, char& null);

/// The TFORM of count elements of a type, such as "31X".
std::string getColumnFormat(int count, const std::string& type);

/// The end of a DATAMODE that the tables of bad channels are named by: NORMAL1 of CAMERA_NORMAL1.
/// Throws when there is no underscore.
std::string dataModeSuffix(const std::string& dataMode);

// Layers of the Compton camera

enum LayerType { silicon = 0, cdteBottom = 1, cdteSide = 2 };
int WKZLayerType(int layer);  ///< a LayerType, -1 for no layer
bool WKZLayerIsSi(int layer);
bool WKZLayerIsCdTe(int layer);

}  // namespace jvdwkzevtid
#pragma GCC visibility pop

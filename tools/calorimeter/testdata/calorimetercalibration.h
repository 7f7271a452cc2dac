#pragma once

#include <vector>

#include "testing/fitstable.h"

/// The calorimeter's gain at a temperature in K: eV a channel, 0.5 at 0.050 K and 1 % less for each
/// millikelvin more.
double evPerChannel(double temperature);

/// The gain tables for 0.051, 0.050 and 0.049 K, the same for all pixels. Medium resolution events
/// have 10 eV more than high resolution ones, low resolution events 20 eV.
std::vector<FitsTable> calorimeterGain();

/// The anti-coincidence detector's: 0.01 keV a channel on board A, 0.02 on board B.
FitsTable anticoGain();

/// Four groups of nine neighbouring pixels each.
FitsTable pixelMap();

/// The delta-time file's table: 70 ms of quiet before a primary and for high resolution, 17.5 ms
/// for medium resolution, nothing else.
FitsTable deltaTimeTable();

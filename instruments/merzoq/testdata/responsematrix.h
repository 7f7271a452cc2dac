#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

/// MATRIX and EBOUNDS of a response with the given bin edges, which are its channels' too. Each
/// energy is seen in its own channel.
std::vector<FitsTable> responseMatrix(const std::vector<double>& edges,
                                      const std::string& unit = "keV");
/// The same for layers of the strip imager, RMF_LAYER0 and so on, with channels that count from 1.
/// The first layer sees each energy in its own channel, the others see all in the first one.
std::vector<FitsTable> layerMatrices(const std::vector<double>& edges, int layers,
                                     const std::string& unit = "keV");

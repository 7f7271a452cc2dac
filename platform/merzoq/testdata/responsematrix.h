#pragma once

#include <string>
#include <vector>

#include "fitstable.h"

/// MATRIX and EBOUNDS of a response with the given bin edges, which are its channels' too. Each
/// energy is seen in its own channel.
std::vector<FitsTable> responseMatrix(const std::vector<double>& edges,
                                      const std::string& unit = "keV");

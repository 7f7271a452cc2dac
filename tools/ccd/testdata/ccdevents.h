#pragma once

#include <map>
#include <string>
#include <vector>

#include "fitstable.h"

/// Values by column; the other columns hold those of an ordinary event on CCD 0.
using CcdEvent = std::map<std::string, Cell>;

/// The EVENTS table of an observation with all CCDs, from TIME 1000 to 2000: full window, no charge
/// injection, no area discrimination. Its keywords can be replaced with key().
FitsTable ccdEvents(const std::vector<CcdEvent>& events);

/// Cells for bit columns, with the given bits set; flags and bits count from 1.
std::vector<double> statusFlags(const std::vector<int>& flags = {});
std::vector<double> procStatus(const std::vector<int>& bits = {});

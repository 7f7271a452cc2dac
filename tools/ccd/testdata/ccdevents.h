#pragma once

#include <vector>

#include "testing/testevents.h"

/// An ordinary event lies on CCD 0.
using CcdEvent = EventValues;

/// The EVENTS table of an observation with all CCDs, from TIME 1000 to 2000: full window, no charge
/// injection, no area discrimination. Its keywords can be replaced with key().
FitsTable ccdEvents(const std::vector<CcdEvent>& events);

/// Cells for bit columns, with the given bits set; flags and bits count from 1.
std::vector<double> statusFlags(const std::vector<int>& flags = {});
std::vector<double> procStatus(const std::vector<int>& bits = {});

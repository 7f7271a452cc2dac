#pragma once

#include <string>
#include <vector>

#include "qorfits.h"
#include "temperaturebins.h"

namespace qortrendtemp {

/// Writes a text with a line for each point. An old file is replaced without asking.
void writePoints(const std::string& name, const std::vector<Point>& points);

/// Appends the bins of points in order of temperature to the current table.
void writeBins(const std::vector<Point>& points, double width, qorfits::FilePtr output);

}  // namespace qortrendtemp

#pragma once

#include <string>
#include <vector>

namespace freqtemp {

/// The clock's frequency in Hz against its temperature, in ascending order of that.
struct DataType {
    std::vector<double> temp, freq;
};

/// Reads TEMP and FREQ of the table that the name selects, else of the first one, with a warning if
/// there are newer ones. At least two points are needed.
void load(const std::string& file, DataType& table);

/// The frequency at a temperature, on the line through its neighbours; beyond the table's ends on
/// that through the last two points there.
double getFrequency(DataType& table, double temperature);

}  // namespace freqtemp

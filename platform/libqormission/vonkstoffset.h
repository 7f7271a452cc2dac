/// When the metrology cameras took their readings, by the count of their local clock: OFFSET later
/// than the time of their packet, less one PERIOD.
///
/// The file's first table, or the one that its name selects:
///
///     LOCAL_TIME   the count
///     OFFSET       s
///     PERIOD       keyword, s
#pragma once

#include <map>
#include <string>

#pragma GCC visibility push(default)
namespace qormission::vonkstoffset {

struct Offsets {
    std::map<int, double> offsets;  ///< by LOCAL_TIME
    double period = 0;
};

/// Replaces what offsets holds.
void load(const std::string& file, Offsets& offsets);
/// NaN for a count that the file doesn't have.
double get_offset(const Offsets& offsets, int localTime);
double get_period(const Offsets& offsets);

}  // namespace qormission::vonkstoffset
#pragma GCC visibility pop

#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace timedrows {

/// Tells for each row whether to pass over it, as its time is out of the order of all others: a
/// flipped bit, rows exchanged, one sent again. A warning names the first one, as of that file.
/// Rows without a time (NaN) are none, nor are those of a longer part that came late. Where too
/// many are out of order to tell which are right, none is.
std::vector<bool> findStrays(const std::vector<double>& times, const std::string& file);

/// The other rows that have a time, counted from 0, in the order of their times. Throws in the name
/// of that file's column where times fall so often that they seem to have no order at all.
std::vector<std::size_t> sortRows(const std::vector<double>& times, const std::string& file,
                                  const std::string& column = "TIME");

}  // namespace timedrows

/// Finds a table among those of a calibration file that share a name.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "qorfits.h"

#pragma GCC visibility push(default)
namespace qormission {

/// Moves to a binary table of that name whose keywords have the given values. The search begins at
/// the current HDU, which the file's name or the calibration database's index selects among several
/// versions, and goes round. A table that lacks a keyword serves every value. Throws when there is
/// none.
void moveToTable(qorfits::FilePtr file, const std::string& extension,
                 const std::vector<std::pair<std::string, std::string>>& keywords);

}  // namespace qormission
#pragma GCC visibility pop

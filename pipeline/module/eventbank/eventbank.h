/// The keys through which the modules share the current event and its files. The reader defines
/// them: "ZHV:" and a column's name hold its value in the current row.
#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#include "bank/bankkey.h"

namespace eventbank {

using brekton::Key;

// --- The event files ---

/// Throws without a reader.
fitsfile* inputFile();
/// Null where there is none.
fitsfile* outputFile();
/// For a module that has spoiled the output: the reader and the writer leave it alone then.
void forgetOutputFile();
std::string inputName();
/// Throws when the times in another table count from another date than the events'.
void requireSameEpoch(fitsfile* table, const std::string& file);

/// Adds the lines to the history of the output's current table, if there is an output: first the
/// module and its version. Throws when that fails.
void writeHistory(const char* module, const char* version, const std::vector<std::string>& lines);
/// The same without that line.
void writeHistory(const std::vector<std::string>& lines);

}  // namespace eventbank

/// New files of events, with a table EVENTS whose header is that of the occurrences.
#pragma once

#include <string>
#include <vector>

#include "outputcolumns/outputcolumns.h"

#pragma GCC visibility push(default)
namespace jvdwkzevtid {

/// Creates the file, with the keywords of input's current table and these columns in their order.
void createEventTable(qorfits::FilePtr input, const std::string& name,
                      const std::vector<outputcolumns::OutputColumn>& columns,
                      qorfits::FilePtr& output);

}  // namespace jvdwkzevtid
#pragma GCC visibility pop

/// The columns of tables of events.
#pragma once

#include <vector>

#include "jvdwkzevtid.h"
#include "jvdwkzevtid/outputtable.h"

namespace occurrencefiles {

using Columns = std::vector<outputcolumns::OutputColumn>;

/// Creates a file whose table has the header of input's current one, the columns that every event
/// takes over from its occurrence (those of SFFRowData::connectOccurrence), and the given ones.
void createOutput(qorfits::FilePtr input, const std::string& name, const std::string& family,
                  const Columns& ownColumns, qorfits::FilePtr& output);

inline const outputcolumns::OutputColumn layerColumn{
    .name = "LAYER", .format = "1B", .description = "Layer number 0-3 Si 4 CdTe", .null = 99};
inline const outputcolumns::OutputColumn piColumn{.name = "PI",
                                                  .format = "I",
                                                  .description = "Pulse Invariant",
                                                  .null = -999,
                                                  .lowest = 0,
                                                  .highest = 2047};

/// A coordinate of the strip imager, such as X in the system SKY.
outputcolumns::OutputColumn coordinateColumn(const std::string& name, const std::string& axis,
                                             const std::string& system, int highest);
inline const outputcolumns::OutputColumn rawxColumn = coordinateColumn("RAWX", "X", "RAW", 128);
inline const outputcolumns::OutputColumn rawyColumn = coordinateColumn("RAWY", "Y", "RAW", 128);

}  // namespace occurrencefiles

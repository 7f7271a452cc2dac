/// Pairs of the mission clock's counter and that of a board's own clock, from housekeeping.
#pragma once

#include <array>

#include "extensionkind.h"
#include "lookuptable.h"
#include "timecoldef.h"

namespace qortimelib {

/// Puts the replacement in the place of the first "#".
void hashReplace(std::string& text, const std::string& replacement);

/// Fills in the numbers of the unit, and for its scalers that of the camera, which the definition
/// leaves open.
void nameUnit(const ExtensionKind& kind, timecoldef::ColumnNames& names);

void loadImagerTable(const std::string& lookupfile, const timecoldef::ColumnNames& names,
                     LookupTable& table);
void loadCalorimeterTables(const std::string& lookupfile, const timecoldef::ColumnNames& names,
                           std::array<LookupTable, 4>& boards);

}  // namespace qortimelib

#pragma once

#include "extensionkind.h"
#include "parameters.h"
#include "qorfits.h"
#include "timecoldef.h"
#include "timerow.h"

namespace qortimelib {

/// Whether the rows of this kind receive the date and time in UTC.
bool hasUtcColumns(const ExtensionKind& kind, const Par& par);

/// Creates the output columns that the current table lacks, and binds all to the row.
void connectColumns(qorfits::FilePtr table, const ExtensionKind& kind, const Par& par,
                    const timecoldef::ColumnNames& names, qorfits::Router& router, TimeRow& row);

}  // namespace qortimelib

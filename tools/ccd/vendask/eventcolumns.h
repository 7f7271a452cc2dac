#pragma once

#include <string>
#include <vector>

#include "eventrow.h"
#include "parameters.h"
#include "qorfits.h"
#include "qormission.h"

namespace vendasklib {

/// Adds the columns that the parameters ask for and deletes those of earlier runs that they don't.
/// Returns the debug columns to fill; those of stages before the start column keep what they hold.
std::vector<std::string> prepareColumns(qorfits::FilePtr events, const Params& par);

/// Binds the row to the columns.
void connectColumns(qorfits::Router& router, EventRow& row, qormission::ProcStatus& procStatus,
                    const Params& par, const std::vector<std::string>& debugColumns);

/// Declares ranges and null values of the columns that were written.
void writeLimits(qorfits::FilePtr events, const Params& par);

}  // namespace vendasklib

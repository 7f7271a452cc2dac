#pragma once

#include <string>
#include <variant>
#include <vector>

#include "eventrow.h"
#include "parameters.h"
#include "qorfits.h"
#include "route.h"

namespace tavrend {

/// A column of the event table and where its cells go.
struct PlannedColumn {
    /// Whole pixels, real numbers, or what tells an event's segment.
    using Value = std::variant<long long*, double*, int*>;

    std::string name;
    int mode;  ///< qorfits::RWModeEnum
    Value value;
    char* isNull = nullptr;
};

/// Whether the unrounded coordinates of a system are written, too.
bool writesExact(const Params& par, const TELDEF2& teldef, int system);

/// All columns that the run reads or writes. properties holds, for each system, the columns of the
/// properties, of which some may be "". With usesTime, the events' times count.
std::vector<PlannedColumn> planColumns(const Params& par, const TELDEF2& teldef, const Route& route,
                                       const std::vector<std::vector<std::string>>& properties,
                                       bool usesTime, EventRow& event);

/// Checks the columns, adds those that are still to be written, and gives whole numbers a null
/// value where they have none. Throws after messages about all columns that can't serve.
void prepareColumns(qorfits::FilePtr events, const std::vector<PlannedColumn>& plan,
                    const NullValues& nulls);
void connect(qorfits::Router& row, const std::vector<PlannedColumn>& plan);

}  // namespace tavrend

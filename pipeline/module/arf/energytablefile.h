#pragma once

#include <string>

#include "energytable.h"

namespace arf {

/// What to say about a file that can't be opened, has no table or not the columns.
struct TableFaults {
    std::string open, missing, columns;
};

/// From the first extension; the columns are found whatever their case.
EnergyTable readEnergyTable(const std::string& file, const char* energyColumn,
                            const char* valueColumn, const TableFaults& faults);

/// Drops rows at the end that were never filled. Throws unless all other numbers are there and the
/// energies rise; a step may have two values.
void requireSound(EnergyTable& table, const std::string& file);

}  // namespace arf

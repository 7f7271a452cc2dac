/// The columns that a program adds to a table.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "qorfits.h"

struct OutputColumn {
    std::string name, format, description;
    std::string unit = "";
    std::optional<long long> null = {}, lowest = {}, highest = {};  ///< TNULL, TLMIN and TLMAX
};

/// Adds a column behind its neighbour, or behind all without one. Returns false for a column that
/// is already there, which stays as it is.
bool addColumn(qorfits::FilePtr table, const OutputColumn& column,
               const std::string& neighbour = "");
/// The same behind all others, for a name that the user chose. Throws for a column that is already
/// there, unless it is the usual one or has the description and the type that an earlier run gave
/// it: what the program doesn't make, such as the times, it must not replace.
bool addChosenColumn(qorfits::FilePtr table, const OutputColumn& column,
                     const std::string& usual = "");
/// Adds columns behind all others, in their order. One that is already there is an error.
void addColumns(qorfits::FilePtr table, const std::vector<OutputColumn>& columns);

/// Throws when a column has no null value. One that was there before the program may lack it, and
/// the first null would end the run half-way.
void requireNullValue(qorfits::FilePtr table, const std::string& column);

#pragma once

#include <string>

#include "qorfits.h"

/// Adds a column behind its neighbour, or behind all without one. Returns false for a column that
/// is already there, which stays as it is.
bool addColumn(qorfits::FilePtr table, const std::string& column, const std::string& format,
               const std::string& description, const std::string& neighbour = "");

/// Throws when a column has no null value. One that was there before the tool may lack it, and the
/// first null would end the run half-way.
void requireNullValue(qorfits::FilePtr table, const std::string& column);

#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "fitstable.h"

/// One event's values by column; the other columns hold those of an ordinary event.
using EventValues = std::map<std::string, Cell>;

struct LegalRange {  ///< TLMIN and TLMAX
    int lowest, highest;
};

struct EventColumn {
    Column column;
    Cell ordinary;
    std::optional<LegalRange> legal = {};
};

/// An EVENTS table. Its keywords can be replaced with key().
FitsTable eventTable(const std::vector<EventColumn>& columns,
                     const std::vector<EventValues>& events);

/// A cell for a bit column, with the given bits set; bits count from 1.
std::vector<double> bitCell(int count, const std::vector<int>& set = {});

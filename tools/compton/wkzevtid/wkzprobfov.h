/// How likely an event comes from the field of view: a grid over eight quantities of the event.
///
///     LIKELIHOOD    a table with a row for each cell of the grid; the index of the first quantity
///                   changes from row to row, that of the last one most slowly
///     PARAM0 to 7   its keywords, the quantities' names
///
/// Each quantity has a table of its name with the grid's values, VALUE, in rising order. One value
/// alone serves for all.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "libqorfits_1.0/openfile.h"

namespace wkzprobfov {

constexpr int parameters = 8;
/// In the order in which an event's values are given. The file has its own.
constexpr std::array<const char*, parameters> quantities = {"ENE_TOTAL", "COMPTON_TH", "COMPTON_PH",
                                                            "CAMERAX",   "CAMERAY",    "CAMERAZ",
                                                            "DISTANCE0", "OFFAXIS"};
using ParValues = std::array<double, parameters>;  ///< by quantity
using Cell = std::array<int, parameters>;          ///< indices of grid values
using Place = std::array<double, parameters>;      ///< values in the order of PARAM0 to PARAM7

struct DataType {
    // The table stays open, unless its likelihoods are in memory.
    std::optional<qorfits::OpenFile> file;
    std::optional<qorfits::Router> router;
    float likelihood = 0;  ///< of the row last read

    std::vector<float> likelihoods;
    std::map<std::string, int> parindex;        ///< numbers of the quantities in the file
    std::array<int, parameters> quantity = {};  ///< by that number, its index among ours
    std::array<std::vector<double>, parameters> bins;
    std::vector<int> interpolate;  ///< the quantities that don't take the nearest value
};

/// Throws when a file is open, or when the grid isn't complete or has an unknown quantity.
void load(const std::string& file, bool inMemory, DataType& table);
void closeFile(DataType& table);

/// From now on the likelihood is interpolated in this quantity.
void enableInterpolation(const std::string& name, DataType& table);

/// 0 outside the grid.
double lookupFOVProbability(const ParValues& values, DataType& table);

/// The same for values in the order of the grid, which interpolates in the first one or two
/// quantities as count says, and refuses values outside the grid.
double lookupFOVProbability_old(const Place& values, int count, DataType& table);

/// The row of a cell, from 1 on.
long long formRowNumber(const Cell& cell, const DataType& table);
/// The index of the nearest grid value, or for lower the one below; -1 outside the grid.
int findBinIndex(int parameter, bool lower, const DataType& table, double value);

}  // namespace wkzprobfov

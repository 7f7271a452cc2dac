/// How likely a photon takes a sequence of layer types, from the table PROB_SEQUENCE:
///
///     NUMHITS       the number of hits
///     SEQUENCE      5 elements: the LayerType of each hit, and 3 where the photon escapes
///     PROBHITS      the probability
///     MECHANISM     the sequence's code
///     MECHANISM1    the same as text
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

namespace wkzprobseq {

struct DataRow {
    int numhits = 0;
    std::array<int, 5> sequence = {};
    double probhits = 0;
    int mechanism = 0;
    std::string mechanism1;
};
/// By the sequence and whether the photon escapes. Empty until it is loaded.
using DataType = std::vector<std::optional<DataRow>>;

using Sequence = std::array<int, 4>;  ///< layer types, -1 behind the last hit

/// Throws when the table is already loaded.
void load(const std::string& file, DataType& table);
/// Puts a row in its places, unless one before has taken them.
void add(const DataRow& row, DataType& table);

/// Both throw for a sequence without a row.
double lookupProbability(const Sequence& sequence, bool escape, const DataType& table);
int lookupMechanism(const Sequence& sequence, bool escape, const DataType& table);

}  // namespace wkzprobseq

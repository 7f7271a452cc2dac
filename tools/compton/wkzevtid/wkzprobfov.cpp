/*
 * Looks up the likelihood of an event in a grid of eight quantities, from a FITS table or from a
 * copy in memory. load reads the grid and must come first; enableInterpolation may then mark
 * quantities. A lookup turns the values into a cell, one index per quantity, and
 * interpolateLikelihood combines the rows around it. Inside the table, quantities go by their
 * number in the file, and DataType::quantity leads from there to the caller's order. Without the
 * copy in memory, a lookup moves the file's current row and overwrites table.likelihood, so it
 * changes the table it reads.
 */
#include "wkzprobfov.h"

#include <algorithm>

#include "arithmetic/gridplace.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;

namespace wkzprobfov {
namespace {

// Leaves the file at the quantity's extension, so the caller has to move back before it reads
// likelihoods.
void loadParameterBins(const std::string& name, std::vector<double>& values,
                       qorfits::FilePtr file) {
    qorfits::move(file, name);
    values = qorfits::readColumn<double>(file, "VALUE");
    const auto isRising = [](double low, double high) { return low < high; };
    // Negating the comparison refuses equal neighbours and NaN as well as falling values: 1, 2, 2
    // fails.
    if (values.empty() || std::ranges::adjacent_find(values, std::not_fn(isRising)) != values.end())
        fail("VALUE in extension " + name + " of " + qorfits::fileName(file) +
             " must hold values in rising order");
}

void loadGrid(qorfits::FilePtr file, DataType& table) {
    std::array<std::string, parameters> names;
    table.parindex.clear();
    // The names are read before the first loadParameterBins, which leaves the extension that holds
    // these keywords. Eight names, all known and none twice, mean that each quantity occurs
    // exactly once.
    for (int i = 0; i < parameters; ++i) {
        names[i] = qorfits::getKeyValStr(file, "PARAM" + std::to_string(i));
        if (!table.parindex.emplace(names[i], i).second)
            fail("extension LIKELIHOOD of " + qorfits::fileName(file) + " names " + names[i] +
                 " twice");
        const auto found = std::ranges::find(quantities, names[i]);
        if (found == quantities.end())
            fail("extension LIKELIHOOD of " + qorfits::fileName(file) +
                 " has an unknown quantity: " + names[i]);
        // If PARAM0 is CAMERAX, quantity[0] becomes 3, its index in quantities.
        table.quantity[i] = static_cast<int>(found - quantities.begin());
    }
    const long long rows = qorfits::numRows(file);
    long long cells = 1;
    for (int i = 0; i < parameters; ++i) {
        loadParameterBins(names[i], table.bins[i], file);
        cells *= static_cast<long long>(table.bins[i].size());
        // Checking after each factor stops the product soon after it exceeds the rows, long before
        // many large factors could overflow it. Surplus rows are accepted.
        if (cells > rows)
            fail("extension LIKELIHOOD of " + qorfits::fileName(file) + " has only " +
                 std::to_string(rows) + " rows, which is too few for its grid");
    }
}

float getLikelihood(long long row, DataType& table) {
    // Rows count from 1, the vector from 0. Otherwise readRow fills table.likelihood through the
    // router.
    if (!table.likelihoods.empty()) return table.likelihoods[row - 1];
    qorfits::gotoRow(*table.file, row);
    qorfits::readRow(*table.file);
    return table.likelihood;
}

/// Interpolates in the given quantities, of which the cell has the lower value, the last one
/// outermost.
float interpolateLikelihood(const Place& values, const Cell& cell, std::span<const int> quantities,
                            DataType& table) {
    // With no quantity left the cell is a single row. Each quantity doubles the rows read, so two
    // of them take four.
    if (quantities.empty()) return getLikelihood(formRowNumber(cell, table), table);
    const int quantity = quantities.back();
    const auto others = quantities.first(quantities.size() - 1);
    Cell next = cell;
    // The cell must have an upper neighbour in this quantity; findBinIndex sees to that when asked
    // for the lower value.
    ++next[quantity];
    const float lower = interpolateLikelihood(values, cell, others, table);
    const float upper = interpolateLikelihood(values, next, others, table);
    const std::vector<double>& bins = table.bins[quantity];
    const auto below = static_cast<float>(bins[cell[quantity]]);
    const auto above = static_cast<float>(bins[next[quantity]]);
    return static_cast<float>(
        qormath::interpolate_point_twopoint(values[quantity], below, lower, above, upper));
}

}  // namespace

void load(const std::string& fileName, bool inMemory, DataType& table) {
    if (table.file) fail<std::logic_error>("FOV probability file already loaded!");
    table.file.emplace(fileName, "LIKELIHOOD");
    const qorfits::FilePtr file = *table.file;
    if (qorfits::numRows(file) == 0)
        fail("FOV probability FITS file contains no data: " + fileName);
    loadGrid(file, table);
    qorfits::move(file, "LIKELIHOOD");
    // getLikelihood takes a filled vector as the sign not to read the file, so old values must go.
    table.likelihoods.clear();
    if (inMemory) {
        table.likelihoods = qorfits::readColumn<float>(file, "LIKELIHOOD");
        return closeFile(table);
    }
    table.router.emplace(file);
    // The router writes to the address of this member, so the table must stay where it is while
    // the router exists.
    table.router->connectScalar(qorfits::readOnly, "LIKELIHOOD", table.likelihood);
}

// The router was made from the open file and therefore goes first. The grid and the likelihoods in
// memory stay, and lookups in them go on working.
void closeFile(DataType& table) {
    table.router.reset();
    table.file.reset();
}

void enableInterpolation(const std::string& name, DataType& table) {
    if (table.parindex.empty())
        fail<std::logic_error>("load FOV table before enabling parameter for interpolation: " +
                               name);
    const auto found = table.parindex.find(name);
    if (found == table.parindex.end()) fail<std::logic_error>("parameter not found: " + name);
    const int quantity = found->second;
    if (table.bins[quantity].size() < 2)
        fail<std::logic_error>("cannot interpolate on parameter with a single value: " + name);
    // A quantity listed twice would be stepped up twice in interpolateLikelihood, to a cell two
    // values away.
    if (std::ranges::count(table.interpolate, quantity) == 0) table.interpolate.push_back(quantity);
}

// Works from the slowest quantity to the fastest. With lengths 2 and 3 for the first two and 1 for
// the others, cell 1, 2, 0 and so on gives 2, then 2 * 2 + 1 = 5, and so row 6, the last one.
long long formRowNumber(const Cell& cell, const DataType& table) {
    long long row = 0;
    for (int i = parameters - 1; i >= 0; --i) {
        const auto length = static_cast<long long>(table.bins[i].size());
        if (cell[i] < 0 || cell[i] >= length)
            fail<std::logic_error>("Trying to form row number with invalid index; par, index: " +
                                   std::to_string(i) + ", " + std::to_string(cell[i]));
        row = row * length + cell[i];
    }
    return row + 1;
}

int findBinIndex(int parameter, bool lower, const DataType& table, double value) {
    const std::vector<double>& bins = table.bins[parameter];
    // A single value serves for whatever is asked, even a value far from it or NaN. This also
    // keeps size - 2 below from wrapping around.
    if (bins.size() == 1) return 0;
    // Written as a negation so that NaN counts as outside.
    if (!(value >= bins.front() && value <= bins.back())) return -1;
    // The cap matters at the upper edge: for the values 0, 10, 20 and a value of 20 the index is
    // at most 1, which leaves 20 as the upper neighbour.
    const std::size_t index = lower ? std::min(gridplace::placeIn(bins, value).low, bins.size() - 2)
                                    : gridplace::nearestIn(bins, value);
    return static_cast<int>(index);
}

double lookupFOVProbability(const ParValues& values, DataType& table) {
    Place place{};
    for (int i = 0; i < parameters; ++i) place[i] = values[table.quantity[i]];
    Cell cell{};
    for (int i = 0; i < parameters; ++i) {
        const bool lower = std::ranges::count(table.interpolate, i) > 0;
        cell[i] = findBinIndex(i, lower, table, place[i]);
        if (cell[i] < 0) return 0;
    }
    return interpolateLikelihood(place, cell, table.interpolate, table);
}

double lookupFOVProbability_old(const Place& values, int count, DataType& table) {
    constexpr std::array interpolated{0, 1};
    // A count below 0 acts as 0 and one above 2 as 2. The marks set by enableInterpolation have no
    // effect here.
    const std::span chosen(interpolated.data(), std::clamp(count, 0, 2));
    for (const int i : chosen)
        if (table.bins[i].size() < 2)
            fail("cannot perform interpolation; only one point for " +
                 std::string(i == 0 ? "1st" : "2nd") + " parameter in FOV probability file");
    Cell cell{};
    // An index of -1 isn't caught here. formRowNumber throws for it, and since the lower corner is
    // looked up first, that happens before bins is read at -1.
    for (int i = 0; i < parameters; ++i)
        cell[i] = findBinIndex(i, i < static_cast<int>(chosen.size()), table, values[i]);
    return interpolateLikelihood(values, cell, chosen, table);
}

}  // namespace wkzprobfov

/*
 * Predicts the counts that a source's flux gives in a spectrum's channels. A response is either a
 * dummy, whose energy bins are the channels themselves, or comes from a matrix file; effective
 * areas and a gain can be added to both. Folding multiplies the flux by the areas, shifts the
 * rates by the gain and then spreads them with the matrix. The edges of the energy bins are shared
 * by all these steps and must rise, which the constructor for files checks.
 */
#include "response.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "gain.h"
#include "spectralfile.h"
#include "streams.h"
#include "text/numbers.h"

namespace zirvo {
namespace {

constexpr double dummyLow = 0.1, dummyHigh = 50;

/// The gain's parameters have no source as scope for the first one, like their specifiers.
std::string scopeOf(unsigned source) { return source == 1 ? "" : std::to_string(source); }

/// For each energy, areas add up to many cm2. The shares of its photons that reach the channels add
/// up to about 1, and so do corrections of areas.
bool areAreas(const std::vector<float>& values, std::size_t energies) {
    // A matrix of shares for 100 energies adds up to about 100, below the limit of 200; with 300
    // cm2 at each energy it would reach 30000.
    return std::accumulate(values.begin(), values.end(), 0.0) > 2.0 * double(energies);
}

// The bins are taken to adjoin, so one edge more than there are rows is enough: 1 to 2 and 2 to 3
// keV give 1, 2, 3.
RealArray edgesOf(const RmfRecord& matrix) {
    RealArray edges(matrix.LowEnergy.size() + 1);
    std::copy(matrix.LowEnergy.begin(), matrix.LowEnergy.end(), std::begin(edges));
    edges[matrix.HighEnergy.size()] = matrix.HighEnergy.back();
    return edges;
}

}  // namespace

Response::Response(unsigned source, std::size_t channels) : source_(source), edges_(channels + 1) {
    // Two channels, for example, have the edges 0.1, 2.236 and 50 keV.
    for (std::size_t i = 0; i <= channels; ++i)
        edges_[i] = dummyLow * std::pow(dummyHigh / dummyLow, double(i) / double(channels));
    channelEnergies_.low.assign(std::begin(edges_), std::end(edges_) - 1);
    channelEnergies_.high.assign(std::begin(edges_) + 1, std::end(edges_));
}

Response::Response(unsigned source, std::size_t channels, const std::string& path)
    : source_(source), path_(path) {
    const SpectralFile file(path);
    file.requireExtension(C_SPII_load_matrix(file, 0, &matrix_), "response matrix");
    // The channels' energies go into the same record as the matrix, so both must be loaded before
    // the checks below.
    file.require(C_SPII_load_ebounds(file, 0, &matrix_), "energies of channels (EBOUNDS)");
    if (matrix_.NumberEnergyRows < 1 || matrix_.ChannelEmin.empty()) file.require(1, "energies");
    file_ = file.use();
    if (channels != 0 && matrix_.ChannelEmin.size() != channels)
        throw YellowAlert("The response " + path + " is for " +
                          std::to_string(matrix_.ChannelEmin.size()) +
                          " channels, but the spectrum has " + std::to_string(channels) + ".");
    edges_ = edgesOf(matrix_);
    if (!std::is_sorted(std::begin(edges_), std::end(edges_)))
        throw YellowAlert("The response " + path + " has energies that don't rise.");
    channelEnergies_.low.assign(matrix_.ChannelEmin.begin(), matrix_.ChannelEmin.end());
    channelEnergies_.high.assign(matrix_.ChannelEmax.begin(), matrix_.ChannelEmax.end());
}

// The members change only at the end, so areas that are refused leave the earlier ones in place.
// For an empty path the record stays empty, which counts as 1 cm2 everywhere.
void Response::setArf(const std::string& path) {
    ArfRecord area;
    UsedFile used;
    if (!path.empty()) {
        const SpectralFile file(path);
        used = file.use();
        file.requireExtension(C_SPII_load_arf(file, 0, &area), "effective areas");
        if (const long row = settleAreas(&area))
            file.require(BAD_ROW_NUM, "effective area in row " + std::to_string(row));
        // Files round their energies differently, so a thousandth is allowed: 0.005 keV at 5 keV.
        // Another number of bins never matches.
        const auto isSame = [](float a, float b) { return std::abs(a - b) <= 1e-3F * std::abs(b); };
        if (!std::ranges::equal(area.LowEnergy, matrix_.LowEnergy, isSame) ||
            !std::ranges::equal(area.HighEnergy, matrix_.HighEnergy, isSame))
            throw YellowAlert("The effective areas in " + path +
                              " are for other energies than the response.");
        // Otherwise the area would be multiplied in twice, here and by the matrix.
        if (holdsAreas() && areAreas(area.EffArea, numberOfEnergies()))
            throw YellowAlert("The response " + path_ +
                              " holds the effective area already: ANCRFILE must be NONE, not " +
                              path + ".");
    }
    area_ = std::move(area.EffArea);
    arfPath_ = path;
    arfFile_ = std::move(used);
}

bool Response::holdsAreas() const { return areAreas(matrix_.MatrixValues, numberOfEnergies()); }

RealArray Response::areas() const {
    RealArray areas(1, numberOfEnergies());
    std::copy(area_.begin(), area_.end(), std::begin(areas));
    return areas;
}

// Each bin's rate is shared out among the bins that its shifted range overlaps. With edges 1, 2,
// 3, slope 1 and offset 0.1, a rate of 10 in the first bin covers 1.1 to 2.1 and leaves 9 there
// and 1 in the second. What is shifted past the outer edges is lost.
RealArray Response::measured(const RealArray& rates) const {
    const double slope = slope_->value(), offset = offset_->value();
    RealArray result(rates.size());
    std::size_t first = 0;
    for (std::size_t i = 0; i < rates.size(); ++i) {
        // The shifted ranges rise with i as long as the slope is above 0, so the first bin that
        // can overlap never moves back and the search needn't start anew.
        const double low = slope * edges_[i] + offset, high = slope * edges_[i + 1] + offset;
        while (first < rates.size() && edges_[first + 1] <= low) ++first;
        for (std::size_t k = first; k < rates.size() && edges_[k] < high; ++k) {
            const double common = std::min(high, edges_[k + 1]) - std::max(low, edges_[k]);
            result[k] += rates[i] * common / (high - low);
        }
    }
    return result;
}

void Response::addRow(std::size_t row, double rate, RealArray& channels) const {
    const long first = matrix_.RowFirstGroup[row];
    for (long group = first; group < first + matrix_.RowGroupCount[row]; ++group) {
        const long count = matrix_.GroupChannelCount[group];
        // An empty group has no elements or channels to point at, so it is passed over before its
        // indices are used.
        if (count == 0) continue;
        const float* const shares = &matrix_.MatrixValues[matrix_.GroupFirstElement[group]];
        // Groups give channel numbers as in the file: if those start at 1, a group from channel 5
        // begins at index 4.
        double* const sums = &channels[matrix_.GroupFirstChannel[group] - matrix_.FirstChannel];
        for (long i = 0; i < count; ++i) sums[i] += rate * shares[i];
    }
}

RealArray Response::fold(const RealArray& flux) const {
    RealArray rates = flux * areas();
    // Slope and offset are set and removed together, so testing one is enough. The areas come
    // first because they belong to the photons' true energies, not the measured ones.
    if (slope_) rates = measured(rates);
    if (isDummy()) return rates;
    RealArray channels(channelEnergies_.low.size());
    for (std::size_t row = 0; row < rates.size(); ++row)
        if (rates[row] != 0) addRow(row, rates[row], channels);
    return channels;
}

void Response::setGain(double slope, double offset, int firstNumber) {
    const ParameterDescription first{"slope", "", {1, -0.01, {1e-3, 0.5, 2, 1e3}}};
    const ParameterDescription second{"offset", "keV", {0, -0.01, {-100, -1, 1, 100}}};
    const std::string scope = scopeOf(source_);
    auto newSlope = std::make_unique<Parameter>(first, scope, firstNumber, findGainParameter);
    auto newOffset = std::make_unique<Parameter>(second, scope, firstNumber + 1, findGainParameter);
    // The new parameters replace the old ones only after both have taken their values; if one is
    // refused, the earlier gain stays whole.
    newSlope->modify(text::shortest(slope));
    newOffset->modify(text::shortest(offset));
    slope_ = std::move(newSlope);
    offset_ = std::move(newOffset);
}

void Response::removeGain() {
    slope_.reset();
    offset_.reset();
}

}  // namespace zirvo

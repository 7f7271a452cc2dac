/*
 * Lays out a spectrum as the FITS table that readSpectrum can load again. Rates turn back into
 * counts, names of absent files into NONE, and each scale into a keyword or a column. The columns
 * and keywords are set first and the scales added behind them.
 */
#include "spectrumtable.h"

#include <algorithm>
#include <cmath>

namespace zirvo {
namespace {

std::vector<double> toVector(const RealArray& values) {
    return {std::begin(values), std::end(values)};
}

std::string nameOrNone(const std::string& name) { return name.empty() ? "NONE" : name; }

/// A keyword where one value counts for all channels.
void addScale(Table& table, const std::string& name, const RealArray& scales, bool isOne) {
    // One value stands for all, so the first is as good as any other; there must be at least one
    // channel.
    if (isOne)
        table.keywords.emplace_back(name, scales[0]);
    else
        table.columns.push_back({name, "1E", "", toVector(scales)});
}

}  // namespace

// The spectrum must have a channel, as the last number and the first scales are read without a
// check.
Table spectrumTable(const RawSpectrum& spectrum) {
    const std::size_t channels = spectrum.rates.size();
    Table table{"SPECTRUM", {}, {}};
    // Undoes the division by the exposure in setRates, which reading repeats because HDUCLAS3
    // isn't RATE.
    std::vector<double> numbers(channels), counts = toVector(spectrum.rates * spectrum.exposure);
    for (std::size_t i = 0; i < channels; ++i) {
        numbers[i] = static_cast<double>(spectrum.firstChannel) + static_cast<double>(i);
        // Division and multiplication by the exposure leave rounding.
        if (std::abs(counts[i] - std::round(counts[i])) < 1e-9 * std::max(counts[i], 1.0))
            counts[i] = std::round(counts[i]);
    }
    // A single fraction makes the whole column floating-point. The rounding above lets
    // 2.9999999999 pass as 3, but keeps 2.5.
    const bool areWhole = std::ranges::all_of(counts, [](double n) { return n == std::round(n); });
    // CHANNEL must stay first, since TLMIN1 and TLMAX1 speak of column 1.
    table.columns = {{"CHANNEL", "1J", "", numbers},
                     {"COUNTS", areWhole ? "1J" : "1D", "count", counts},
                     {"QUALITY", "1I", "", {spectrum.isBad.begin(), spectrum.isBad.end()}},
                     {"GROUPING", "1I", "", {spectrum.grouping.begin(), spectrum.grouping.end()}}};
    table.keywords = {{"TLMIN1", static_cast<int>(spectrum.firstChannel)},
                      {"TLMAX1", static_cast<int>(numbers.back())},
                      {"HDUCLASS", "OGIP"},
                      {"HDUCLAS1", "SPECTRUM"},
                      {"HDUCLAS2", "TOTAL"},
                      {"HDUCLAS3", "COUNT"},
                      {"HDUVERS", "1.2.1"},
                      {"TELESCOP", "UNKNOWN"},
                      {"INSTRUME", "UNKNOWN"},
                      {"FILTER", "NONE"},
                      {"CHANTYPE", "PI"},
                      {"DETCHANS", static_cast<int>(channels)},
                      {"POISSERR", true},
                      {"EXPOSURE", spectrum.exposure},
                      {"CORRSCAL", spectrum.correctionScale},
                      {"BACKFILE", nameOrNone(spectrum.background)},
                      {"CORRFILE", nameOrNone(spectrum.correction)},
                      {"RESPFILE", nameOrNone(spectrum.response)},
                      {"ANCRFILE", nameOrNone(spectrum.area)}};
    // Must follow the assignments above, which would replace what it adds.
    addScale(table, "AREASCAL", spectrum.areaScale, spectrum.hasOneAreaScale);
    addScale(table, "BACKSCAL", spectrum.backScale, spectrum.hasOneBackScale);
    return table;
}

}  // namespace zirvo

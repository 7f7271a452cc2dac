#include "userspectrum.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <utility>

#include "simulation/failure.h"
#include "simulation/numerics.h"
#include "simulation/textlines.h"

using namespace simulation;

namespace tarnelc {
namespace {

constexpr double kevAngstrom = 12.39842;
constexpr double rounding = 0.01;  // of a bin's width, in centres with few digits

enum class Axis { electronvolt, kiloelectronvolt, angstrom };

struct Units {
    Axis axis;
    bool isDensity;  ///< a value for each unit of the axis, not for the bin
    bool isEnergy;   ///< in erg, not photons
};

constexpr Units unitCodes[] = {
    {Axis::kiloelectronvolt, false, false}, {Axis::kiloelectronvolt, true, false},
    {Axis::angstrom, true, false},          {Axis::electronvolt, true, true},
    {Axis::kiloelectronvolt, true, true},   {Axis::angstrom, true, true},
    {Axis::electronvolt, false, true},      {Axis::kiloelectronvolt, false, true},
    {Axis::angstrom, false, true},
};

struct Bin {
    double centre, halfWidth, value;
    double low = 0, high = 0;  // on the file's axis, then in keV
};

/// A line's numbers, which blanks or commas separate.
std::vector<double> numbersOf(const std::string& line) {
    const std::string_view values = std::string_view(line).substr(0, line.find_first_of("!#"));
    std::vector<double> numbers;
    for (const std::string_view part : split(values, ", \t\r\v\f")) {
        if (!isNumber(part))
            throw Failure(-1, "ERROR: can't read the spectrum's line: " + line + "\n");
        numbers.push_back(leadingNumber(part));
    }
    return numbers;
}

std::vector<Bin> parsedBins(const std::vector<std::string>& lines, int layout) {
    std::vector<Bin> bins;
    for (const std::string& line : lines) {
        const std::vector<double> numbers = numbersOf(line);
        if (std::ssize(numbers) <= layout)
            throw Failure(-1, "ERROR: the spectrum's line has too few numbers: " + line + "\n");
        bins.push_back({numbers[0], layout == 1 ? 0 : numbers[1], numbers[layout]});
    }
    // At a jump, an energy stands twice; the order of the file tells which value is below it.
    if (!bins.empty() && bins.back().centre < bins.front().centre) std::ranges::reverse(bins);
    std::ranges::stable_sort(bins, {}, &Bin::centre);
    return bins;
}

/// Where a bin ends, which isn't the last. With its centre in its middle, its beginning tells that;
/// but errors in one edge, as from rounding, would go on to all others. So the edge only counts
/// where the bin is as wide as the step before it, or the next one as wide as the step behind that.
/// Elsewhere the bin ends halfway to the next centre.
double edgeBehind(const std::vector<Bin>& bins, std::size_t i) {
    const double centre = bins[i].centre, next = bins[i + 1].centre;
    const double edge = 2 * centre - bins[i].low, halfway = (centre + next) / 2;
    if (edge <= centre || edge >= next) return halfway;
    const auto isAt = [&](double place) {
        return std::abs(edge - place) < rounding * (next - centre);
    };
    if (i == 0) return isAt(halfway) ? halfway : edge;
    const bool isLikeBefore = isAt(centre + (centre - bins[i - 1].centre) / 2);
    const bool isLikeBehind = i + 2 < bins.size() && isAt(next - (bins[i + 2].centre - next) / 2);
    return isLikeBefore || isLikeBehind ? edge : halfway;
}

/// Bins without widths lie side by side, with their centres in the middle.
void placeContiguous(std::vector<Bin>& bins) {
    if (bins.size() < 2) throw Failure(-1, "ERROR: bins without widths need two lines or more\n");
    const double firstWidth = bins[1].centre - bins[0].centre;
    bins.front().low = bins[0].centre - firstWidth / 2;
    if (std::abs(bins.front().low) < rounding * firstWidth)
        bins.front().low = 0;
    else if (bins.front().low < 0)
        bins.front().low = bins[0].centre / 2;
    for (std::size_t i = 1; i < bins.size(); ++i)
        bins[i - 1].high = bins[i].low = edgeBehind(bins, i - 1);
    bins.back().high = 2 * bins.back().centre - bins.back().low;
}

void placeByWidths(std::vector<Bin>& bins) {
    for (Bin& bin : bins) {
        bin.low = bin.centre - bin.halfWidth;
        bin.high = bin.centre + bin.halfWidth;
    }
}

void turnIntoEnergies(std::vector<Bin>& bins, Axis axis) {
    constexpr double kevPerEv = 0.001;
    // From a wavelength of 0 on, energies have no end.
    if (axis == Axis::angstrom) std::erase_if(bins, [](const Bin& bin) { return bin.low <= 0; });
    for (Bin& bin : bins) {
        if (axis == Axis::electronvolt) {
            bin.low *= kevPerEv;
            bin.high *= kevPerEv;
        } else if (axis == Axis::angstrom) {
            bin.low = kevAngstrom / std::exchange(bin.high, kevAngstrom / bin.low);
        }
    }
    if (axis == Axis::angstrom) std::ranges::reverse(bins);
}

}  // namespace

SpectrumTable spectrumTable(const std::vector<std::string>& lines, int layout, int units) {
    const Units& unit = unitCodes[units - 1];
    std::vector<Bin> bins = parsedBins(lines, layout);
    if (!bins.empty()) layout == 1 ? placeContiguous(bins) : placeByWidths(bins);
    if (unit.isDensity)
        for (Bin& bin : bins) bin.value *= bin.high - bin.low;
    // As at a jump from 0 where the spectrum begins. A width of 0 in the file is a mistake.
    if (layout == 1)
        std::erase_if(bins, [](const Bin& bin) { return bin.low == bin.high && bin.value == 0; });
    turnIntoEnergies(bins, unit.axis);
    if (bins.empty()) throw Failure(-1, "ERROR: the spectrum has no data\n");
    SpectrumTable table;
    double end = bins.front().low;
    for (const Bin& bin : bins) {
        const double centre = (bin.low + bin.high) / 2;
        if (end < bin.low) {  // nothing comes from the gap
            table.edges.push_back(end);
            table.photons.push_back(0);
        }
        end = bin.high;
        table.edges.push_back(bin.low);
        table.photons.push_back(unit.isEnergy ? bin.value / ergPerKev / centre : bin.value);
    }
    table.edges.push_back(end);
    const auto falls = [](double edge, double next) {
        return !(edge < next && std::isfinite(next));
    };
    if (std::ranges::adjacent_find(table.edges, falls) != table.edges.end())
        throw Failure(-1, "ERROR: the spectrum's bins don't ascend\n");
    return table;
}

std::vector<double> read_user_spectrum(const std::string& path, int layout, int units,
                                       const std::vector<double>& gridEdges, bool debug) {
    if (!std::filesystem::exists(path))
        throw Failure(-1, "ERROR: Problem accessing user input spectra file: " + path +
                              "\n"
                              "       You've chosen to input a user-defined spectra file for this "
                              "source,\n"
                              "       but that file doesn't seem to exist.  Please check the "
                              "source\n"
                              "       entry in insrcdeffile.\n");
    const SpectrumTable table = spectrumTable(readDataLines(path, debug), layout, units);
    const std::vector<double> spectrum = spec_interp(table.edges, table.photons, gridEdges);
    if (!debug) return spectrum;
    std::printf(
        "Running spec_interp...\nnebin_in = %zu\nInput spectrum energy range: %f-%f.  Energy "
        "bins outside this range will be assigned zero flux.\n",
        table.photons.size(), table.edges.front(), table.edges.back());
    long outside = 0;
    for (std::size_t bin = 0; bin < spectrum.size(); ++bin)
        outside +=
            gridEdges[bin + 1] <= table.edges.front() || gridEdges[bin] >= table.edges.back();
    std::printf("   Assigned zero flux to %ld bins, nonzero flux to %ld bins.\n", outside,
                static_cast<long>(spectrum.size()) - outside);
    return spectrum;
}

}  // namespace tarnelc

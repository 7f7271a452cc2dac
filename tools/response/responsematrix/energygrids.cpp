/*
 * Turns grid parameters in eV into energy bins in keV for the two sides of a response matrix. For
 * the input side, readIntervals parses and checks the lists, and inputBins lays out the bins,
 * relying on those checks. For the output side, outputChannels checks its numbers and builds the
 * channels in one go. The resulting Channels then translate energies to channel numbers and lend
 * their centres to vosket.
 */
#include "energygrids.h"

#include <cmath>
#include <cstdlib>
#include <cstring>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "vosket.h"

using qorlog::debugLine;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logWarning;

namespace responsematrix {
namespace {

constexpr double keV = 0.001;
// Hundreds of times a detector's channels, and still little memory.
constexpr int mostBins = 10000000;

/// The numbers in a parameter's text, 0 for words such as "none"; convert finds out where each one
/// ends.
template <typename Number, typename Convert>
std::vector<Number> readList(const std::string& name, const std::string& value,
                             const char* expected, Convert convert) {
    // A converter that finds no number leaves end at the item's start, and its 0 is accepted, as
    // for "none". An item that begins with a number but goes on with other text, such as "12abc",
    // is refused.
    int status = 0;
    std::vector<Number> numbers;
    const std::string refusal =
        "invalid value for " + name + " parameter; expect list of " + expected;
    for (const std::string& item : zwutils::itemsOf(value, ',', status)) {
        char* end = nullptr;
        numbers.push_back(convert(item.c_str(), &end));
        if (end != item.c_str() && *end) fail(refusal + ", not " + item);
    }
    if (status) fail(refusal);
    return numbers;
}

// The condition is negated because comparisons with NaN are false: written as width <= 0, it would
// let NaN through.
void requireWidth(const std::string& parameter, double width) {
    if (!(width > 0 && std::isfinite(width)))
        fail("The " + parameter + " parameter should be a positive number of eV, not " +
             std::to_string(width));
}

void logBin(const char* kind, const EnergyBins& bins, int bin) {
    debugLine(kind, bin);
    debugLine("Start energy: ", bins.low[bin]);
    debugLine("Stop energy: ", bins.high[bin]);
    debugLine("Center Energy: ", bins.mid[bin]);
}

}  // namespace

void EnergyBins::add(double lowEnergy, double highEnergy) {
    low.push_back(lowEnergy);
    high.push_back(highEnergy);
    mid.push_back((highEnergy + lowEnergy) * 0.5);
}

Intervals readIntervals(const std::string& dein, const std::string& nchanin) {
    Intervals intervals;
    intervals.dein = readList<double>("dein", dein, "values separated by commas", std::strtod);
    intervals.nchanin = readList<long long>("nchanin", nchanin, "values separated by a comma",
                                            [](const char* text, char** end) {
                                                // For "100.0", strtoll stops at the point, and end
                                                // then moves past it and the zeros. For "100.5" it
                                                // stops at the 5, which readList refuses.
                                                const long long count = std::strtoll(text, end, 10);
                                                // Scripts may write whole numbers as "100.0".
                                                if (**end == '.')
                                                    *end += 1 + std::strspn(*end + 1, "0");
                                                return count;
                                            });
    if (intervals.dein.size() != intervals.nchanin.size())
        fail("The number of energy grids do not match");

    // Each count is compared with the room still left, not added first, so even the largest number
    // can't overflow the sum. After 4000000 bins, at most 6000000 more are accepted.
    for (size_t i = 0; i < intervals.dein.size(); ++i) {
        // An interval without bins may have any width.
        if (intervals.nchanin[i] <= 0) continue;
        requireWidth("dein", intervals.dein[i]);
        if (intervals.nchanin[i] > mostBins - intervals.bins)
            fail("The nchanin parameter asks for more than " + std::to_string(mostBins) + " bins");
        intervals.bins += intervals.nchanin[i];
    }
    // Reached with no bins if, for example, every count is 0 or negative.
    if (intervals.bins < 1) fail("The number of input energy bins is less than one");
    return intervals;
}

EnergyBins inputBins(double eminin, const Intervals& intervals) {
    debugLine("MATRIX extension energy grid");
    debugLine("Number of grids: ", intervals.dein.size());
    debugLine("Minimun energy: ", eminin * keV);
    EnergyBins bins;
    for (size_t i = 0; i < intervals.dein.size(); ++i) {
        // An interval begins where the last bin so far ends, so one without bins leaves no gap.
        // From 200 eV, five bins of 2 eV end at 0.21 keV, where the next interval starts.
        const double start = bins.size() == 0 ? eminin * keV : bins.high.back();
        const double width = intervals.dein[i] * keV;
        debugLine("Grid spacing number: ", i);
        debugLine("number of channels with this spacing: ", intervals.nchanin[i]);
        debugLine("energy spacing: ", width);
        for (long long bin = 0; bin < intervals.nchanin[i]; ++bin) {
            // Multiplying from the interval's start keeps rounding errors from piling up over many
            // bins, as they would if each width were added to the last bound.
            const double low = start + static_cast<double>(bin) * width;
            bins.add(low, low + width);
            // Asking once here spares the calls for each of what may be millions of bins.
            if (qorlog::get_debug()) logBin("Input channel number: ", bins, bins.size() - 1);
        }
    }
    return bins;
}

// vosket returns the channel through its last argument. The fill functions of components use the
// result as an index without further checks.
int Channels::at(double energy) const {
    int channel = 0;
    vosket::energy2Chan(energy, lowest, width, size(), channel);
    return channel;
}

double* Channels::centresFrom(int channel) const {
    // The cast only satisfies vosket's signatures; nobody may write through the pointer. It points
    // into the vector and becomes invalid once bins are added.
    return const_cast<double*>(bins.mid.data()) + channel;
}

Channels outputChannels(double eminout, double deout, double nchanout, double piWidth) {
    requireWidth("deout", deout);
    // Negated so that NaN is refused as well.
    if (!(nchanout >= 1)) fail("The number of output energy channels is less than one");
    if (nchanout > mostBins)
        fail("The nchanout parameter asks for more than " + std::to_string(mostBins) + " channels");
    // Other channels are allowed, so this only warns and the matrix is made as asked.
    if (deout != piWidth || eminout != 0)
        logWarning(1) << "The matrix has channels of " << deout << " eV from " << eminout
                      << " eV on, but those of PI have " << piWidth << " eV and begin at 0."
                      << std::endl;
    Channels channels{eminout * keV, deout * keV, {}};
    // Both limits must be checked before this, as converting a double that doesn't fit into an int
    // is undefined. A fraction is cut off: 10.7 gives 10 channels.
    const int count = static_cast<int>(nchanout);
    logInfo(3) << "EBOUND extension energy grid " << std::endl;
    logInfo(3) << "number of channels: " << count << std::endl;
    logInfo(3) << "channel spacing = " << channels.width << std::endl;
    for (int channel = 0; channel < count; ++channel) {
        const double low = channels.lowest + channel * channels.width;
        // add must come before the lower bound is changed, so that the centre still belongs to the
        // full channel. With channels of 10 eV from 0, the first gets a lower bound of 0.001 keV
        // but keeps its centre at 0.005.
        channels.bins.add(low, low + channels.width);
        // Programs that take the logarithm of the bounds can't use 0.
        if (low == 0 && channel == 0) channels.bins.low[0] = 0.1 * channels.width;
        if (qorlog::get_debug()) logBin("Output channel number: ", channels.bins, channel);
    }
    return channels;
}

}  // namespace responsematrix

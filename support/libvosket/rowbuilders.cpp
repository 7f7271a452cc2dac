/*
 * Computes single rows of a response matrix, each from a different peak shape. The shapes share
 * fillRow, which clears the whole row and then asks the given function for the channels from first
 * to last, both included. energy2Chan turns an energy into a channel of an even grid.
 */
#include <algorithm>
#include <cmath>

#include "qormath.h"
#include "vosket.h"

namespace vosket {
namespace {

// The range isn't clipped, so first and last must lie within the row. If last is less than first,
// the row is all zeros.
template <typename Value>
void fillRow(int first, int last, int numChannels, double* row, const Value& value) {
    std::fill(row, row + std::max(numChannels, 0), 0.0);
    for (int channel = first; channel <= last; ++channel) row[channel] = value(channel);
}

}  // namespace

void energy2Chan(double energy, double firstEnergy, double width, int numChannels, int& channel) {
    // Energies outside the grid go to its nearest end: of 5 channels, 0 or 4. The limits apply
    // before the cast, as a huge quotient wouldn't fit an int.
    const double place = std::floor((energy - firstEnergy) / width);
    channel = static_cast<int>(std::min(std::max(0.0, place), numChannels - 1.0));
}

// Adds its values to sum without clearing it first, so the caller sets the start.
void gaussianPeak(double centre, int first, int last, int numChannels, double fwhm,
                  double* channelEnergy, double* row, double& sum) {
    constexpr double rootOfTwoPi = 2.5066282746310002;
    const double sigma = qormath::convertFWHM2sigma(fwhm);
    fillRow(first, last, numChannels, row, [&](int channel) {
        const double distance = channelEnergy[channel] - centre;
        const double density =
            std::exp(-0.5 * distance * distance / sigma / sigma) / rootOfTwoPi / sigma;
        sum += density;
        return density;
    });
}

// Unlike the two peaks, it adds nothing to the sum.
void exponentialShoulder(double referenceEnergy, int first, int last, int numChannels, double scale,
                         double* channelEnergy, double* row, double&) {
    fillRow(first, last, numChannels, row, [&](int channel) {
        return std::exp((channelEnergy[channel] - referenceEnergy) / scale) / scale;
    });
}

void continuumPeak(double, int first, int last, int numChannels, double*, double* row,
                   double& sum) {
    fillRow(first, last, numChannels, row, [&](int) {
        sum += 1;
        return 1;
    });
}

}  // namespace vosket

/*
 * Writes the four files of a made-up X-ray camera: its response matrix, effective area, background
 * spectrum and map of live pixels, all computed from short formulas. The matrix and the area take
 * their energy bins from the same constants, and the matrix and the background count the same
 * channels from 0, so the files fit each other. Keys and columns go into the table begun last, so
 * a table has to be complete before the next one starts. Errors of writing stay in the FitsOutput
 * until its close().
 */
#include <algorithm>
#include <cmath>

#include "files.h"

namespace {

// keV. The matrix and the area share their energies.
constexpr int energies = 590, channels = 1250;
// The energies end at 0.2 + 590 * 0.02 = 12 keV and the channels at 12.5 keV. The margin holds the
// upper wing of the last line, which reaches about 12.36 keV.
constexpr double firstEnergy = 0.2, energyStep = 0.02, channelWidth = 0.01;

// Multiplies instead of adding up, so that rounding errors do not grow along the column. Called
// with first + step, it gives the upper edges that belong to the lower ones.
std::vector<double> steps(int count, double first, double step) {
    std::vector<double> values(count);
    for (int i = 0; i < count; ++i) values[i] = first + i * step;
    return values;
}

void writeInstrument(FitsOutput& file, const char* kind) {
    file.writeKey("TELESCOP", "EXAMPLE");
    file.writeKey("INSTRUME", "CAMERA");
    file.writeKey("FILTER", "NONE");
    file.writeKey("HDUCLASS", "OGIP");
    file.writeKey("HDUCLAS1", kind);
    file.writeKey("HDUVERS", "1.3.0");
}

// Noise and the statistics of the charge: FWHM 65 eV at 0.3 keV, 140 eV at 6 keV.
double deviation(double energy) { return std::sqrt(0.025 * 0.025 + 5e-4 * energy); }

// The normal distribution around the energy, summed up to an edge: 0.5 when the edge is at the
// energy itself, near 1 far above it. Differences between neighbouring edges are thus the shares
// of channels.
double shareBelow(double channelEdge, double energy) {
    return std::erfc((energy - channelEdge) / (deviation(energy) * std::sqrt(2.))) / 2;
}

struct Group {
    int first = 0;
    std::vector<double> shares;
};

// The channels within 4.5 standard deviations.
Group channelsOf(double energy) {
    // At 0.21 keV the deviation is 0.027 keV and the reach 0.122 keV, which gives channels 8 to
    // 33. The tails cut off on both sides hold less than 1e-5 of the photons, so the shares add up
    // to nearly 1 without being normalized.
    const double reach = 4.5 * deviation(energy);
    Group group;
    group.first = std::max(0, static_cast<int>((energy - reach) / channelWidth));
    // One past the last channel. The limits here and for the first channel matter when the
    // constants change: a line close to either end would otherwise get channels that EBOUNDS does
    // not have.
    const int end = std::min(channels, static_cast<int>((energy + reach) / channelWidth) + 1);
    for (int channel = group.first; channel < end; ++channel)
        group.shares.push_back(shareBelow((channel + 1) * channelWidth, energy) -
                               shareBelow(channel * channelWidth, energy));
    return group;
}

void writeChannels(FitsOutput& file) {
    file.startTable("EBOUNDS",
                    {{"CHANNEL", "1J", ""}, {"E_MIN", "1E", "keV"}, {"E_MAX", "1E", "keV"}});
    writeInstrument(file, "RESPONSE");
    file.writeKey("HDUCLAS2", "EBOUNDS");
    file.writeKey("CHANTYPE", "PI");
    file.writeKey("DETCHANS", channels);
    // Channels count from 0, as does the first channel of a group in the matrix. Readers learn
    // this from the key, so it has to change together with the numbers below.
    file.writeKey("TLMIN1", 0);
    file.writeKey("TLMAX1", channels - 1);
    std::vector<int> numbers(channels);
    for (int i = 0; i < channels; ++i) numbers[i] = i;
    file.writeColumn(1, numbers);
    file.writeColumn(2, steps(channels, 0, channelWidth));
    file.writeColumn(3, steps(channels, channelWidth, channelWidth));
}

// The mirrors lose hard photons, a filter in front of the camera soft ones.
double effectiveArea(double energy) {
    // In cm2: about 794 at 1 keV, where the filter takes 12%, and 450 at 7 keV, where the mirrors
    // have lost half.
    return 900 / (1 + std::pow(energy / 7, 4)) * std::exp(-std::pow(0.5 / energy, 3));
}

}  // namespace

void writeExampleMatrix(FitsOutput& file) {
    file.startTable("MATRIX", {{"ENERG_LO", "1E", "keV"},
                               {"ENERG_HI", "1E", "keV"},
                               {"N_GRP", "1I", ""},
                               {"F_CHAN", "1I", ""},
                               {"N_CHAN", "1I", ""},
                               {"MATRIX", "1PE", ""}});
    writeInstrument(file, "RESPONSE");
    file.writeKey("HDUCLAS2", "RSP_MATRIX");
    file.writeKey("HDUCLAS3", "REDIST");
    file.writeKey("CHANTYPE", "PI");
    file.writeKey("DETCHANS", channels);
    file.writeKey("TLMIN4", 0);
    file.writeColumn(1, steps(energies, firstEnergy, energyStep));
    file.writeColumn(2, steps(energies, firstEnergy + energyStep, energyStep));
    // The channels of a row are contiguous, so one group is enough for each energy.
    file.writeColumn(3, std::vector(energies, 1));
    for (int row = 0; row < energies; ++row) {
        // The middle of the bin stands for all of it, 0.21 keV in the first row.
        const Group group = channelsOf(firstEnergy + (row + 0.5) * energyStep);
        file.writeColumn(4, std::vector{group.first}, row + 1);
        file.writeColumn(5, std::vector{static_cast<int>(group.shares.size())}, row + 1);
        // The matrix column has a variable length, so its rows are written one by one, and this
        // number tells readers how many shares to expect in each.
        file.writeColumn(6, group.shares, row + 1);
    }
    // Starts a new table, so nothing more can be added to the matrix after it.
    writeChannels(file);
}

void writeExampleArea(FitsOutput& file) {
    file.startTable(
        "SPECRESP",
        {{"ENERG_LO", "1E", "keV"}, {"ENERG_HI", "1E", "keV"}, {"SPECRESP", "1E", "cm**2"}});
    writeInstrument(file, "RESPONSE");
    file.writeKey("HDUCLAS2", "SPECRESP");
    std::vector<double> area = steps(energies, firstEnergy + energyStep / 2, energyStep);
    for (double& value : area) value = effectiveArea(value);
    file.writeColumn(1, steps(energies, firstEnergy, energyStep));
    file.writeColumn(2, steps(energies, firstEnergy + energyStep, energyStep));
    file.writeColumn(3, area);
}

void writeExampleBackground(FitsOutput& file) {
    constexpr double exposure = 1e6;  // seconds
    file.startTable("SPECTRUM", {{"CHANNEL", "1J", ""}, {"COUNTS", "1J", "count"}});
    writeInstrument(file, "SPECTRUM");
    file.writeKey("HDUCLAS2", "BKG");
    file.writeKey("HDUCLAS3", "COUNT");
    file.writeKey("CHANTYPE", "PI");
    file.writeKey("DETCHANS", channels);
    file.writeKey("TLMIN1", 0);
    file.writeKey("EXPOSURE", exposure);
    for (const char* scale : {"AREASCAL", "BACKSCAL", "CORRSCAL"}) file.writeKey(scale, 1.);
    for (const char* flag : {"QUALITY", "GROUPING"}) file.writeKey(flag, 0);
    file.writeKey("POISSERR", 1);
    std::vector<int> numbers(channels), counts(channels);
    for (int i = 0; i < channels; ++i) {
        const double energy = (i + 0.5) * channelWidth;
        const double rate = 0.02 + 0.01 / (energy + 0.2);  // counts/s/keV of the whole detector
        numbers[i] = i;
        // The expected counts, rounded, without random noise, so every run gives the same
        // spectrum. The first channel gets 688 counts, the last 208.
        counts[i] = static_cast<int>(std::lround(rate * channelWidth * exposure));
    }
    file.writeColumn(1, numbers);
    file.writeColumn(2, counts);
}

// Four chips with gaps between them, behind the round hole of the camera's filter.
void writeExampleMap(FitsOutput& file) {
    constexpr int size = 660;
    // The map's pixels are half as wide as the detector's, which are whole or not there.
    constexpr double detectorPixel = 2, halfDetector = 150 * detectorPixel,
                     halfGap = 2 * detectorPixel, radius = 392;
    std::vector<double> pixels;
    for (int row = 0; row < size; ++row)
        for (int column = 0; column < size; ++column) {
            // Distances from the centre, which lies on the corner between four pixels because the
            // size is even. They are 0.5, 1.5 and so on, and folding the signs away lets one test
            // serve all four chips.
            const double x = std::abs(column - (size - 1) / 2.),
                         y = std::abs(row - (size - 1) / 2.);
            // The larger distance keeps to the outer edge, the smaller one out of both gaps.
            // Distances of 4.5 to 299.5 pass, so a gap is 8 map pixels wide and a dead border of
            // 30 surrounds the chips.
            const bool onChip = std::max(x, y) < halfDetector && std::min(x, y) > halfGap;
            pixels.push_back(onChip && std::hypot(x, y) < radius);
        }
    file.writeImage(BYTE_IMG, size, size, pixels);
}

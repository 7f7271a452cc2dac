/*
 * Unpacks a response matrix into one flat table of running sums, so that draw finds a photon's
 * channel with two binary searches: one for the energy row, one within it. The constructor checks
 * and sorts the elements once, through elementsOf; draw only reads the tables. It relies on the
 * rows ascending in energy.
 */
#include "channels.h"

#include <algorithm>

#include "simulation/failure.h"

namespace tarnelc {
namespace {

struct Element {
    long channel;
    float probability;
};

std::vector<Element> elementsOf(const RmfRecord& response, long row) {
    std::vector<Element> elements;
    for (long i = 0; i < response.RowGroupCount[row]; ++i) {
        const long group = response.RowFirstGroup[row] + i;
        const long first = response.GroupFirstChannel[group];
        const long count = response.GroupChannelCount[group];
        if (count < 1) continue;
        if (first < response.FirstChannel ||
            first + count > response.FirstChannel + response.NumberChannels)
            throw simulation::Failure(
                -1, simulation::formatted("ERROR: row %ld of the response matrix has channels %ld "
                                          "to %ld, which the detector hasn't\n",
                                          row + 1, first, first + count - 1));
        for (long j = 0; j < count; ++j)
            elements.push_back(
                {first + j, response.MatrixValues[response.GroupFirstElement[group] + j]});
    }
    // The running sums must follow ascending channels, whatever the order of the groups. Being
    // stable, the sort keeps two elements of one channel in their order.
    if (!std::ranges::is_sorted(elements, {}, &Element::channel))
        std::ranges::stable_sort(elements, {}, &Element::channel);
    return elements;
}

}  // namespace

ChannelSampler::ChannelSampler(const RmfRecord& response)
    : lowEnergy_(response.LowEnergy), highEnergy_(response.HighEnergy), firstElement_{0} {
    channels_.reserve(response.MatrixValues.size());
    cumulative_.reserve(response.MatrixValues.size());
    for (long row = 0; row < response.NumberEnergyRows; ++row) {
        float sum = 0;
        for (const auto& [channel, probability] : elementsOf(response, row)) {
            channels_.push_back(channel);
            cumulative_.push_back(sum += probability);
        }
        // Row r owns the elements from firstElement_[r] up to, but not including, firstElement_[r
        // + 1]. A row without groups gives two equal entries.
        firstElement_.push_back(channels_.size());
    }
}

long ChannelSampler::draw(float energy, simulation::Random& random) const {
    if (lowEnergy_.empty() || energy < lowEnergy_.front() || energy > highEnergy_.back())
        return undetected;
    const std::size_t row = std::ranges::lower_bound(highEnergy_, energy) - highEnergy_.begin();
    const auto begin = cumulative_.begin() + static_cast<long>(firstElement_[row]);
    const auto end = cumulative_.begin() + static_cast<long>(firstElement_[row + 1]);
    // The first sum that reaches the random number wins. With sums 0.2, 0.7 and 0.9, the number
    // 0.5 gives the second channel and 0.95 none: what a row lacks to 1 is its chance of no
    // detection.
    const auto place = std::lower_bound(begin, end, static_cast<float>(random.uniform()));
    return place == end ? undetected : channels_[place - cumulative_.begin()];
}

}  // namespace tarnelc

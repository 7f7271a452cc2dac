/// One phase of the search: its events, counted by pixel, and the pixels that flicker.
#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "columns.h"
#include "events.h"
#include "interval.h"
#include "search.h"

namespace flenzor {

/// Both ends belong to it, so that an event may count in two phases.
struct Phase {
    int number;  ///< from 0 on
    double start, stop;
    RowRange rows = {};  ///< its events are among these

    bool holds(double time) const { return start <= time && time <= stop; }
    double middle() const { return start + (stop - start) / 2; }
};

/// The phases share their boundaries to the last digit, and none of them misses tstop.
std::vector<Phase> dividePhases(double tstart, double tstop, int count);

/// Notes where the events of each phase are, so that it needn't read those of the others.
void findRows(qorfits::FilePtr events, const ColumnInfo& columns, std::vector<Phase>& phases);

struct FlickeringPixel {
    int chip, x, y, counts;
    FlickerInterval interval;
    long long channelSum = 0, channelCount = 0;  ///< of the events that it has while it flickers

    /// Whether an event flickers, which needs an active pixel and a selected event. Its channel
    /// then counts.
    bool countEvent(const Event& event, const ColumnInfo& columns) {
        if (event.time < interval.start || event.time > interval.stop ||
            !columns.isSelected(event.channel, event.grade))
            return false;
        channelSum += event.channel;
        ++channelCount;
        return true;
    }
    /// Cut to a whole number, as the table holds it.
    double meanChannel() const {
        return channelCount == 0 ? 0 : static_cast<double>(channelSum / channelCount);
    }
};

class PhaseSearch {
public:
    /// Makes room for the pixels of all chips. Throws when there are too many.
    PhaseSearch(qorfits::FilePtr events, const ColumnInfo& columns, const FlickParams& par);

    void run(const Phase& phase);

    /// Nothing for an event outside the ranges of chip, x and y.
    std::optional<std::size_t> findPixel(const Event& event) const;
    /// A flickering pixel's place in found(); nothing for a normal one.
    std::optional<std::size_t> findFlickering(std::size_t pixel) const {
        if (!isFlickering_[pixel]) return {};
        return places_.at(pixel);
    }
    std::vector<FlickeringPixel>& found() { return found_; }
    const std::vector<ChipResult>& results() const { return results_; }

private:
    std::size_t chipSize() const { return columns_.x.size() * columns_.y.size(); }
    std::size_t pixelCount() const { return chipSize() * results_.size(); }
    void countEvents(const Phase& phase);
    void searchChip(int chip, const Phase& phase);
    ChipResult searchImage(ChipImage& image) const;
    void findIntervals(const Phase& phase);
    std::vector<std::vector<double>> collectTimes(const Phase& phase);

    const qorfits::FilePtr events_;
    const ColumnInfo& columns_;
    const FlickParams& par_;
    std::vector<int> counts_;
    /// Small enough to stay in the processor's cache, where nearly every event looks.
    std::vector<bool> isFlickering_;
    std::unordered_map<std::size_t, std::size_t> places_;  ///< of flickering pixels in found_
    std::vector<FlickeringPixel> found_;
    std::vector<ChipResult> results_;  ///< of each chip
};

}  // namespace flenzor

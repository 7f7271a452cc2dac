/// One phase of the search: its events, counted by pixel, and the pixels that flicker.
#pragma once

#include <optional>
#include <string>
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

    bool holds(double time) const { return start <= time && time <= stop; }
    double middle() const { return start + (stop - start) / 2; }
};

/// The phases share their boundaries to the last digit, and none of them misses tstop.
std::vector<Phase> dividePhases(double tstart, double tstop, int count);

struct FlickeringPixel {
    int chip, x, y, counts;
    long long channels;  ///< sum of its events' channels
    FlickerInterval interval;
    bool isReported = false;

    bool isActive(double time) const { return interval.start <= time && time <= interval.stop; }
};

class PhaseSearch {
public:
    /// Makes room for the pixels of all chips. Throws when there are too many.
    PhaseSearch(fitsfile* events, const ColumnInfo& columns, const FlickParams& par);

    void run(const Phase& phase);

    /// Nothing for an event outside the ranges of chip, x and y.
    std::optional<std::size_t> findPixel(const Event& event) const;
    /// Null for a normal pixel.
    FlickeringPixel* flickering(std::size_t pixel) {
        return flickerNumbers_[pixel] ? &found_[flickerNumbers_[pixel] - 1] : nullptr;
    }
    const std::vector<ChipResult>& results() const { return results_; }

private:
    std::size_t chipSize() const { return columns_.x.size() * columns_.y.size(); }
    std::size_t pixelCount() const { return chipSize() * results_.size(); }
    void countEvents(const Phase& phase);
    void searchChip(int chip, const Phase& phase);
    ChipResult findFlickering(ChipImage& image) const;
    void findIntervals(const Phase& phase);
    std::vector<PixelEvents> collectEvents(const Phase& phase);

    fitsfile* const events_;
    const ColumnInfo& columns_;
    const FlickParams& par_;
    std::vector<int> counts_;
    std::vector<long long> channels_;
    std::vector<int> flickerNumbers_;  ///< 0, or a pixel's place in found_, from 1 on
    std::vector<FlickeringPixel> found_;
    std::vector<ChipResult> results_;  ///< of each chip
};

}  // namespace flenzor

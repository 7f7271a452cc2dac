#include "timebins.h"

#include <algorithm>

using intervals::Interval;

namespace jvdrspeffimg {
namespace {

/// Gives each of the bins from first to end its share of a good time.
void share(const Interval& time, auto first, auto end, const auto& give) {
    double from = time.start;
    for (auto bin = first; bin != end; ++bin) {
        const double to = bin + 1 == end
                              ? time.stop
                              : std::clamp((bin->time + (bin + 1)->time) / 2, from, time.stop);
        if (to > from) give(*bin, to - from);
        from = to;
    }
}

}  // namespace

std::vector<TimeBin> binsOfGoodTimes(const GoodTimes& goodTimes, double axisx, double axisy) {
    std::vector<TimeBin> bins;
    for (const std::vector<Interval>& times : goodTimes)
        for (const auto& [start, stop] : times)
            bins.push_back({.time = (start + stop) / 2, .axisx = axisx, .axisy = axisy});
    return bins;
}

void shareGoodTimes(const GoodTimes& goodTimes, std::vector<TimeBin>& bins) {
    for (const std::vector<Interval>& times : goodTimes)
        for (const Interval& time : times)
            share(time, std::ranges::lower_bound(bins, time.start, {}, &TimeBin::time),
                  std::ranges::upper_bound(bins, time.stop, {}, &TimeBin::time),
                  [](TimeBin& bin, double exposure) { bin.exposure += exposure; });
}

std::vector<std::vector<TimeBin>> binsByOffAxisBin(const GoodTimes& goodTimes,
                                                   const std::vector<TimeBin>& bins) {
    std::vector<std::vector<TimeBin>> groups;
    for (const std::vector<Interval>& times : goodTimes) {
        std::vector<TimeBin>& group = groups.emplace_back();
        for (const Interval& time : times) {
            auto first = std::ranges::lower_bound(bins, time.start, {}, &TimeBin::time);
            auto end = std::ranges::upper_bound(bins, time.stop, {}, &TimeBin::time);
            if (first != bins.begin()) --first;
            if (end != bins.end()) ++end;
            share(time, first, end, [&](TimeBin bin, double exposure) {
                bin.exposure = exposure;
                group.push_back(bin);
            });
        }
    }
    return groups;
}

}  // namespace jvdrspeffimg

#include "timebins.h"

#include <algorithm>

namespace jvdrspeffimg {

std::vector<TimeBin> binsOfGoodTimes(const std::vector<GoodTime>& goodTimes, double axisx,
                                     double axisy) {
    std::vector<TimeBin> bins;
    for (const auto& [time, offAxisBin] : goodTimes)
        bins.push_back({.time = (time.start + time.stop) / 2, .axisx = axisx, .axisy = axisy});
    return bins;
}

std::vector<std::vector<std::size_t>> shareGoodTimes(const std::vector<GoodTime>& goodTimes,
                                                     std::size_t offAxisBins,
                                                     std::vector<TimeBin>& bins) {
    std::vector<std::vector<std::size_t>> groups(offAxisBins);
    for (const auto& [time, offAxisBin] : goodTimes) {
        const auto first = std::ranges::lower_bound(bins, time.start, {}, &TimeBin::time);
        const auto end = std::ranges::upper_bound(bins, time.stop, {}, &TimeBin::time);
        double from = time.start;
        for (auto bin = first; bin < end; ++bin) {
            const double to = bin + 1 == end ? time.stop : (bin->time + (bin + 1)->time) / 2;
            bin->exposure += to - from;
            from = to;
            groups[offAxisBin].push_back(bin - bins.begin());
        }
    }
    return groups;
}

}  // namespace jvdrspeffimg

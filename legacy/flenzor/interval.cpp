/*
 * Finds the part of a phase in which a pixel's events follow each other most quickly.
 * find_flicker_interval cuts the waits between events into an inner run and the outer rest, keeps
 * the cut whose groups vary least, and turns the quicker group into a start, a stop and a count of
 * events left outside. The times must ascend, since the search works on their differences.
 */
#include "interval.h"

namespace flenzor {
namespace {

/// The inner waits are those from event first - 1 to event last - 1.
struct Split {
    int first, last;
    double innerMean, outerMean;
};

/// Waits between events less their mean, so that the sums of squares keep their digits.
std::vector<double> sumWaits(const std::vector<double>& times, double mean) {
    std::vector<double> sums(times.size());
    for (std::size_t i = 1; i < times.size(); ++i)
        sums[i] = sums[i - 1] + (times[i] - times[i - 1] - mean);
    return sums;
}

double sumSquaredWaits(const std::vector<double>& times, double mean) {
    double sum = 0;
    for (std::size_t i = 1; i < times.size(); ++i) {
        const double excess = times[i] - times[i - 1] - mean;
        sum += excess * excess;
    }
    return sum;
}

Split findBestSplit(const std::vector<double>& times, double phaseLength) {
    const int count = static_cast<int>(times.size());
    const double mean = (times.back() - times.front()) / (count - 1);
    const std::vector<double> sums = sumWaits(times, mean);
    const double squares = sumSquaredWaits(times, mean);
    Split best{0, count - 1, mean, mean};
    double least = phaseLength * phaseLength;
    for (int first = 1; first <= count - 2; ++first)
        for (int last = first + 1; last <= count - 1; ++last) {
            // The loops leave each group at least one wait, so neither division below is by zero:
            // with six events, first 1 and last 5 give four inner waits and one outer.
            const int innerCount = last - first, outerCount = count - 1 - innerCount;
            const double inner = sums[last - 1] - sums[first - 1], outer = sums.back() - inner;
            const double spread = squares - inner * inner / innerCount - outer * outer / outerCount;
            if (spread < least) {
                least = spread;
                best = {first, last, mean + inner / innerCount, mean + outer / outerCount};
            }
        }
    return best;
}

}  // namespace

FlickerInterval find_flicker_interval(const std::vector<double>& times, double phaseStart,
                                      double phaseStop, double sigma) {
    FlickerInterval interval{phaseStart, phaseStop};
    const int count = static_cast<int>(times.size());
    // Two events have a single wait, which can't be split, and one event has no mean wait at all.
    if (count <= 2) return interval;
    const Split split = findBestSplit(times, phaseStop - phaseStart);
    const double difference = split.innerMean - split.outerMean;
    if (difference * difference < sigma * sigma * (split.innerMean + split.outerMean))
        return interval;

    int begin = 0, end = count;  // the events inside
    const bool isInnerActive = split.outerMean > split.innerMean;
    if (split.first >= 1 && isInnerActive) {
        begin = split.first - 1;
        end = split.last;
    } else if (split.first == 1) {
        // The slow waits open the phase and the quick ones follow. With sigma 2, the times 0, 10,
        // 20, 21, 22, 23 split at first 1 and last 3 with means 10 and 1, so begin is 2: start
        // becomes 20, stop stays the phase's and outsideCount is 2.
        begin = split.last - 1;
    }
    if (begin > 0) interval.start = times[begin];
    if (end < count) interval.stop = times[end - 1];
    interval.outsideCount = count - (end - begin);
    return interval;
}

}  // namespace flenzor

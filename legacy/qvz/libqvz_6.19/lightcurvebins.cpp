/*
 * Turns the filled bins of a light curve into good time intervals, and divides a long light curve
 * into cycles that fit the bin array. wrtlcgti_ may be called many times for one curve: count,
 * lastBin and the arrays of starts and stops carry the open interval from call to call, and the
 * last call closes it and finishes the output. timeinterval_ walks over all bins once and notes
 * the time and the bin number at which each cycle ends.
 */
#include <algorithm>
#include <cmath>

#include "blocks.h"
#include "goodtimewriter.h"
#include "lightcurves.h"
#include "ranges.h"
#include "reports.h"

namespace {

using qvz::echo, qvz::wholePart;

/// A caller's good times, of which the last one is open until the end of the light curve.
struct BinRuns {
    int unit;
    double zeroTime, binSize;
    double *starts, *stops;
    int& count;

    // Bins count from 1 and a run goes from the start of its first bin to the end of its last.
    // With zero time 100 and bin size 2, a run of bin 3 alone opens at 104 and closes at 106.
    void open(double bin) {
        // Tested before the write, so the arrays are never overrun.
        qvz::requireGoodTimeCapacity(unit, count + 1LL, gtiinfo_.maxgti);
        starts[count++] = zeroTime + (bin - 1) * binSize;
    }
    void close(double bin) {
        // Without a run, as when no bin was ever filled, there is no stop to write.
        if (count > 0) stops[count - 1] = zeroTime + bin * binSize;
    }
};

// Rounds the caller's arrays in place too, so they agree with the table that is written.
qvz::Intervals rounded(const BinRuns& runs) {
    constexpr int decimals = 8;
    qvz::Intervals intervals;
    for (int i = 0; i < runs.count; ++i) {
        for (double* time : {&runs.starts[i], &runs.stops[i]})
            *time = qvz::roundedTo(decimals, *time);
        intervals.push_back({runs.starts[i], runs.stops[i]});
    }
    return intervals;
}

}  // namespace

void wrtlcgti_(const int* unit, const void*, const double* startTime, const double* stopTime,
               const double* zeroTime, const double* binSize, const double* onTime, const void*,
               const int* binCount, double* binNumbers, const int* isFirst, const int* isLast,
               double* starts, double* stops, int* count, double* lastBin, const int* status) {
    // A call without bins matters only as the last one, which still has to close the run.
    if (*status != 0 || (*binCount <= 0 && !*isLast)) return;
    if (*isFirst == 1 || *count < 0) *count = 0;
    BinRuns runs{*unit, *zeroTime, *binSize, starts, stops, *count};
    // The last bin of the call before: a run that goes on across two calls is not split.
    double previous = wholePart(*lastBin);
    for (int i = 0; i < *binCount; ++i) {
        const double bin = binNumbers[i] = wholePart(binNumbers[i]);
        if (*count == 0) {
            // A gap ends the run. With zero time 0 and bin size 10, the bins 1, 2, 3, 7, 8 give 0
            // to 30 and 60 to 80.
            runs.open(bin);
        } else if (bin != previous + 1) {
            runs.close(previous);
            runs.open(bin);
        }
        previous = bin;
    }
    *lastBin = *binCount > 0 ? previous : 0;
    if (!*isLast) return;
    // Until here the newest run has no valid stop.
    runs.close(previous);
    qvz::finishWithGoodTimes(
        *unit, {rounded(runs), *startTime, *stopTime, *onTime, qvz::DateOrder::byKind});
}

namespace {

void warnOfManyCycles(double binCount, int binRoom, double cycles) {
    constexpr int decimals = 2;
    const std::string stars = "*******************************************";
    echo({" ",
          "***************WARNING!!!******************",
          "You are being very inefficient in processing your data!",
          "You have files that range over a long time, and a very small bin-size.",
          "Either increase your bin-size to a larger value,",
          "or run KESTORVIN on your data!",
          " ",
          "Since SA(E)VOLMUN cycles through data in lcbinarray element sections.",
          "And you are trying to process " + qvz::fixedText(binCount, decimals) +
              "  light-bins using an array",
          qvz::integerText(binRoom) + "  elements in size.",
          " You can change this by setting lcbinarray.",
          "At the moment the extactor will have to cycle through all of your input data ",
          "a total of " + qvz::fixedText(cycles, decimals) +
              "  times!!! This will take a VERY long time.",
          "A wiser course would be to use KESTORVIN to filter this data",
          "before using this extractor code to process it.",
          " ",
          "If you KNOW your data is in time ascending order",
          "you may want to set the parameter MAXMISS to",
          "speed processing - but you could lose data.",
          stars,
          "Use a Cntl-C now to kill this process, or prepare to wait a VERY LONG TIME!!!",
          stars});
}

/// Walks over the bins that lie in intervals, and tells their places on the axis of time.
class BinWalk {
public:
    // The numbers come in pairs: the bins to skip before an interval, then the bins in it. The
    // first skip isn't used.
    explicit BinWalk(const double* intervals) : interval_(intervals) {}
    void next() {
        ++place_;
        ++seen_;
    }
    /// The place, from 1, once the bins to skip before the next interval are counted.
    double place() {
        // With the pairs 0, 3 and 4, 2 the first three bins have the places 1, 2, 3. The fourth is
        // beyond the interval, so 4 bins are skipped and it gets place 8.
        if (seen_ > interval_[1]) {
            interval_ += 2;
            place_ += interval_[0];
            seen_ = 1;
        }
        return place_;
    }

private:
    const double* interval_;
    double place_ = 0, seen_ = 0;
};

}  // namespace

void timeinterval_(const int* binRoom, int* cycleCount, double* cycleEnds, double* cycleStarts,
                   double* cycleStops, double* binCount, const double* intervals,
                   const int* curveCount, const double* intervalStops, const double* startTime,
                   const double* binSize, const int* lastInterval) {
    constexpr double mostCycles = 50;
    // The room is a divisor below, so 0 can't be let through.
    if (*binRoom < 1)
        qvz::stop(
            {" ", "lcbinarray must be at least 1, not " + std::to_string(*binRoom), "Aborting..."});
    // Kept because binCount changes its meaning below, from all bins to those of one cycle.
    const double all = *binCount;
    // All curves share the room: for 100 elements and 2 curves a cycle has 50 bins. With 120 bins
    // that makes three cycles of 50, 50 and 20.
    const int perCycle = std::max(*binRoom / std::max(*curveCount, 1), 1);
    if (std::trunc(*curveCount * all) > *binRoom) *binCount = perCycle;
    if (all / *binCount > mostCycles) warnOfManyCycles(all, *binRoom, all / *binCount);

    BinWalk walk(intervals);
    double done = 0, inCycle = 0;
    int cycle = 0;
    cycleStarts[0] = *startTime;
    for (long long bin = 1; bin <= static_cast<long long>(all); ++bin) {
        walk.next();
        ++inCycle;
        if (bin % *binRoom == 0)
            echo({"Setup " + qvz::integerText(bin / *binRoom).substr(9) +
                  "  time cycles, continuing."});
        // The last bin never begins a new cycle, or bins that just fill the array would leave an
        // empty one behind.
        if (static_cast<double>(bin) >= all) continue;
        // Must run for every bin, also within a cycle, since place() is what moves the walk on to
        // the next interval.
        const double time = *startTime + *binSize * wholePart(walk.place() - 1);
        if (inCycle < perCycle) continue;
        cycleStops[cycle++] = time;
        // The next cycle starts at the very time where this one stops, so no time is lost between
        // them.
        cycleStarts[cycle] = time;
        done += inCycle;
        // Bin numbers count from 0 here, and the first end is at index 1: for cycles of 50 bins,
        // 49 and then 99.
        cycleEnds[cycle] = wholePart(done - 1);
        inCycle = 0;
    }
    const double end = intervalStops[*lastInterval - 1];
    // When the last interval ends before the newest cycle starts, that cycle is dropped and the
    // one before becomes the last.
    if (end < cycleStarts[cycle])
        --cycle;
    else
        cycleStops[cycle] = end;
    *cycleCount = cycle + 1;
    // The end of the last cycle covers all bins counted, 119 for 120 bins, and replaces the
    // earlier end if a cycle was dropped.
    cycleEnds[*cycleCount] = done + inCycle - 1;
}

#pragma once

#include <functional>
#include <vector>

#include "eventrow.h"
#include "route.h"
#include "skyattitude.h"
#include "windowoffsets.h"

namespace tavrend {

/// The rows, counted from 1, for which a file had data.
struct RowSpan {
    long long first = 0, last = 0;  ///< 0 for none
    void add(long long row) {
        if (first == 0) first = row;
        last = row;
    }
};

struct StepCounters {
    long long noSegment = 0;   ///< events without valid segment, properties or window
    long long noTime = 0;      ///< those that need an attitude
    long long noAttitude = 0;  ///< with a time for which there is none
    RowSpan withAttitude;
};

/// All but the first two are of events that have no position from some step on.
struct Counters {
    long long processed = 0, good = 0;
    long long problems = 0;
    long long nullTimes = 0;
    long long outOfRange = 0;
    long long noVelocity = 0;
    RowSpan withVelocity;
    std::vector<StepCounters> steps;  ///< by their lower system
};

/// What a step needs for its type.
struct StepSource {
    WindowOffsets xWindow, yWindow;
    SkyAttitude attitude{nullptr, nullptr};
};

/// Whether a system has columns of coordinates. Pixels that only have a number have none.
bool hasCoordinates(const TELDEF2& teldef, int system);

/// Takes events along a route, one by one.
class Conversion {
public:
    struct Options {
        bool startsExact = false;  ///< with the unrounded coordinates
        Randomization randomization;
        /// Gives random numbers from 0 to 1.
        std::function<double()> uniform;
    };

    /// steps holds a source for each step of the chain; velocity is the one that they use.
    Conversion(TELDEF2& teldef, const Route& route, const Options& options,
               std::vector<StepSource> steps, const satellitevelocity::SatelliteVelocity& velocity);

    /// Fills in the cells of all systems on the route but the first.
    void convert(EventRow& event, long long rowNumber);
    const Counters& counters() const { return counters_; }

private:
    coordchain::Position startPosition(const SystemCells& cells) const;
    coordchain::Position randomized(const coordchain::Position& position);
    coordchain::Position convertStep(int system, EventRow& event,
                                     const coordchain::Position& position);
    bool findConditions(int system, const EventRow& event);
    bool findWindow(int system, const SystemCells& cells);
    bool findAttitude(int system, const EventRow& event);
    coordchain::Position withinBounds(const COORDDEF& system, const coordchain::Position& position);
    void logStep(int system, const coordchain::Position& from, const coordchain::Position& to,
                 const SystemCells& cells) const;

    TELDEF2& teldef_;
    const Route route_;
    const Options options_;
    std::vector<StepSource> steps_;
    std::vector<coordchain::StepConditions> conditions_;
    const satellitevelocity::SatelliteVelocity& velocity_;
    const bool logsSteps_;
    Counters counters_;
    long long rowNumber_ = 0;
};

}  // namespace tavrend

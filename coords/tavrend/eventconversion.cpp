/*
 * Takes one event at a time along the route and leaves its position in the systems that it passes.
 * Conversion::convert starts from the cells of the first system, and after each step stores the
 * result, rounded and unrounded, in the cells of the system reached. Before a step is calculated,
 * findConditions fetches what its type depends on: segment, window offsets or attitude. A null
 * position stands for failure and is carried through the remaining steps, while counters keep the
 * reasons.
 */
#include "eventconversion.h"

#include <algorithm>

#include "libqorlog_1.0/report.h"

using coordchain::Position, coordchain::Way;
using qorlog::logDebug;

namespace tavrend {
namespace {

/// The pixel that holds a coordinate. The upper edge belongs to the last one.
int pixelOf(double coordinate, int last) {
    // Without this, a coordinate that arithmetic left just below an edge would fall into the lower
    // pixel: 4.499999995 becomes 5.000000005 and so pixel 5.
    constexpr double rounding = 1e-8;
    const double shifted = coordinate + 0.5 + rounding;
    const int whole = static_cast<int>(shifted);  // std::floor takes longer than a whole step
    // The cast cuts towards zero, which is one too high for negative fractions: -0.7 is shifted to
    // -0.19999999, cut to 0 and corrected to -1. With last = 1024, a coordinate of 1024.5 would
    // give 1025 and is held at 1024.
    return std::min(shifted < whole ? whole - 1 : whole, last);
}

// A null position only sets the marks; numbers of an earlier event stay in the cells behind them.
void store(const COORDDEF& system, const Position& position, SystemCells& cells) {
    const bool isNull = position.isNull();
    cells.xIsNull = cells.yIsNull = cells.exactXIsNull = cells.exactYIsNull = isNull;
    if (isNull) return;
    cells.exactX = position.x;
    cells.exactY = position.y;
    cells.x = pixelOf(position.x, system.last_x);
    cells.y = pixelOf(position.y, system.last_y);
}

}  // namespace

// The top system is tested first because it has no entry in trtypes or steps.
bool hasCoordinates(const TELDEF2& teldef, int system) {
    return system == std::ssize(teldef.steps) || teldef.trtypes[system] != trRawToDet ||
           teldef.steps[system].rawtodet.variant != 1;
}

// conditions_ takes its size from steps_, as the parameter has been moved from by then; this
// relies on steps_ being declared first. velocity is kept by reference and has to outlive the
// object.
Conversion::Conversion(TELDEF2& teldef, const Route& route, const Options& options,
                       std::vector<StepSource> steps,
                       const satellitevelocity::SatelliteVelocity& velocity)
    : teldef_(teldef),
      route_(route),
      options_(options),
      steps_(std::move(steps)),
      conditions_(steps_.size()),
      velocity_(velocity),
      logsSteps_(qorlog::get_debug()) {
    counters_.steps.resize(steps_.size());
}

void Conversion::convert(EventRow& event, long long rowNumber) {
    rowNumber_ = rowNumber;
    ++counters_.processed;
    counters_.nullTimes += event.timeIsNull;
    Position position = startPosition(event.systems[route_.start]);
    const int direction = route_.way() == Way::up ? 1 : -1;
    bool isGood = true;
    // A step has the number of its lower system: going up from 1 uses step 1, going down from 3
    // uses step 2. The loop goes on after a null position, because the remaining systems need
    // their null marks for this event.
    for (int system = route_.start; system != route_.stop;) {
        const Position from = position;
        const int step = direction > 0 ? system : system - 1;
        system += direction;
        position = convertStep(step, event, from);
        store(teldef_.systems[system], position, event.systems[system]);
        isGood &= !position.isNull();
        if (logsSteps_) logStep(system, from, position, event.systems[system]);
    }
    ++(isGood ? counters_.good : counters_.problems);
}

// Pixels that only have a number start from the system's first pixel. One null axis makes the
// whole position null.
Position Conversion::startPosition(const SystemCells& cells) const {
    const COORDDEF& system = teldef_.systems[route_.start];
    if (!hasCoordinates(teldef_, route_.start))
        return {static_cast<double>(system.first_x), static_cast<double>(system.first_y)};
    if (options_.startsExact)
        return cells.exactXIsNull || cells.exactYIsNull ? Position{}
                                                        : Position{cells.exactX, cells.exactY};
    if (cells.xIsNull || cells.yIsNull) return {};
    return {static_cast<double>(cells.x), static_cast<double>(cells.y)};
}

/// Null positions use up random numbers too, so that events don't depend on others' nulls.
Position Conversion::randomized(const Position& position) {
    const double width = options_.randomization.width;
    // With a width of 1 the shift lies between -0.5 and 0.5 on each axis.
    const double x = (options_.uniform() - 0.5) * width, y = (options_.uniform() - 0.5) * width;
    return {position.x + x, position.y + y};
}

Position Conversion::convertStep(int system, EventRow& event, const Position& position) {
    const bool isUp = route_.way() == Way::up;
    // The random shift goes into this step alone; the cells of the lower system keep the position
    // without it.
    const Position from =
        isUp && system == options_.randomization.system ? randomized(position) : position;
    if (from.isNull()) return {};
    const COORDDEF& low = teldef_.systems[system];
    if (!isUp && !hasCoordinates(teldef_, system))
        return {static_cast<double>(low.first_x), static_cast<double>(low.first_y)};
    if (!findConditions(system, event)) return {};
    const Position to =
        coordchain::convertStep(teldef_, system, route_.way(), conditions_[system], from);
    if (!to.isNull()) return withinBounds(isUp ? teldef_.systems[system + 1] : low, to);
    // A failed findWindow has counted its event and returned before this point, so no event is
    // counted twice for a step.
    if (teldef_.trtypes[system] == trRawToDet || teldef_.trtypes[system] == trMultiseg)
        ++counters_.steps[system].noSegment;
    return {};
}

bool Conversion::findConditions(int system, const EventRow& event) {
    const SystemCells& cells = event.systems[system];
    switch (teldef_.trtypes[system]) {
        case trRawToDet:
            conditions_[system].segment = teldef_.steps[system].rawtodet.single_segment
                                              ? teldef_.systems[system].first_segment
                                              : cells.segment;
            return true;
        case trMultiseg:
            return findWindow(system, cells);
        case trSkyAtt:
            return findAttitude(system, event);
        default:
            return true;
    }
}

bool Conversion::findWindow(int system, const SystemCells& cells) {
    const StepSource& source = steps_[system];
    coordchain::StepConditions& conditions = conditions_[system];
    conditions.properties = cells.properties.data();
    if (source.xWindow.find(cells.properties, conditions.xWindowOffset) &&
        source.yWindow.find(cells.properties, conditions.yWindowOffset))
        return true;
    ++counters_.steps[system].noSegment;
    return false;
}

bool Conversion::findAttitude(int system, const EventRow& event) {
    StepCounters& counters = counters_.steps[system];
    // Velocity plays a part only in the step to the top system. There, when an orbit is needed, an
    // event without a time lacks its velocity too and raises both counters.
    const bool needsOrbit = system == std::ssize(steps_) - 1 && velocity_.needsOrbit();
    if (event.timeIsNull) {
        ++counters.noTime;
        counters_.noVelocity += needsOrbit;
        return false;
    }
    coordchain::StepConditions& conditions = conditions_[system];
    const SkyAttitude::Found found = steps_[system].attitude.find(event.time, conditions);
    counters.noAttitude += found == SkyAttitude::Found::noAttitude;
    counters_.noVelocity += found == SkyAttitude::Found::noVelocity;
    if (found != SkyAttitude::Found::yes) return false;
    counters.withAttitude.add(rowNumber_);
    if (needsOrbit) counters_.withVelocity.add(rowNumber_);
    return true;
}

// The limits themselves are still inside. A position beyond them becomes null instead of being
// clipped to the edge.
Position Conversion::withinBounds(const COORDDEF& system, const Position& position) {
    const auto& [x, y] = position;
    if (x >= system.min_x && x <= system.max_x && y >= system.min_y && y <= system.max_y)
        return position;
    ++counters_.outOfRange;
    return {};
}

void Conversion::logStep(int system, const Position& from, const Position& to,
                         const SystemCells& cells) const {
    const int earlier = route_.way() == Way::up ? system - 1 : system + 1;
    logDebug() << "row=" << rowNumber_ << " " << teldef_.systems[earlier].name << " (" << from.x
               << ", " << from.y << ") --> " << teldef_.systems[system].name << " (" << to.x << ", "
               << to.y << ") --round-> (" << cells.x << " " << cells.y << ")" << std::endl;
}

}  // namespace tavrend

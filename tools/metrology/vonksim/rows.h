/// The rows of the outputs.
#pragma once

#include "run.h"
#include "simulation.h"

namespace vonksim {

/// What both cameras see from the start to the stop of the events.
void writeStreams(const Run& run, double interval, const Cameras& cameras,
                  const MotionModel& model);
/// Gives each event the RAW position that it has on the moved detector.
void moveEvents(const Unit& unit, const Detector& detector, const MotionModel& model);

}  // namespace vonksim

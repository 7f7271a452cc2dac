/// The simulation itself: from sources to events.
#pragma once

#include <functional>
#include <optional>
#include <span>

#include "channels.h"
#include "pileup.h"
#include "responses.h"
#include "telescope.h"
#include "variability.h"

namespace tarnelc {

struct Inputs {
    s_obs observation;
    s_mdb mdb;
    s_vig vignetting;
    s_psf psf;
    EnergyGrid energies;
    std::vector<double> area;  ///< cm^2, by energy
    Response response;
    std::optional<InternalBackground> background;
    std::vector<Source> sources;
    std::size_t listed = 0;  ///< how many of them, the first ones, the user has listed
    BurstTable bursts;
    TorusTemplates torus;
};

/// Receives events in the order of time, some at once.
using EventWriter = std::function<void(std::span<const Event>)>;

/// The parts in which the exposure is simulated. Without a length that the user chose they are such
/// that each has half a million events or less. Throws a Failure for too many.
std::vector<Slice> planExposures(const Inputs& inputs);

/// Throws a Failure.
void doWork(const Inputs& inputs, simulation::Random& random, const EventWriter& write, bool debug);

}  // namespace tarnelc

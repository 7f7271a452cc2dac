#pragma once

#include <string>

#include "plotter.h"

#pragma GCC visibility push(default)
namespace vkb {

/// Changes a panel as a command says: TITLE, XLABEL, YLABEL, LOG, LINEAR, RANGE, and LINE, STEPS or
/// POINTS for all its curves. False for any other command; throws std::runtime_error where it lacks
/// something.
bool restyle(Panel& panel, const std::string& command);

}  // namespace vkb
#pragma GCC visibility pop

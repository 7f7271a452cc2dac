#pragma once

#include <functional>

#include "engine.h"
#include "parameters.h"

/// What the C interfaces over the engine have in common.
namespace vuq {

/// The one engine of the process.
Engine& engine();

/// Makes a call and returns its status; report receives the error of a failed one.
int statusOf(const std::function<void()>& call,
             const std::function<void(const Error&)>& report = reportError);

}  // namespace vuq

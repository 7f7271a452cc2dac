#pragma once

#include <functional>
#include <string>

#include "engine.h"
#include "error.h"

/// What the C interfaces over the engine have in common.
namespace vuq {

/// The one engine of the process.
Engine& engine();

/// Writes an error through the installed hook.
void reportError(const Error& error);

/// Makes a call and returns its status; report receives the error of a failed one.
int statusOf(const std::function<void()>& call,
             const std::function<void(const Error&)>& report = reportError);

}  // namespace vuq

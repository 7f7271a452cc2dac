#pragma once

#include <memory>

#include "eventrow.h"
#include "parameters.h"
#include "windows.h"

namespace qmvflagpix {

/// Flags the events that lie in the time window of a pulse in the anti-coincidence detector. Both
/// files must be in the order of TIME.
std::unique_ptr<EventCheck> checkAntico(qorfits::FilePtr antico, const Par& par,
                                        const Windows& windows);

}  // namespace qmvflagpix

#pragma once

#include <memory>
#include <string>

#include "eventrow.h"

namespace qmvflagpix {

/// Flags the events outside the good times of a file. Each of its tables says in DETNAM whom it is
/// for: PIXEL is everybody, PIX07 pixel 7. Of several for the same the first one counts. Throws
/// when there is none.
std::unique_ptr<EventCheck> checkGoodTimes(const std::string& gtifile);

}  // namespace qmvflagpix

#pragma once

namespace qwt {

/// From chatter 2 on: how often each flag was raised since it was defined.
void tellFlags();

}  // namespace qwt

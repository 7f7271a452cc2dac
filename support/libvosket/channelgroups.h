/// Rows of the matrix between all channels and groups of them.
#pragma once

#include "vosket.h"

namespace vosket {

/// Fills the row's groups and matrix with the stretches of channels that begin above the threshold
/// and end before a value below it. False, with the row unfinished, for more than MAX_NGRP.
bool groupChannels(const double* values, int count, double threshold, long long firstChannel,
                   RMFMatrixRowVars& row);

/// Spreads the row's groups over all channels. False when they don't fit its cells or the channels.
bool spreadGroups(const RMFMatrixRowVars& row, long long firstChannel, double* values, long count);

}  // namespace vosket

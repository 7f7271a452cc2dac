#pragma once

namespace zwapprun {

/// 0, or the parameter library's status when the finalise callback could not save the parameter
/// file.
int parameterFileStatus();
/// 0, or 1 when the finalise callback could not give the outputs their names.
int outputStatus();

}  // namespace zwapprun

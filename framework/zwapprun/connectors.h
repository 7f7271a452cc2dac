#pragma once

/// 0, or the parameter library's status when the finalise callback could not save the parameter
/// file.
int parameterFileStatus();

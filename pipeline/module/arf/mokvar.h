/// Analysis modules that compute an effective-area file (ARF), as chain.h describes them.
///
/// Their events are the energy bins of a response matrix. A chain starts with a root, which creates
/// the file, and ends with a build module, which writes each bin's row; in between the others
/// multiply what they know into it, in any order.
#pragma once

#include "libqwt/chain.h"

#pragma GCC visibility push(default)

// CCD cameras
QWT_DECLARE_MODULE(QPWarfRoot)
QWT_DECLARE_MODULE(QPWcalcExposure)
QWT_DECLARE_MODULE(QPWarfBuild)

// Microcalorimeter
QWT_DECLARE_MODULE(ZHVarfRoot)
QWT_DECLARE_MODULE(ZHVcalcExposure)
QWT_DECLARE_MODULE(ZHVarfBuild)

// Mirror, for both
QWT_DECLARE_MODULE(VMQeffectiveArea)
QWT_DECLARE_MODULE(VMQthermalShield)

#pragma GCC visibility pop

#pragma once

#include "parameters.h"
#include "qorfits.h"

namespace qmvflagpix {

/// The delta times in seconds, -1 where their check is off.
struct Windows {
    double antdtpre = -1, antdtfol = -1, proxdt = -1, ctrecdt = -1;
    double cteldt = -1, cteldt2 = -1, zdqdt = -1, antshift = -1;
};

/// Takes them from the parameters, and from the delta-time file where these name it. The parameters
/// then take the values found.
Windows settleWindows(const Par& par, qorfits::FilePtr events);

}  // namespace qmvflagpix

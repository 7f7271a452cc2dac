#pragma once

#include <memory>
#include <string>
#include <vector>

#include "libtrasvfits/attitudefile.h"
#include "parameters.h"
#include "route.h"

namespace tavrend {

using AttitudePtr = std::unique_ptr<GENATTFILE, decltype(&closeGenAttFile)>;

/// Where a SKYATT step on the route has its rotation from.
struct AttitudeSource {
    std::string name;  ///< "" for a rotation that turns nothing, and for other steps
    AttitudePtr file{nullptr, &closeGenAttFile};
};

/// What has been done to the attitudes already, as their file tells.
struct EarlierCorrection {
    satellitevelocity::Aberration annual, orbital;
    bool followsun = false;
};

struct AttitudeChoice {
    bool isNeeded = false;                ///< the route has a SKYATT step
    std::vector<AttitudeSource> sources;  ///< one for each step of the chain
    EarlierCorrection earlier;            ///< of the attitudes for the highest system
};

/// Finds, and opens, the file for each step by the system that it says it leads to. Throws when a
/// step has none. telescope is the events' TELESCOP.
AttitudeChoice chooseAttitudes(const Params& par, const TELDEF2& teldef, const Route& route,
                               const std::string& telescope);

}  // namespace tavrend

#pragma once

#include <string>

#include "coordchain/chain.h"

namespace tavrend {

/// The part of a definition's chain that events are taken through.
struct Route {
    int start = 0, stop = 0;

    coordchain::Way way() const {
        return start < stop ? coordchain::Way::up : coordchain::Way::down;
    }
    int lowest() const { return start < stop ? start : stop; }
    int highest() const { return start < stop ? stop : start; }
};

/// Throws a message that lists the systems when a name is none of theirs.
Route findRoute(const TELDEF2& teldef, const std::string& startsys, const std::string& stopsys);
/// "DET->FOC", or with "<-" on the way down.
std::string stepName(const TELDEF2& teldef, const Route& route, int system);

/// Where positions are spread over their pixel, and how far.
struct Randomization {
    int system = -1;   ///< -1 for nowhere
    double width = 0;  ///< pixels of that system
};

/// randomize, randsys and randscalesys are the parameters' values.
Randomization findRandomization(const TELDEF2& teldef, const std::string& randomize,
                                const std::string& randsys, const std::string& randscalesys);

}  // namespace tavrend

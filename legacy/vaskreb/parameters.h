#pragma once

#include <array>
#include <string>

#include "levels.h"

namespace vaskreb {

enum class CutMode { histogram, linear, relative, logarithmic };

struct ColourParams {
    std::array<std::string, 3> files;  ///< red, green, blue
    std::string outfile;
    int base;
    CutMode mode;
    std::array<Cuts, 3> cuts;  ///< a negative one stands for the image's extreme
    int terminalChatter, logChatter;
    bool clobber;
};

/// Throws a Failure.
ColourParams getColourParams();

}  // namespace vaskreb

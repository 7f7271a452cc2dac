#pragma once

#include <array>
#include <stdexcept>
#include <string>

#include "levels.h"

namespace vaskreb {

/// The status is positive for one of CFITSIO's.
struct Failure : std::runtime_error {
    explicit Failure(const std::string& message, int error = -1)
        : std::runtime_error(message), status(error) {}
    int status;
};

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

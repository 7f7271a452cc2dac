/// How the simulators' steps fail.
#pragma once

#include <stdexcept>
#include <string>

#include "text/formatted.h"

namespace simulation {

/// The status stands in the last line that the program writes. The text is whole lines.
struct Failure : std::runtime_error {
    Failure(int code, const std::string& text) : std::runtime_error(text), status(code) {}
    int status;
};

/// For their texts.
using text::formatted;

}  // namespace simulation

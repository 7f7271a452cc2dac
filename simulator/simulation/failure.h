/// How the simulators' steps fail.
#pragma once

#include <stdexcept>
#include <string>

namespace simulation {

/// The status stands in the last line that the program writes. The text is whole lines.
struct Failure : std::runtime_error {
    Failure(int code, const std::string& text) : std::runtime_error(text), status(code) {}
    int status;
};

std::string formatted(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace simulation

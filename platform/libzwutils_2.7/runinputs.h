/// What the outputs of a run must spare.
#pragma once

#include <string>

namespace zwutils {

/// Throws std::runtime_error when the output would replace a file that the run has read, or that
/// a parameter names which isn't the output's own.
void requireNoInput(const std::string& output);
void forgetInputs();

/// Throws std::runtime_error for an output without a name.
void requireOutputName(const std::string& name);

}  // namespace zwutils

#pragma once

#include <optional>
#include <string>

namespace vuq {

/// Writes a question to the terminal and reads a line from standard input; nothing at its end.
std::optional<std::string> askOnTerminal(const std::string& question);

}  // namespace vuq

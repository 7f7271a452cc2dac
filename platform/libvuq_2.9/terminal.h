#pragma once

#include <optional>
#include <string>

namespace vuq {

/// Writes a question to the terminal and reads a line from standard input; nothing at its end.
std::optional<std::string> askOnTerminal(const std::string& question);

/// Opens /dev/null for those of the standard streams that the program was started without.
/// Otherwise its next file, perhaps an output, gets such a stream's number and, with it, messages.
void occupyStandardStreams();

}  // namespace vuq

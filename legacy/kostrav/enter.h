#pragma once

#include <string_view>

namespace kostrav {

/// Keeps the name of the routine that was called, as all of the library's routines do first.
void enter(std::string_view routine);

/// Writes the message and ends the process.
[[noreturn]] void stop(std::string_view message);

}  // namespace kostrav

#pragma once

#include <string>
#include <string_view>

namespace kostrav {

/// Keeps the name of the routine that was called, as all of the library's routines do first.
void enter(std::string_view routine);

/// A caller's name of a file or folder, which ends at its first blank.
std::string nameBeforeBlank(const char* text, int length);

/// Writes the message and ends the process.
[[noreturn]] void stop(std::string_view message);

}  // namespace kostrav

#pragma once

#include <string>

namespace qorfits {

/// Throws a std::runtime_error with the message.
[[noreturn]] void fail(const std::string& message);
/// Throws unless a CFITSIO status is 0. what says what was tried, on which file; the library's own
/// words follow.
void check(int status, const std::string& what);

}  // namespace qorfits

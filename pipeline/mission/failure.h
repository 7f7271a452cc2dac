/// How the library's own functions fail: with a message and a status, which the exported one
/// returns.
#pragma once

namespace pranzel {

struct Failed {
    int status;
};

/// Writes the message to standard error and throws.
[[noreturn, gnu::format(printf, 2, 3)]] void fail(int status, const char* format, ...);

}  // namespace pranzel

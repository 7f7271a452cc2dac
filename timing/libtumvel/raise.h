#pragma once

namespace tumvel {

/// Puts a failure on the error stack, sets the status and returns it. source names the part of the
/// library, as in "fits/qyftgext".
int raise(int* status, int code, const char* source, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

/// A failure without a status of its own.
inline constexpr int invalidValue = -1;

}  // namespace tumvel

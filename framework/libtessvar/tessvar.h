#pragma once

#include <csetjmp>

#include "readparam.h"

#pragma GCC visibility push(default)
extern "C" {

/// Where att_fatal returns to. A tool saves the point before its first parameter:
///
///     if (const int status = setjmp(*att_fatal_jump_buffer())) return status;
///
/// The saved point holds until that function returns. Objects with destructors must not live
/// between the two.
std::jmp_buf* att_fatal_jump_buffer();

/// Returns code from the saved point; without one it ends the process with a non-zero status.
[[noreturn]] void att_fatal(int code);
}
#pragma GCC visibility pop

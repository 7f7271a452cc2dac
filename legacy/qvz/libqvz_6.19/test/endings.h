#pragma once

#include <sys/wait.h>

/// For EXPECT_EXIT: the status tells of a failure. It may be that of an earlier one.
inline bool withFailure(int status) { return WIFEXITED(status) && WEXITSTATUS(status) != 0; }

#pragma once

#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace jyv {

/// Runs a program found on PATH with these words, unchanged by any shell, and waits for it. The
/// keys that interrupt it don't interrupt this process; what ends this process also ends it.
/// Returns its exit status; 127 when it can't be started.
int runProgram(std::vector<std::string> words);

}  // namespace jyv
#pragma GCC visibility pop

namespace jyv {

/// What this process was started with, behind its name.
std::vector<std::string> programArguments();

}  // namespace jyv

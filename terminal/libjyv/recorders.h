/// The log, which keeps the messages and commands of an interactive run.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace jyv {

/// Takes the place of a log that is open. A name without an extension gets ".log", an empty one
/// means "LOG.LOG". With a "+" before it, an existing file is continued; else the user is asked
/// whether to replace it. False means that no log is open now.
bool openLog(const std::string& name);
void closeLog();
bool isLogOpen();

}  // namespace jyv
#pragma GCC visibility pop

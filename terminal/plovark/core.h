#pragma once

namespace plovark {

/// Whether the last command failed.
bool isErrorPending();
void forgetError();

}  // namespace plovark

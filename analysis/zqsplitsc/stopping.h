#pragma once

namespace zqsplitsc {

/// From here on what asks the program to end, such as Ctrl-C or a batch system, only does so where
/// the run calls endIfAsked. So files that it made don't stay behind.
void deferSignals();
/// Throws when the run was asked to end.
void endIfAsked();

}  // namespace zqsplitsc

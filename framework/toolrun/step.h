#pragma once

#include <functional>

namespace toolrun {

/// Runs a step of a tool and logs what it throws, behind the label. After that no output takes its
/// place. beforeReport is called before the error is logged.
bool succeeds(
    const std::function<void()>& step, const char* label,
    const std::function<void()>& beforeReport = [] {});

}  // namespace toolrun

#pragma once

#include <exception>
#include <string>
#include <type_traits>

#include "vuq.h"

namespace trasvfits {

/// What the task returns, or failed when it throws. The message then goes to the parameter
/// library's error hook, which leads to the log of whichever frame runs the tool.
template <typename Task>
std::invoke_result_t<Task> attempt(std::invoke_result_t<Task> failed, Task task) {
    try {
        return task();
    } catch (const std::exception& failure) {
        vuq_msg_get_err_handler()((std::string(failure.what()) + "\n").c_str());
        return failed;
    }
}

}  // namespace trasvfits

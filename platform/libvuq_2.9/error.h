#pragma once

#include <stdexcept>
#include <string>

#include "vuq.h"

#pragma GCC visibility push(default)
namespace vuq {

/// A failure of the engine, with the status that callers of vuq.h get for it.
class Error : public std::runtime_error {
public:
    Error(VuqStatus code, const std::string& message) : std::runtime_error(message), status(code) {}
    const VuqStatus status;
};

}  // namespace vuq
#pragma GCC visibility pop

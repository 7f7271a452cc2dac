#pragma once

#include <stdexcept>
#include <string>

namespace vuq {

/// The kinds of failure; their numbers are the statuses of vuq.h.
enum class Fault {
    Internal = 1,
    NotOpen = 2,
    NoParameterFile = 3,
    BadParameterFile = 4,
    CannotWrite = 5,
    BadArgument = 6,
    TooLong = 7,
    NoSuchParameter = 20,
    WrongType = 30,
    NotInList = 33,
    BelowMinimum = 34,
    AboveMaximum = 35,
    NoAccess = 36,
    Undefined = 41,
    NoAnswer = 42,
};

class Error : public std::runtime_error {
public:
    Error(Fault kind, const std::string& message) : std::runtime_error(message), fault(kind) {}
    const Fault fault;
};

}  // namespace vuq

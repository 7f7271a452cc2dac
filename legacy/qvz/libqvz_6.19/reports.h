/// The library's messages, and the end of a run.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>

#include "text/formatted.h"

namespace qvz {

using Lines = std::initializer_list<std::string_view>;

void echo(Lines lines);
/// The message as an error, then what the FITS library says of the status.
void reportError(const std::string& message, int status);
/// The same for a message that is no error by itself.
void reportProblem(const std::string& message, int status);

/// Ends the program after the lines; its status tells of a failure.
[[noreturn]] void stop(Lines lines);
/// Ends it where the user wants that for problems with the input.
void stopIfWanted();

using text::formatted;
/// A number with so many decimals at the end of 20 characters.
std::string fixedText(double value, int decimals);
std::string integerText(long long value);

}  // namespace qvz

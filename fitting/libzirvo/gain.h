#pragma once

#include <string>

#include "parameter.h"

namespace zirvo {

/// A parameter of a gain by its source, empty for the first, and number; or null.
Parameter* findGainParameter(const std::string& source, int number);
/// The first number that no gain of the source's responses has.
int nextGainNumber(unsigned source);

}  // namespace zirvo

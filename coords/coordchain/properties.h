/// The events that a conversion is about, where it is one for all of them.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "libtrasvfits/teldef.h"

namespace coordchain {

/// Values of the properties that choose the transforms of MULTISEG steps, by name.
using Properties = std::map<std::string, int>;

/// values holds one for each of the step's properties, in their order.
Properties nameProperties(const TRMULTISEG& multiseg, const std::vector<int>& values);
/// The values of the step's properties, in their order: the given ones and the defaults of others.
/// The step need not have such a segment.
std::vector<int> chooseProperties(const TRMULTISEG& multiseg, const Properties& given);

}  // namespace coordchain

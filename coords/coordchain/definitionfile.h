/// Telescope definitions as the tools' parameters name them.
#pragma once

#include <memory>
#include <string>

#include "libtrasvfits/teldef.h"

namespace coordchain {

/// The value of the parameter teldeffile. Where that is QUIRN, it becomes the name of the
/// definition that the calibration database has for a telescope and an instrument.
std::string resolveDefinition(const std::string& value, const std::string& telescope,
                              const std::string& instrument);

using DefinitionPtr = std::unique_ptr<TELDEF2, decltype(&destroyTelDef2)>;
/// Null after a message.
DefinitionPtr readDefinition(const std::string& name);

/// The number of LOWEST, HIGHEST or a system's own name; negative for another name.
int findSystem(const TELDEF2& teldef, const std::string& name);
/// A line for messages with the names that it knows.
std::string validNames(const TELDEF2& teldef);

}  // namespace coordchain

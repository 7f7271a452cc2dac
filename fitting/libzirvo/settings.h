/// The engine's general settings, and its start.
#pragma once

#include <map>
#include <string>

#pragma GCC visibility push(default)
namespace zirvo {

/// Names of the tables that the models use; there are no others.
inline constexpr const char* abundanceTable = "asplund2009";
inline constexpr const char* crossSections = "morrison1983";

/// Texts by key, for model functions to look up.
extern std::map<std::string, std::string> modelStrings;
/// Processes by task.
extern const std::map<std::string, int> maxProcesses;

/// Registers all model components. Their descriptions are in $ZOVTAQ/refdata. Throws RedAlert
/// without ZOVTAQ, and YellowAlert when they can't be read.
void registerModels();

}  // namespace zirvo
#pragma GCC visibility pop

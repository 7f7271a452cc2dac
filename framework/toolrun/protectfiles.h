#pragma once

#include <string>
#include <vector>

/// Throws when an output would take the place of one of these files. Names may select an extension.
void protectFiles(const std::vector<std::string>& names, const std::string& output);

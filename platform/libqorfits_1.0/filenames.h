#pragma once

#include <string>

namespace qorfits {

/// The file that an input name stands for, without extension and filters.
std::string inputPath(const std::string& name);
/// True when the whole file so named is meant, stored as it is: no filter, no compression.
bool isPlainFile(const std::string& name);

/// Output names may start with "!", which allows to replace an old file, as the clobber setting
/// does.
std::string outputPath(const std::string& name);
/// Makes way for an output. An old file is removed only if that is allowed and no open file or
/// input has that name, a link included; else this throws.
void clearOutput(const std::string& name, const std::string& input = "");

}  // namespace qorfits

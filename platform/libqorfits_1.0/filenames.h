#pragma once

#include <string>

namespace qorfits {

/// The file that an input name stands for, without extension and filters.
std::string inputPath(const std::string& name);
/// True when the whole file so named is meant, stored as it is: no filter, no compression.
bool isPlainFile(const std::string& name);

/// True for two names of one existing file, links included.
bool isSameFile(const std::string& one, const std::string& other);

/// Output names may start with "!", which allows to replace an old file, as the clobber setting
/// does.
std::string outputPath(const std::string& name);
/// Throws unless an output may be written: an old file of that name must be allowed to go, and be
/// neither the input nor in use, by whatever name or link.
void checkOutput(const std::string& name, const std::string& input = "");

}  // namespace qorfits

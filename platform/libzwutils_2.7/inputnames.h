/// What the value of an input parameter stands for.
#pragma once

#include <string>
#include <vector>

#pragma GCC visibility push(default)

/// The file on disk that a name stands for, without extension and filters.
std::string inputPath(const std::string& name);
/// True when filters in a name leave out parts of the file, or change it.
bool isFiltered(const std::string& name);

/// "@name" stands for the names in the file so called, one a line; other texts for the names they
/// hold, separated by commas or blanks. Throws std::runtime_error for a list that can't be read.
std::vector<std::string> expandFileList(const std::string& value);

#pragma GCC visibility pop

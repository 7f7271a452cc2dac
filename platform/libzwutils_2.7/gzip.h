/// Files that gzip packs. Failures are std::runtime_errors that name the packed file.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace gzip {

bool isPacked(const std::string& path);
/// Throws also when the end of the packed file is missing.
void unpack(const std::string& packed, const std::string& plain);
void pack(const std::string& plain, const std::string& packed);

}  // namespace gzip
#pragma GCC visibility pop

#pragma once

#include <memory>
#include <string>

namespace zirvo {

/// What was read from a file holds this; as long as one does, no output replaces the file.
using UsedFile = std::shared_ptr<const std::string>;

UsedFile useFile(const std::string& path);
/// Whether anything holds this file, by whatever name.
bool isUsed(const std::string& path);

}  // namespace zirvo

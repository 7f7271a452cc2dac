#pragma once

#include <optional>

#include "korbimo.h"

namespace korbimo {

/// The BLANK to write for an integer image: the suggested one, else an unusual value, else any that
/// isn't used; nothing when there is none.
std::optional<int> chooseBlank(const PixelImage& image, const IntNode* used);

}  // namespace korbimo

#pragma once

#include <memory>
#include <string>

#include "pointing.h"

namespace drelvask {

using AlignPtr = std::unique_ptr<ALIGN, decltype(&destroyAlign)>;

/// The alignment of an alignment file or of a telescope definition's last step; of NONE or an empty
/// text, and of STANDARD, what readAlign has for them. Throws when there is none.
AlignPtr chooseAlignment(const std::string& name);

}  // namespace drelvask

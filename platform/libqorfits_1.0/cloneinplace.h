#pragma once

#include <string>

#include "libzwutils_2.7/outputs.h"
#include "qorfits.h"

#pragma GCC visibility push(default)
namespace qorfits {

/// As clone with room, for tools that edit in place: the output may be the input itself. mayReplace
/// is as for an OutputDraft.
void cloneInPlace(const std::string& input, const std::string& output, FilePtr* file,
                  bool mayReplace = zwutils::isClobberSet());

}  // namespace qorfits
#pragma GCC visibility pop

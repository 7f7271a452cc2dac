#pragma once

#include <fitsio.h>

#include <string>

#include "headercopy.h"

namespace qorfits {

/// Copies all HDUs of an open file, whose name is input, into a new one, and opens that for update
/// at the same HDU. Each header gets room for spare cards.
fitsfile* copyFile(fitsfile* source, const std::string& input, const std::string& output,
                   int spare);

}  // namespace qorfits

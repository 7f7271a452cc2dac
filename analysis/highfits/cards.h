#pragma once

#include <optional>

#include "fitsheader.h"

namespace highfits {

/// Null when there is none.
FitsCard* findCard(const FitsHeader& header, const char* keyword);

/// A string card's text. Null, without a message, when it is missing or no text.
const char* textOf(const FitsHeader& header, const char* keyword);
/// The same for a number, whole or not.
std::optional<double> numberOf(const FitsHeader& header, const char* keyword);

}  // namespace highfits

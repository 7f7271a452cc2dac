/// Looks into headers without a message.
#pragma once

#include <optional>

#include "fitsheader.h"

namespace highfits {

/// Null when there is none.
inline FitsCard* findCard(const FitsHeader& header, const char* keyword) {
    FitsCard* card = nullptr;
    ExistsKeyWord(&header, keyword, &card);
    return card;
}

/// Null when the keyword is missing, or no text.
inline const char* textOf(const FitsHeader& header, const char* keyword) {
    const FitsCard* card = findCard(header, keyword);
    return card && card->type == valueText ? card->value.text : nullptr;
}

/// The same for a number, whole or not.
inline std::optional<double> numberOf(const FitsHeader& header, const char* keyword) {
    const FitsCard* card = findCard(header, keyword);
    if (!card) return std::nullopt;
    switch (card->type) {
        case valueFloat:
        case valueFixedFloat:
            return card->value.real;
        case valueDouble:
        case valueFixedDouble:
            return card->value.number;
        case valueInteger:
            return static_cast<double>(card->value.whole);
        default:
            return std::nullopt;
    }
}

}  // namespace highfits

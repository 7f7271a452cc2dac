/// Looks into headers without a message.
#pragma once

#include <optional>
#include <string>

#include "fitsheader.h"

namespace highfits {

/// What each card of a header really is: callers' cards have no room for long texts.
struct WholeCard : FitsCard {
    std::string text;
};

/// The text of a card, which the caller may have changed.
inline std::string wholeText(const FitsCard& card) {
    const std::string& text = static_cast<const WholeCard&>(card).text;
    return text.substr(0, sizeof card.value.text - 1) == card.value.text ? text : card.value.text;
}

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

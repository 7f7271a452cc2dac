/*
 * Keeps a FITS header as a singly linked list of cards, and finds, reads, changes, adds, moves and
 * deletes them by keyword. newCard makes the cards, link splices them in and removeCard takes them
 * out, which keeps first, last and nCards right; MoveCards relinks a run by itself. nKeywords is
 * kept by the routines that insert or delete keyword cards, while comment and history cards count
 * in nCards only. A missing keyword is reported through Error and the caller goes on, whereas an
 * unknown value type or a lack of memory ends the program.
 */
#include "cards.h"

#include <cstring>
#include <new>

#include "cfaces/cfaces.h"
#include "reports/messages.h"

using highfits::findCard;

namespace {

// The size comes from the array's type, so the limit cannot drift from the field's declaration.
template <std::size_t size>
void setText(char (&field)[size], const char* text) {
    cfaces::toTerminated(text, field, size);
}

// The card must come from newCard, since the cast relies on the WholeCard around it. The string
// keeps the full text and the fixed field what callers see; highfits::wholeText compares the two
// to notice a field that a caller has changed.
void setCardText(FitsCard& card, const char* text) {
    static_cast<highfits::WholeCard&>(card).text = text;
    setText(card.value.text, text);
}

/// The card, or null after a message in the routine's name.
FitsCard* required(const FitsHeader* header, const char* keyword, const char* routine) {
    FitsCard* card = findCard(*header, keyword);
    if (!card) Error(routine, "Keyword `%s' not contained in header", keyword);
    return card;
}

// Callers use the result unchecked, because the program ends when there is no memory.
FitsCard* newCard(const char* keyword, ValueType type, const char* comment) {
    auto* card = new (std::nothrow) highfits::WholeCard{};
    if (!card) {
        Error("EmptyCard", "Unable to allocate memory for new card.");
        PrgExit(exitMemory);
    }
    setText(card->keyword, keyword);
    card->type = type;
    setText(card->comment, comment ? comment : "");
    return card;
}

// The pointer must fit the card's type: float, double, std::int64_t, unsigned char or a terminated
// string. Null stands for a default: 0 for numbers, 1 for a logical, a space for text.
void setValue(FitsCard& card, const void* value) {
    switch (card.type) {
        case valueFloat:
        case valueFixedFloat:
            card.value.real = value ? *static_cast<const float*>(value) : 0;
            break;
        case valueDouble:
        case valueFixedDouble:
            card.value.number = value ? *static_cast<const double*>(value) : 0;
            break;
        case valueInteger:
            card.value.whole = value ? *static_cast<const std::int64_t*>(value) : 0;
            break;
        case valueLogical:
            card.value.logical = value ? *static_cast<const unsigned char*>(value) != 0 : 1;
            break;
        case valueText:
            setCardText(card, value ? static_cast<const char*>(value) : " ");
            break;
        default:
            Error("InsertCard", "Unkown tag field detected");
            PrgExit(exitMiscellaneous);
    }
}

/// Behind the place, or first for a null one.
void link(FitsHeader& header, FitsCard* card, FitsCard* place) {
    FitsCard*& next = place ? place->next : header.first;
    card->next = next;
    next = card;
    // Null equals last only in an empty header, where the new card becomes both first and last. In
    // a filled one, a null place leaves last alone.
    if (header.last == place) header.last = card;
    ++header.nCards;
}

// Null for the first card. The card must be in this header, as the walk does not stop at the end
// of the list.
FitsCard* before(const FitsHeader& header, const FitsCard* card) {
    FitsCard* previous = nullptr;
    for (FitsCard* each = header.first; each != card; each = each->next) previous = each;
    return previous;
}

/// Takes out a card and deletes it.
void removeCard(FitsHeader& header, FitsCard* card) {
    FitsCard* previous = before(header, card);
    (previous ? previous->next : header.first) = card->next;
    if (header.last == card) header.last = previous;
    // nKeywords is left to the callers: DeleteCard and AddCard lower it, while DeleteComment takes
    // out cards that were not counted there.
    --header.nCards;
    // Deleting through the real type also destroys the string in WholeCard.
    delete static_cast<highfits::WholeCard*>(card);
}

/// Texts of one letter count as none.
void addLines(FitsHeader* header, const char* text, ValueType type) {
    if (!text || std::strlen(text) < 2) return AddComHis(header, " ", type);
    constexpr int cardText = 70;
    char** lines = nullptr;
    const int count = SplitLines(text, cardText + 1, &lines);
    for (int i = 0; i < count; ++i) AddComHis(header, lines[i], type);
}

}  // namespace

FitsHeader EmptyHeader() { return {}; }

// Case matters, and the first of several equal keywords wins. The card pointer may be null when
// only the answer is wanted.
int ExistsKeyWord(const FitsHeader* header, const char* keyword, FitsCard** card) {
    FitsCard* found = header->first;
    while (found && std::strcmp(found->keyword, keyword) != 0) found = found->next;
    if (card) *card = found;
    return found != nullptr;
}

// A 0 can mean false, a missing keyword or a wrong type; only the message tells which.
int GetLVal(const FitsHeader* header, const char* keyword) {
    const FitsCard* card = required(header, keyword, "GetLVal");
    if (card && card->type == valueLogical) return card->value.logical;
    if (card) Error("GetLVal", "Value of Keyword `%s' is not of type `logical'", keyword);
    return 0;
}

// The text lies in the card, so the pointer is good only until the card is deleted.
const char* GetSVal(const FitsHeader* header, const char* keyword) {
    const FitsCard* card = required(header, keyword, "GetSVal");
    if (card && card->type == valueText) return card->value.text;
    if (card) Error("GetSVal", "Value of Keyword `%s' is not of type `string'", keyword);
    return nullptr;
}

std::int64_t GetJVal(const FitsHeader* header, const char* keyword) {
    const FitsCard* card = required(header, keyword, "GetJVal");
    if (card && card->type == valueInteger) return card->value.whole;
    if (card) Error("GetJVal", "Value of Keyword `%s' is not of type `integer'", keyword);
    return 0;
}

// Takes real numbers of either width, but reports a whole one and returns 0; highfits::numberOf
// accepts those too.
double GetDVal(const FitsHeader* header, const char* keyword) {
    const FitsCard* card = required(header, keyword, "GetDVal");
    if (!card) return 0;
    if (card->type == valueFloat || card->type == valueFixedFloat) return card->value.real;
    if (card->type == valueDouble || card->type == valueFixedDouble) return card->value.number;
    Error("GetDVal", "Value of Keyword `%s' is not of type `floating ", keyword);
    return 0;
}

const char* GetComment(const FitsHeader* header, const char* keyword) {
    const FitsCard* card = required(header, keyword, "GetComment");
    return card ? card->comment : nullptr;
}

void SetLVal(FitsHeader* header, const char* keyword, int value) {
    FitsCard* card = required(header, keyword, "SetLVal");
    if (!card) return;
    card->type = valueLogical;
    card->value.logical = value != 0;
}

void SetSVal(FitsHeader* header, const char* keyword, const char* value) {
    FitsCard* card = required(header, keyword, "SetSVal");
    if (!card) return;
    card->type = valueText;
    setCardText(*card, value);
}

void SetJVal(FitsHeader* header, const char* keyword, std::int64_t value) {
    FitsCard* card = required(header, keyword, "SetJVal");
    if (!card) return;
    card->type = valueInteger;
    card->value.whole = value;
}

// The type changes with the value: a float or fixed card becomes valueDouble.
void SetDVal(FitsHeader* header, const char* keyword, double value) {
    FitsCard* card = required(header, keyword, "SetDVal");
    if (!card) return;
    card->type = valueDouble;
    card->value.number = value;
}

// Null keeps the old comment, and an empty one is stored as a space.
void SetComment(FitsHeader* header, const char* keyword, const char* comment) {
    FitsCard* card = required(header, keyword, "SetComment");
    if (card && comment) setText(card->comment, *comment ? comment : " ");
}

void InsertCard(FitsHeader* header, const char* afterKeyword, const char* keyword, ValueType type,
                const void* value, const char* comment) {
    FitsCard* place = header->last;
    // A null afterKeyword appends. A missing one is reported before a card is made, so there is
    // nothing to free.
    if (afterKeyword && !(place = required(header, afterKeyword, "InsertCard"))) return;
    FitsCard* card = newCard(keyword, type, comment);
    setValue(*card, value);
    link(*header, card, place);
    ++header->nKeywords;
}

void AddCard(FitsHeader* header, const char* keyword, ValueType type, const void* value,
             const char* comment) {
    // The old card goes last: value or comment may lie in it.
    FitsCard* old = findCard(*header, keyword);
    InsertCard(header, nullptr, keyword, type, value, comment);
    if (!old) return;
    removeCard(*header, old);
    // InsertCard has counted the new card, so 12 keywords become 13 and then 12 again. The new
    // card stands at the end, not in the old one's place.
    --header->nKeywords;
}

void DeleteCard(FitsHeader* header, const char* keyword) {
    FitsCard* card = required(header, keyword, "DeleteCard");
    if (!card) return;
    removeCard(*header, card);
    --header->nKeywords;
}

// The text goes into the comment field under a blank keyword, and the value is not set.
void AddComHis(FitsHeader* header, const char* text, ValueType type) {
    link(*header, newCard(" ", type, *text ? text : " "), header->last);
}

void AddComment(FitsHeader* header, const char* text) { addLines(header, text, valueComment); }
void AddHistory(FitsHeader* header, const char* text) { addLines(header, text, valueHistory); }

// Takes out the run of comment cards right behind the keyword's card, up to the first card of
// another type. The card itself stays.
void DeleteComment(FitsHeader* header, const char* keyword) {
    FitsCard* card = required(header, keyword, "DeleteComment");
    while (card && card->next && card->next->type == valueComment) removeCard(*header, card->next);
}

void MoveCards(FitsHeader* header, const char* firstKeyword, const char* lastKeyword,
               const char* afterKeyword) {
    if (!firstKeyword) return;
    FitsCard* first = required(header, firstKeyword, "MoveCards");
    if (!first) return;
    FitsCard* last = lastKeyword ? required(header, lastKeyword, "MoveCards") : header->last;
    if (!last) return;
    FitsCard* place = afterKeyword ? required(header, afterKeyword, "MoveCards") : header->last;
    if (!place || place == last) return;
    // This also checks the order: meeting the end of the list first means that last stands before
    // first. A place inside the run would close the list into a ring.
    for (const FitsCard* card = first; card != last; card = card->next)
        if (!card || card == place) return;

    // In A B C D, moving B to C behind D links A to D and D to B, and makes C the last card: A D B
    // C.
    FitsCard* previous = before(*header, first);
    (previous ? previous->next : header->first) = last->next;
    if (header->last == last) header->last = previous;
    // The run must be cut out by now: if place is the card just before it, place->next would
    // otherwise still point at first, and last would lead back to it.
    last->next = place->next;
    place->next = first;
    if (header->last == place) header->last = last;
}

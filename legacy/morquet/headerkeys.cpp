/*
 * Writes typed keywords and history cards to a FITS header through CFITSIO. The updating methods
 * first try to modify a card and add it only if it is missing, which modify reports after clearing
 * that one error. Other errors stay in the shared status, and CFITSIO calls then do nothing.
 */
#include "headerkeys.h"

#include "fitscalls/fitscalls.h"

namespace morquet {

// For example, RESERVE and 3 give RESERVE3.
std::string numbered(const std::string& root, int number) { return root + std::to_string(number); }

/// False when the keyword is missing.
bool HeaderWriter::modify(const HeaderKey& key, const std::string& comment) const {
    // Answers true after a failure, so that callers do not go on to add the key.
    if (hasFailed()) return true;
    const fitscalls::Quiet quiet;
    const char* const name = key.name.c_str();
    if (const int* whole = std::get_if<int>(&key.value))
        fits_modify_key_lng(file_, name, *whole, comment.c_str(), status_);
    else if (const float* real = std::get_if<float>(&key.value))
        fits_modify_key_fixflt(file_, name, *real, decimals_, comment.c_str(), status_);
    else
        fits_modify_key_str(file_, name, std::get<std::string>(key.value).c_str(), comment.c_str(),
                            status_);
    // Only a missing keyword is cleared, because the add that follows would do nothing with an
    // error pending.
    if (*status_ != KEY_NO_EXIST) return true;
    *status_ = 0;
    return false;
}

// Appends without looking for an existing card, so a keyword already present would appear twice.
void HeaderWriter::add(const HeaderKey& key) const {
    const char *const name = key.name.c_str(), *const comment = key.comment.c_str();
    if (const int* whole = std::get_if<int>(&key.value))
        fits_write_key_lng(file_, name, *whole, comment, status_);
    else if (const float* real = std::get_if<float>(&key.value))
        fits_write_key_fixflt(file_, name, *real, decimals_, comment, status_);
    else
        fits_write_key_str(file_, name, std::get<std::string>(key.value).c_str(), comment, status_);
}

void HeaderWriter::update(const std::vector<HeaderKey>& keys) const {
    for (const HeaderKey& key : keys)
        if (!modify(key, key.comment)) add(key);
}

void HeaderWriter::updateValues(const std::vector<HeaderKey>& keys) const {
    // CFITSIO takes "&" as an order to keep the existing comment. The key's own comment is used
    // only if the card is new.
    for (const HeaderKey& key : keys)
        if (!modify(key, "&")) add(key);
}

void HeaderWriter::updateText(const std::string& name, const std::string& text) const {
    fitscalls::updateText(file_, name.c_str(), text.c_str(), "", status_);
}

void HeaderWriter::fillReserve(const std::vector<int>& reserves, const std::string& text) const {
    if (hasFailed()) return;
    // Eleven letters, so that the card's text begins where that of the history does.
    constexpr std::size_t cardLength = 80;
    // Leaves 69 characters of the text, as 11 of the 80 go to the prefix.
    const std::string card = ("HISTORY    " + text).substr(0, cardLength);
    for (const int reserve : reserves) {
        const fitscalls::Quiet quiet;
        fits_modify_card(file_, numbered("RESERVE", reserve).c_str(), card.c_str(), status_);
        // Ends at the first reserve that was replaced, and at any other error; only a missing one
        // leads on to the next.
        if (*status_ != KEY_NO_EXIST) return;
        *status_ = 0;
    }
    // With no reserve left, the same shortened text is appended, without the prefix that CFITSIO
    // writes itself.
    addHistory(card.substr(11));
}

void HeaderWriter::addHistory(const std::string& text) const {
    fits_write_history(file_, text.c_str(), status_);
}

void HeaderWriter::remove(const std::vector<std::string>& names) const {
    if (hasFailed()) return;
    for (const std::string& name : names) {
        const fitscalls::Quiet quiet;
        fits_delete_key(file_, name.c_str(), status_);
        // A name that is already absent counts as removed, and the remaining names are still
        // handled.
        if (*status_ == KEY_NO_EXIST) *status_ = 0;
    }
}

}  // namespace morquet

/*
 * Walks the HISTORY cards of the current header and appends their texts to the caller's
 * fixed-width lines, counting on from count, so that one call per header collects them all.
 */
#include <fitsio.h>

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "cfaces/cfaces.h"
#include "headers.h"

namespace {

/// The text of the next HISTORY card; false when there is none.
bool nextHistory(fitsfile* file, char (&card)[FLEN_CARD], int* status) {
    char name[] = "HISTORY";
    char* names[] = {name};
    fits_find_nextkey(file, names, 1, nullptr, 0, card, status);
    return *status == 0;
}

}  // namespace

void fcrhky_(const int* unit, const int* maximum, int* count, char* lines, int* status,
             int lineLength) {
    if (*status || *maximum < 1) return;
    constexpr std::size_t textStart = 8;
    fitsfile* file = CUnit2FITS(*unit);
    const auto setLine = [&](int line, std::string_view text) {
        cfaces::toPadded(text, lines + std::ptrdiff_t{line} * lineLength, lineLength);
    };
    char card[FLEN_CARD] = "";
    fits_write_errmark();
    // Searching goes on from the current card, so this returns to the header's top.
    fits_read_record(file, 0, card, status);
    while (nextHistory(file, card, status)) {
        // Asked only once another card is found, so exactly maximum cards fit without the note.
        if (*count >= *maximum) {
            setLine(*maximum - 1, "  [...more... See input files]");
            break;
        }
        const std::string_view text = card;
        setLine((*count)++, text.substr(std::min(textStart, text.size())));
    }
    // Running out of cards is the normal end; its message goes with the mark.
    if (*status == KEY_NO_EXIST) *status = 0;
    if (*status == 0) fits_clear_errmark();
}

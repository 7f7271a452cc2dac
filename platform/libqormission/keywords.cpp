#include <stdexcept>

#include "qormission.h"

namespace {
/// What says something of the observation. CFITSIO's other classes are about the HDU's own layout
/// and columns, its name and checksums, or are commentary; DATE and CREATOR are about the file.
bool describesObservation(const std::string& name, char* card) {
    const int keyClass = fits_get_keyclass(card);
    return (keyClass == TYP_REFSYS_KEY || keyClass == TYP_USER_KEY) && name != "DATE" &&
           name != "CREATOR";
}

/// A text may go on over several cards.
void copyText(fitsfile* from, fitsfile* to, const char* name, int& status) {
    char *value = nullptr, comment[FLEN_COMMENT];
    fits_read_key_longstr(from, name, &value, comment, &status);
    // The function for long texts deletes a keyword that is to become empty.
    const auto update = status == 0 && *value ? fits_update_key_longstr : fits_update_key_str;
    update(to, name, value, comment, &status);
    fits_free_memory(value, &status);
}
}  // namespace

void qormission::keyword::copyAllKeywords(qorfits::FilePtr from, qorfits::FilePtr to, int) {
    fitsfile *const source = qorfits::cfitsio(from), *const target = qorfits::cfitsio(to);
    int status = 0, count = 0;
    fits_get_hdrspace(source, &count, nullptr, &status);
    for (int i = 1; i <= count && status == 0; ++i) {
        char card[FLEN_CARD], name[FLEN_KEYWORD], value[FLEN_VALUE];
        int length = 0;
        fits_read_record(source, i, card, &status);
        fits_get_keyname(card, name, &length, &status);
        fits_parse_value(card, value, nullptr, &status);
        if (status || !describesObservation(name, card)) continue;
        if (value[0] == '\'')
            copyText(source, target, name, status);
        else
            fits_update_card(target, name, card, &status);
    }
    if (status == 0) return;
    char reason[FLEN_STATUS];
    fits_get_errstatus(status, reason);
    throw std::runtime_error("can't copy the keywords of " + qorfits::fileName(from) + " to " +
                             qorfits::fileName(to) + ": " + reason);
}

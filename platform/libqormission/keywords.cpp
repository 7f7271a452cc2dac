#include <stdexcept>

#include "fitscalls/fitscalls.h"
#include "qormission.h"

namespace {
/// What says something of the observation. CFITSIO's other classes are about the HDU's own layout
/// and columns, its name and checksums, or are commentary; DATE and CREATOR are about the file.
bool describesObservation(const std::string& name, char* card) {
    const int keyClass = fits_get_keyclass(card);
    return (keyClass == TYP_REFSYS_KEY || keyClass == TYP_USER_KEY) && name != "DATE" &&
           name != "CREATOR";
}
}  // namespace

void qormission::keyword::copyAllKeywords(qorfits::FilePtr from, qorfits::FilePtr to, int) {
    fitsfile *const source = qorfits::cfitsio(from), *const target = qorfits::cfitsio(to);
    int status = 0, count = 0;
    fits_get_hdrspace(source, &count, nullptr, &status);
    for (int i = 1; i <= count && status == 0; ++i) {
        char card[FLEN_CARD], name[FLEN_KEYWORD];
        int length = 0;
        fits_read_record(source, i, card, &status);
        fits_get_keyname(card, name, &length, &status);
        if (status == 0 && describesObservation(name, card))
            fitscalls::copyKey(source, name, target, name, &status);
    }
    if (status == 0) return;
    char reason[FLEN_STATUS];
    fits_get_errstatus(status, reason);
    throw std::runtime_error("can't copy the keywords of " + qorfits::fileName(from) + " to " +
                             qorfits::fileName(to) + ": " + reason);
}

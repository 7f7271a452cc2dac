/*
 * Reads a keyword that stands in the header whole or in two parts. A whole one wins, and for text
 * its value is passed on as the header has it. Otherwise both parts must be there; xftgkys_ then
 * lets xftgkyd_ find the sum, the comment and the status, and turns the sum into text.
 */
#include "splitkeywords.h"

#include <fitsio.h>

#include <algorithm>
#include <optional>
#include <string>

#include "cfaces/cfaces.h"
#include "editdescriptors/editdescriptors.h"
#include "libzwutils_2.7/zwutils.h"

namespace {

struct WholeKeyword {
    std::string value, comment;
};

/// Nothing when the header doesn't hold it in this form.
std::optional<WholeKeyword> findWhole(fitsfile* file, const std::string& name) {
    char value[FLEN_VALUE] = "", comment[FLEN_COMMENT] = "";
    int status = 0;
    // A missing keyword is an ordinary case here, so the messages it leaves on the CFITSIO stack
    // are dropped back to this mark.
    fits_write_errmark();
    fits_read_key(file, TSTRING, name.c_str(), value, comment, &status);
    fits_clear_errmark();
    if (status == KEY_NO_EXIST) return std::nullopt;
    return WholeKeyword{value, comment};
}

// Names have at most eight letters, so the eighth gives way: MJDREF becomes MJDREFI, but TIMEZERO
// becomes TIMEZERI.
struct Parts {
    std::string whole, fraction;
    explicit Parts(const std::string& name)
        : whole(name.substr(0, 7) + "I"), fraction(name.substr(0, 7) + "F") {}
};

std::string toText(double value) {
    const std::string text = editdescriptors::write("(G40.17)", {value}).value_or("");
    // The number stands at the right of 40 columns. For an empty or blank text the search gives
    // npos, and substr would throw without the minimum.
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
}

}  // namespace

void xftgkyd_(const int* unit, const char* name, double* value, char* comment, int* status,
              int nameLength, int commentLength) {
    if (*status) return;
    fitsfile* file = CUnit2FITS(*unit);
    const std::string keyword = cfaces::fromPadded(name, nameLength);
    const auto whole = findWhole(file, keyword);
    const Parts parts(keyword);
    // The comment is written before the parts are looked for, so it names them even if status then
    // tells that the keyword is missing.
    cfaces::toPadded(
        whole ? whole->comment : "Derived from " + parts.whole + " and " + parts.fraction, comment,
        commentLength);
    // One part alone doesn't count here.
    if (!whole && !(findWhole(file, parts.whole) && findWhole(file, parts.fraction)))
        *status = KEY_NO_EXIST;
    else
        *value = ZWget_frac_time(file, keyword.c_str(), status);
}

void xftgkys_(const int* unit, const char* name, char* value, char* comment, int* status,
              int nameLength, int valueLength, int commentLength) {
    if (*status) return;
    const auto whole = findWhole(CUnit2FITS(*unit), cfaces::fromPadded(name, nameLength));
    if (whole) {
        cfaces::toPadded(whole->value, value, valueLength);
        cfaces::toPadded(whole->comment, comment, commentLength);
        return;
    }
    double sum = 0;
    xftgkyd_(unit, name, &sum, comment, status, nameLength, commentLength);
    // On failure the caller's value stays untouched.
    if (*status == 0) cfaces::toPadded(toText(sum), value, valueLength);
}

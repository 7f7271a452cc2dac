/*
 * Splits the extension off a file name, for zero-terminated and for padded texts. The padded form
 * converts its arguments, leaves parsing and status to c_fcpars, and complains about missing room
 * only when that succeeded.
 */
#include "filenames/filenames.h"

#include <fitsio.h>

#include <algorithm>
#include <cstring>
#include <string>

#include "cfaces/cfaces.h"
#include "cquvels.h"

int c_fcpars(const char* name, char* copy, int* extension, int* status) {
    if (!status) return 1;
    if (*status) return *status;
    if (!name || !copy || !extension) {
        c_fcerr("Function c_fcpars called with null pointer.");
        return *status = 1;
    }
    std::strcpy(copy, name);
    *extension = -99;
    const auto report = [&](const std::exception&) {
        c_fcerr(("could not parse the input filename: (c_fcpars)" + std::string(name)).c_str());
    };
    // When parsing throws, the assignment isn't reached and the -99 from above stays.
    cfaces::guarded(
        status, [&] { *extension = quvels::parseFileName(name).extension.value_or(-99); }, report);
    return *status;
}

void fcpars_(const char* name, char* copy, int* extension, int* status, int nameLength,
             int copyRoom) {
    // Four zero bytes are how a caller of padded texts gives a null pointer.
    const bool isNull = nameLength >= 4 && std::all_of(name, name + 4, [](char c) { return !c; });
    const std::string given = cfaces::fromPadded(name, nameLength);
    std::string whole(given.size() + 1, '\0');
    // A status that is already set counts as fitting, so copy stays untouched and no message about
    // room follows.
    const bool fits = *status != 0 || cfaces::toPadded(given, copy, copyRoom);
    if (c_fcpars(isNull ? nullptr : given.c_str(), whole.data(), extension, status) || fits) return;
    c_fcerr(("There isn't enough room for the filename " + given).c_str());
    *status = URL_PARSE_ERROR;
}

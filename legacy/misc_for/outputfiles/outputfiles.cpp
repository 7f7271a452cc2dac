/*
 * Decides whether a new file may take an old one's place, and then opens or creates it. mayReplace
 * joins the two permissions, the mark in the name and the parameter. faopen_ deletes the old file
 * itself before it opens the new one, while ffinit_ leaves the replacing to the FITS library by a
 * "!" in the name.
 */
#include "outputfiles.h"

#include <fitsio.h>

#include <filesystem>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "libjyv/messages.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/zwutils.h"
#include "paths/paths.h"

namespace {

/// Many tools have no such parameter, which is no error.
bool clobberParameter() try { return vuq::queryBool("clobber"); } catch (const vuq::Error&) {
    return false;
}

bool takeMark(std::string& name) {
    const bool isMarked = name.starts_with('!');
    if (isMarked) name.erase(0, 1);
    return isMarked;
}

int removeFile(const std::string& name) {
    if (zovtaq_clobberfile(("!" + name).c_str()) == 0) return 0;
    std::error_code ignored;
    // After a failed deletion, a regular file that is still there gives 3, and anything else 2.
    return std::filesystem::is_regular_file(name, ignored) ? 3 : 2;
}

}  // namespace

// The mark is looked for first, so that it leaves the name in either case; with a mark the
// parameter isn't asked for.
bool quvels::mayReplace(std::string& name) { return takeMark(name) || clobberParameter(); }

void faopen_(const int* unit, char* name, const int* mode, const int* recordLength, int* status,
             int nameLength) {
    if (*status) return;
    constexpr int oldFile = 1;
    std::string file = cfaces::fromPadded(name, nameLength);
    if (*mode == oldFile)
        takeMark(file);
    else if (quvels::mayReplace(file))
        *status = removeFile(file);
    // faopnw_ gets the caller's text, so the name must be back in it without the mark.
    cfaces::toPadded(file, name, nameLength);
    faopnw_(unit, name, mode, recordLength, status, nameLength);
}

void ffinit_(int* unit, char* name, int* status, int nameLength) {
    if (*status) return;
    std::string file = cfaces::fromPadded(name, nameLength);
    const bool isReplacing = quvels::mayReplace(file);
    cfaces::toPadded(file, name, nameLength);
    if (isReplacing) file.insert(file.begin(), '!');
    if (file.size() >= FLEN_FILENAME) {
        jyv::error("The name is too long for a FITS file: " + file);
        *status = FILE_NOT_CREATED;
        return;
    }
    fitscalls::createUnit(*unit, file, status);
}

void clobber_(const char* name, int* status, int nameLength) {
    if (*status == 0) *status = removeFile(cfaces::fromPadded(name, nameLength));
}

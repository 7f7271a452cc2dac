/*
 * Opens a file on a Fortran unit and looks through its extensions for wanted values of HDUCLAS1.
 * mvext_ notes what it finds in the caller's arrays by way of Texts, and leaves the file at the
 * first match or closes it.
 */
#include <fitsio.h>

#include <algorithm>
#include <cstddef>
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "fitsunits/fitsunits.h"
#include "qvzcol.h"

namespace {

/// Blank when the header doesn't have it.
std::string readText(fitsfile* file, const char* keyword) {
    return fitscalls::readKey<std::string>(file, keyword).value_or("");
}

/// Texts of one length that follow each other.
struct Texts {
    char* first;
    int length;
    // place counts from 0, and the array needs room for place + 1 texts.
    void set(int place, const std::string& text) const {
        cfaces::toPadded(text, first + std::ptrdiff_t{place} * length, length);
    }
};

}  // namespace

void mvext_(const int* mode, const char* file, const int* unit, const int* classCount,
            const char* classes, const int* maximum, int* extensions, char* foundClasses,
            char* names, char* versions, char* name, int* status, const int*, int fileLength,
            int classLength, int foundClassLength, int namesLength, int versionLength,
            int nameLength) {
    std::vector<std::string> wanted;
    for (int i = 0; i < *classCount; ++i)
        wanted.push_back(
            cfaces::fromPadded(classes + std::ptrdiff_t{i} * classLength, classLength));
    int found = 0;
    *status = 0;
    qvz::openOnUnit(*unit, cfaces::fromPadded(file, fileLength), *mode, status);
    if (*status) return;
    fitsfile* open = CUnit2FITS(*unit);
    // Extensions count from 1 and leave out the primary HDU, so extension 1 is HDU 2. The test of
    // found keeps the caller's arrays to maximum entries.
    for (int extension = 1; found < *maximum && fitscalls::moveTo(open, extension + 1, status);
         ++extension) {
        const std::string kind = readText(open, "HDUCLAS1");
        if (!std::ranges::count(wanted, kind)) continue;
        extensions[found] = extension;
        Texts{foundClasses, foundClassLength}.set(found, kind);
        Texts{names, namesLength}.set(found, readText(open, "EXTNAME"));
        Texts{versions, versionLength}.set(found++, readText(open, "HDUVERS1"));
    }
    // The search has gone on beyond the first match, so the file is moved back.
    if (found > 0) fits_movabs_hdu(open, extensions[0] + 1, nullptr, status);
    if (found > 0 && *status == 0) return Texts{name, nameLength}.set(0, readText(open, "EXTNAME"));
    // A status of its own keeps the result of closing out of the caller's, which becomes 1 at
    // least.
    int number = *unit, closing = 0;
    ftclos_(&number, &closing);
    *status = std::max(*status, 1);
}

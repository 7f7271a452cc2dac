/*
 * Looks up HDUs by EXTNAME or HDUNAME and remembers both for each HDU that it has passed. names_
 * grows in file order without gaps, HDU n at index n - 1, so a later search moves the file only
 * beyond what is already known.
 */
#include "hdunames.h"

#include "fitscalls/fitscalls.h"

namespace qorfits {
namespace {

void readName(fitsfile* fits, const char* key, char* name) {
    int status = 0;
    // A status of its own keeps a missing keyword from ending the search; it just gives an empty
    // name.
    if (fits_read_key_str(fits, key, name, nullptr, &status)) *name = '\0';
}

/// As CFITSIO compares them. A missing name is like no other.
bool isSame(const char* name, const std::string& other) {
    int matches = 0, isExact = 0;
    fits_compare_str(const_cast<char*>(name), const_cast<char*>(other.c_str()), CASEINSEN, &matches,
                     &isExact);
    return *name != '\0' && isExact;
}

}  // namespace

int HduNames::find(fitsfile* fits, const std::string& name, int* status) {
    for (int number = 2; readUpTo(fits, number, status); ++number)
        if (isCalled(fits, number, name, status)) return number;
    // The loop ends at a hit, at the file's end or with an error. After an error isCalled()
    // returns false, so the result is 0.
    return isCalled(fits, 1, name, status) ? 1 : 0;
}

bool HduNames::isCalled(fitsfile* fits, int number, const std::string& name, int* status) {
    if (!readUpTo(fits, number, status)) return false;
    const Names& names = names_[number - 1];
    return isSame(names.extname, name) || isSame(names.hduname, name);
}

bool HduNames::readUpTo(fitsfile* fits, int number, int* status) {
    const fitscalls::Quiet quiet;
    while (*status == 0 && static_cast<int>(names_.size()) < number) {
        const int next = static_cast<int>(names_.size()) + 1;
        if (!fitscalls::moveTo(fits, next, status)) return false;
        Names& names = names_.emplace_back();
        readName(fits, "EXTNAME", names.extname);
        readName(fits, "HDUNAME", names.hduname);
    }
    return *status == 0;
}

}  // namespace qorfits

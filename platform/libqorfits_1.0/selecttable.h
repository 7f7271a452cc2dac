/// Which of a file's tables a program works with: the one that the file's name selects, as in
/// "gain.fits[2]", or else a usual one.
#pragma once

#include <stdexcept>
#include <string>

#include "qorfits.h"

namespace qorfits {

/// The number of the HDU at which a file is; that of the primary one is 1.
inline int hduNumber(qorfits::FilePtr file) {
    int number = 0;
    return fits_get_hdu_num(qorfits::cfitsioForKeywords(file), &number);
}

inline void selectTable(qorfits::FilePtr file, const std::string& usual) {
    if (qorfits::isPrimary(file)) qorfits::move(file, usual);
}

/// The usual one is the first. Throws when there is none.
inline void selectTable(qorfits::FilePtr file) {
    if (qorfits::isPrimary(file) && !qorfits::firstHDU(file, qorfits::binaryTable))
        throw std::runtime_error(qorfits::fileName(file) + " has no table");
}

/// To the table of the file's good times, wherever it is; fitscalls::moveToGoodTimes tells which
/// that is. False, and no move, when there is none.
#pragma GCC visibility push(default)
bool findGoodTimes(qorfits::FilePtr file);
/// The same, but throws when there is none.
void moveToGoodTimes(qorfits::FilePtr file);
#pragma GCC visibility pop

/// The usual one is that of the good times.
inline void selectGoodTimes(qorfits::FilePtr file) {
    if (qorfits::isPrimary(file)) moveToGoodTimes(file);
}

}  // namespace qorfits

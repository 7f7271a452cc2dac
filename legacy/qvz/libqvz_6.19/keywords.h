/// Keywords and columns of the current HDU.
#pragma once

#include <fitsio.h>

#include <string>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"

namespace qvz {

using fitscalls::findColumn, fitscalls::readCells, fitscalls::readKey, fitscalls::readSplitKey;

/// Makes a call whose failure is no error to report.
template <typename Call>
int quietly(Call call) {
    const fitscalls::Quiet quiet;
    int status = 0;
    call(&status);
    return status;
}

/// Throws cfaces::Failure when it can't be read.
template <typename Value>
Value requireKey(fitsfile* file, const std::string& name) {
    int status = 0;
    const auto value = readKey<Value>(file, name, &status);
    if (!value) throw cfaces::Failure(status, "error getting " + name + " value");
    return *value;
}

/// The same for one that may be split, such as TSTART in TSTARTI and TSTARTF, whose sum is more
/// exact where a header has both.
inline double requireTime(fitsfile* file, const std::string& name) {
    const std::string stem = name.substr(0, 7);
    const auto whole = readKey<double>(file, stem + "I");
    return whole ? *whole + requireKey<double>(file, stem + "F") : requireKey<double>(file, name);
}

/// The reference date in days. It may be missing, and is 0 then, and so may its fraction.
inline double readReference(fitsfile* file) {
    const auto day = readKey<double>(file, "MJDREFI");
    return day ? *day + readKey<double>(file, "MJDREFF").value_or(0)
               : readKey<double>(file, "MJDREF").value_or(0);
}

}  // namespace qvz

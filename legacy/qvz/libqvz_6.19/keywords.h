/// Keywords and columns of the current HDU.
#pragma once

#include <fitsio.h>

#include <optional>
#include <string>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"

namespace qvz {

using fitscalls::findColumn, fitscalls::readCells, fitscalls::readKey, fitscalls::readSplitKey,
    fitscalls::readTimeKey;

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

/// The same for one that may be split, such as TSTART in TSTARTI and TSTARTF.
inline double requireTime(fitsfile* file, const std::string& name) {
    const auto time = fitscalls::readTimeKey(file, name);
    return time ? *time : requireKey<double>(file, name);
}

/// MJDREF, unless its two parts are there: it may be rounded beside them.
inline std::optional<double> readWholeReference(fitsfile* file) {
    const bool isSplit = readKey<double>(file, "MJDREFI") && readKey<double>(file, "MJDREFF");
    return isSplit ? std::nullopt : readKey<double>(file, "MJDREF");
}

}  // namespace qvz

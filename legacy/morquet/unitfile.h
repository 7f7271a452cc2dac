/// FITS files that are open on a caller's unit number, and their headers. Errors are thrown as
/// cfaces::Failure, with CFITSIO's status and the message of the step that failed.
#pragma once

#include <fitsio.h>

#include <string>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "truncated.h"

namespace morquet {

using cfaces::Failure;

inline void require(int status, const std::string& message) {
    if (status > 0) throw Failure(status, message);
}

/// Fails with a message that also stands among the plain lines.
[[noreturn]] void failAloud(int status, const std::string& message);

/// Reads a keyword as CFITSIO does: not at all after a failure.
template <typename T>
int readKey(fitsfile* file, const std::string& name, T& value, int* status) {
    if (*status) return *status;
    if (const auto found = fitscalls::readKey<T>(file, name, status)) value = *found;
    return *status;
}

template <typename T>
void requireKey(fitsfile* file, const std::string& name, T& value, const std::string& message) {
    int status = 0;
    require(readKey(file, name, value, &status), message);
}

/// False, with the value as it was, where the keyword is missing.
template <typename T>
bool findKey(fitsfile* file, const std::string& name, T& value, const std::string& message) {
    int status = 0;
    if (readKey(file, name, value, &status) == KEY_NO_EXIST) return false;
    require(status, message);
    return true;
}

int requireColumn(fitsfile* table, const std::string& name, const std::string& message);

/// The current table's rows. Fails where the file is too short for them.
int countRows(fitsfile* table, const std::string& message);

/// Goes to a table by its name. One that isn't there leaves no message.
int moveToTable(fitsfile* file, const std::string& name);

/// Closes a file on a unit; its failure isn't that of the caller.
int closeUnit(int unit);

/// A file that is closed at the end unless it is kept open for the caller.
class UnitFile {
public:
    /// The name may tell an extension, but no filter.
    UnitFile(int unit, const std::string& name, int mode, const std::string& message);
    ~UnitFile();
    UnitFile(const UnitFile&) = delete;
    UnitFile& operator=(const UnitFile&) = delete;

    operator fitsfile*() const { return file_; }
    /// The extension that the name told, or else the first one.
    int extension() const { return extension_; }
    bool namesExtension() const { return namesExtension_; }
    /// Goes to an extension that must be a table, and gives its rows.
    int moveToTable(int extension, const std::string& moveMessage, const std::string& typeMessage);

    void keepOpen() { isKept_ = true; }
    /// Returns CFITSIO's status.
    int close();

private:
    int unit_;
    fitsfile* file_ = nullptr;
    int extension_ = 1;
    bool namesExtension_ = false, isKept_ = false;
};

}  // namespace morquet

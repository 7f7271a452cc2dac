/*
 * Builds file paths from devices, folders and environment variables, and hands out unit numbers,
 * for Fortran callers. Their texts are padded and come with lengths after the other arguments, so
 * each entry point converts them to strings, works on those and pads the result back into the
 * caller's buffer. A result that doesn't fit is reported and never cut short. Unit numbers have to
 * be free both in the FITS library and among the ordinary files.
 */
#include "paths.h"

#include <fitsio.h>

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "libjyv/textunits.h"
#include "libjyv/words.h"
#include "libzwutils_2.7/configurationfile.h"

extern "C" void ftfiou_(int* unit, int* status);

namespace {

// The FITS library's unit numbers.
constexpr int firstUnit = 50, unitsEnd = 10000;

/// The folder that a marked device stands for, with a "/" behind it.
std::string markedDevicePath(const std::string& disk) {
    // Drops the mark in front. The min lets an empty name through, where substr(1) would throw.
    const std::string name = disk.substr(std::min<std::size_t>(1, disk.size()));
    // The first spelling with a value that isn't empty wins. Without one the name itself, mark
    // included, becomes a folder under the root.
    for (const std::string& spelling : {name, jyv::upperCase(name), jyv::lowerCase(name)})
        if (const std::string value = quvels::environmentValue(spelling); !value.empty())
            return value + "/";
    return "/" + disk + "/";
}

/// A number can be reserved without a file.
bool hasOpenFits(int unit) { return reinterpret_cast<std::uintptr_t>(CUnit2FITS(unit)) > 1; }

std::optional<jyv::Mode> openingMode(int mode) {
    switch (mode) {
        case 1:
            return jyv::Mode::old;
        case 2:
            return jyv::Mode::fresh;
        case 3:
            return jyv::Mode::unknown;
        case 4:
            return jyv::Mode::append;
        default:
            return std::nullopt;
    }
}

}  // namespace

// A variable that isn't set gives the same empty text as one that is empty.
std::string quvels::environmentValue(const std::string& name) {
    const char* value = std::getenv(name.c_str());
    return std::string(jyv::trimmedEnd(value ? value : ""));
}

std::string quvels::pathOf(const std::string& device, const std::string& folder,
                           const std::string& file) {
    const std::string path = calibration::devicePath(device) + "/" + folder;
    return file.empty() ? path : path + "/" + file;
}

// Nothing is reserved here: until the number is used, a second call gives the same one.
std::optional<int> quvels::freeUnit() {
    // The FITS library hangs when it is asked for a number and has none left.
    for (int unit = firstUnit; unit < unitsEnd; ++unit)
        if (!CUnit2FITS(unit) && !jyv::isOpen(unit)) return unit;
    return std::nullopt;
}

void ctrlog_(const char* name, const int* nameLength, char* value, int* valueLength, int nameRoom,
             int valueRoom) {
    // The length the caller states can't reach past the room the text really has.
    const std::string variable = cfaces::fromPadded(name, std::min(*nameLength, nameRoom));
    const std::string found = quvels::environmentValue(variable);
    *valueLength = static_cast<int>(found.size());
    // A value that is too long leaves the caller with blanks and a length of 0, not with a part of
    // it.
    if (cfaces::toPadded(found, value, valueRoom)) return;
    jyv::error("The value of " + variable + " is too long: " + found);
    cfaces::toPadded("", value, valueRoom);
    *valueLength = 0;
}

// file is both the name that goes in and the path that comes out, so the path is complete in a
// string of its own before anything is written. When it doesn't fit, file stays as it was and
// status becomes 1. Success doesn't touch status, so the caller has to clear it beforehand.
void cpthnm_(const char* device, const char* folder, char* file, int* status, int deviceLength,
             int folderLength, int fileRoom) {
    const std::string path = quvels::pathOf(cfaces::fromPadded(device, deviceLength),
                                            cfaces::fromPadded(folder, folderLength),
                                            cfaces::fromPadded(file, fileRoom));
    if (path.size() <= static_cast<std::size_t>(fileRoom)) {
        cfaces::toPadded(path, file, fileRoom);
        return;
    }
    char sizes[80];
    std::snprintf(sizes, sizeof sizes, "%4d bytes allocated, need %4zu bytes", fileRoom,
                  path.size());
    jyv::error("cpthnm : Not enough room in file buffer");
    jyv::error(sizes);
    jyv::error(path);
    *status = 1;
}

void cptend_(const char* disk, const char* folder, char* file, int diskLength, int folderLength,
             int fileRoom) {
    const std::string path = markedDevicePath(cfaces::fromPadded(disk, diskLength)) +
                             cfaces::fromPadded(folder, folderLength) + "/" +
                             cfaces::fromPadded(file, fileRoom);
    // Unlike cpthnm_, this has no status to return, so a path that is too long ends in jyv::stop.
    if (path.size() > static_cast<std::size_t>(fileRoom)) {
        jyv::error("CPTEND error, not enough room to create filename.");
        jyv::error(path);
        jyv::stop();
    }
    cfaces::toPadded(path, file, fileRoom);
    cconc_(file, fileRoom);
}

void cconc_(char*, int) {}

// Gives -99 when no number is left, which cfrelun_ later ignores as out of range.
void cbrunzel_(int* unit) {
    const std::optional<int> found = quvels::freeUnit();
    if (!found) jyv::error(" ** CGTLUN 1.0.2.UNX ERROR :Out of free units");
    *unit = found.value_or(-99);
}

// An ordinary file that is still open only brings a warning and isn't closed. The number then goes
// back to the FITS library if it is from 50 to 9999 and has no open FITS file. The range also
// keeps out -1, which would make the library free all its numbers.
void cfrelun_(const int* unit) {
    if (jyv::isOpen(*unit)) {
        char line[80];
        std::snprintf(line, sizeof line, "frelun called with unit %4d", *unit);
        jyv::error(" ");
        jyv::error(line);
        jyv::error("on a file which is still open named ");
        jyv::error(jyv::nameOf(*unit));
    }
    // A FITS file may have got the number since, and would be lost.
    if (*unit < firstUnit || *unit >= unitsEnd || hasOpenFits(*unit)) return;
    int number = *unit, ignored = 0;
    ftfiou_(&number, &ignored);
}

void faopnw_(const int* unit, const char* name, const int* mode, const int*, int* status,
             int nameLength) {
    // An earlier error is passed on and nothing is opened.
    if (*status) return;
    // A mode other than 1 to 4 opens nothing and leaves status at 0.
    if (const auto opening = openingMode(*mode))
        *status = jyv::open(*unit, cfaces::fromPadded(name, nameLength), *opening);
}

void gtdati_(int* day, int* month, int* year) {
    int status = 0;
    *day = *month = *year = 0;
    // The library's status isn't passed on; the zeros set before make the results defined in any
    // case.
    fits_get_system_date(day, month, year, &status);
}

/*
 * Moves between the HDUs of an open file, by name, number or kind, and appends empty tables. The
 * moves and searches take CFITSIO's handle from settled(), so that all rows are written before
 * another HDU becomes current. Searches by name or kind note the starting HDU first and go back to
 * it when nothing is found. CFITSIO knows nothing of the row cursor, so each successful move is
 * followed by goTo(1).
 */
#include "clonefile.h"
#include "errors.h"
#include "file.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "headercopy.h"
#include "selecttable.h"

namespace qorfits {
namespace {

bool isOfKind(int type, int kind) { return kind == anyHDU || type == kind; }

/// A copy was made of a whole file; others may have lost the extension.
[[noreturn]] void failWithout(const std::string& extension, QorFitsFile& file) {
    if (!file.isWritable()) checkWhole(file.toReadKeywords(), file.path());
    fail("there is no extension " + extension + " in " + file.originalPath());
}

/// Throws where a search has come to an HDU that can't be read.
void checkSearch(int status, QorFitsFile& file) {
    // For a file that is open for reading checkWhole() has the first say: whatever it throws takes
    // the place of the general message below.
    if (status && !file.isWritable()) checkWhole(file.toReadKeywords(), file.path());
    check(status, "looking through the extensions of " + file.path());
}

/// Moves on from an HDU to the first one of the kind; false, and no move, when there is none.
bool moveFrom(QorFitsFile& file, int number, int kind) {
    const int start = file.hdu();
    const Departure fits = file.settled();
    int status = 0, type = 0;
    // From HDU 2, with an image in 3 and a binary table in 4, nextHDU() for BINARY_TBL starts at
    // number 3, passes it and stays on 4.
    for (; fitscalls::moveTo(fits, number, &status); ++number) {
        fits_get_hdu_type(fits, &type, &status);
        if (isOfKind(type, kind)) return true;
    }
    fits_movabs_hdu(fits, start, nullptr, &status);
    checkSearch(status, file);
    return false;
}

/// Goes to the extension; among several of its name, to the one that the file's own name selects.
/// False, and no move, when there is none.
bool moveByName(QorFitsFile& file, const std::string& extension) {
    const int start = file.hdu(), selected = file.selectedHdu();
    const Departure fits = file.settled();
    // Asked for once: with a writable file each call of hduNames() empties the names, and
    // isCalled() would have to read the headers again.
    HduNames& names = file.hduNames();
    int status = 0, number = names.find(fits, extension, &status);
    const bool found = number != 0;
    // find() gives the lowest extension of the name. If the file was opened at HDU 4 and both 2
    // and 4 are called so, it gives 2 and this makes it 4; a selected HDU of another name changes
    // nothing.
    if (found && selected > number && names.isCalled(fits, selected, extension, &status))
        number = selected;
    fits_movabs_hdu(fits, found ? number : start, nullptr, &status);
    checkSearch(status, file);
    return found;
}

}  // namespace

bool isPrimary(FilePtr file) { return opened(file).hdu() == 1; }

bool isImage(FilePtr file) {
    int status = 0, type = 0;
    fits_get_hdu_type(opened(file).toReadKeywords(), &type, &status);
    check(status, "reading the kind of " + opened(file).where());
    return type == IMAGE_HDU;
}

void move(FilePtr handle, const std::string& extension) {
    QorFitsFile& file = opened(handle);
    if (!moveByName(file, extension)) failWithout(extension, file);
    file.goTo(1);
}

void move(FilePtr handle, int number) {
    QorFitsFile& file = opened(handle);
    int status = 0;
    fits_movabs_hdu(file.settled(), number, nullptr, &status);
    if (status)
        check(status, "moving to HDU " + std::to_string(number) + " of " + file.originalPath());
    file.goTo(1);
}

bool firstHDU(FilePtr file, int kind) {
    const bool found = moveFrom(opened(file), 1, kind);
    if (found) opened(file).goTo(1);
    return found;
}

bool nextHDU(FilePtr file, int kind) {
    const bool found = moveFrom(opened(file), opened(file).hdu() + 1, kind);
    if (found) opened(file).goTo(1);
    return found;
}

bool findGoodTimes(FilePtr handle) {
    QorFitsFile& file = opened(handle);
    int status = 0;
    // Only this status means that there is no such table; any other failure goes on to
    // checkSearch().
    if (fitscalls::moveToGoodTimes(file.settled(), &status) == BAD_HDU_NUM) return false;
    checkSearch(status, file);
    file.goTo(1);
    return true;
}

void moveToGoodTimes(FilePtr file) {
    if (!findGoodTimes(file)) fail(opened(file).originalPath() + " has no table of good times");
}

bool HDUExists(FilePtr handle, const std::string& extension) {
    QorFitsFile& file = opened(handle);
    const int start = file.hdu();
    const Departure fits = file.settled();
    int status = 0;
    const bool exists = file.hduNames().find(fits, extension, &status) != 0;
    // The question must not move the caller, whether the name was found or not.
    fits_movabs_hdu(fits, start, nullptr, &status);
    checkSearch(status, file);
    return exists;
}

void addEmptyTbl(FilePtr handle, const std::string& extension) {
    QorFitsFile& file = opened(handle);
    int status = 0;
    fitsfile* fits = file.toAddHdu();
    // A CFITSIO call does nothing once the status is set, so one check after both is enough.
    fits_create_tbl(fits, BINARY_TBL, 0, 0, nullptr, nullptr, nullptr, extension.c_str(), &status);
    fits_set_hdrsize(fits, spareCards, &status);
    check(status, "adding table " + extension + " to " + file.path());
    file.noteChange(HeaderUpdates::Part::all);
}

void addHDU(FilePtr sourceHandle, const std::string& sourceExtension, FilePtr targetHandle,
            const std::string& targetExtension) {
    QorFitsFile& source = opened(sourceHandle);
    const int start = source.hdu();
    const long long row = source.row();
    move(sourceHandle, sourceExtension);
    const std::string header = headerWithoutRows(source.toReadKeywords(), source.where());
    // move() puts the cursor on row 1, so the noted row has to be set after it. The header is held
    // as text by now, and the source is back in its place before the target is touched.
    move(sourceHandle, start);
    source.goTo(row);

    QorFitsFile& target = opened(targetHandle);
    addEmptyTable(target.toAddHdu(), header,
                  "adding table " + targetExtension + " to " + target.path());
    target.noteChange(HeaderUpdates::Part::all);
    // The copied cards can include the source's EXTNAME, so the new name is written after them.
    writeKeyValStr(targetHandle, "EXTNAME", targetExtension, "name of this binary table extension");
}

}  // namespace qorfits

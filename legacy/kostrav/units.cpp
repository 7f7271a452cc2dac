/*
 * Keeps a table of numbered units, each slot owning the control block of an open file, and offers
 * it to Fortran-style callers in two layers. The lower functions accept numbers from 1 to 150 or
 * their negatives and return a status. The ftio functions first reserve a number from a list,
 * check that reservation on later calls and hand their work to the lower layer or the same control
 * block. Reservation and open file are separate states, so a number can be reserved with no file
 * behind it. The error functions turn status codes into texts on stderr.
 */
#include <fcntl.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "cfaces/cfaces.h"
#include "enter.h"
#include "kostrav.h"
#include "libjyv/textunits.h"
#include "recordfile.h"

using namespace kostrav;

namespace {

constexpr int unitCount = 150;

// The status is the index, so the order must follow the status constants: 10 is the end of the
// file and 12 a unit that isn't open.
constexpr const char* statusTexts[] = {" FTIO OK",
                                       " FTIO Bad record length",
                                       " FTIO Inconsistent length in BDW or SDW",
                                       " FTIO Bad or unknown I/O Unit number",
                                       " FTIO Insufficient memory",
                                       " FTIO Open failed",
                                       " FTIO Illegal blocksize",
                                       " FTIO Illegal record format",
                                       " FTIO Unable to get buffer memory",
                                       " FTIO Write error",
                                       " FTIO End Of File",
                                       " FTIO No free I/O units",
                                       " FTIO File not open",
                                       " FTIO System Error - see errmsg"};

constexpr int firstRuntimeCode = 100;
// The index is the code less 100, so 105 finds the sixth text.
constexpr const char* runtimeTexts[] = {" FTN - error in format",
                                        " FTN - illegal unit number",
                                        " FTN - formatted io not allowed",
                                        " FTN - unformatted io not allowed",
                                        " FTN - direct io not allowed",
                                        " FTN - sequential io not allowed",
                                        " FTN - cannot backspace file",
                                        " FTN - off beginning of record",
                                        " FTN - cannot status file",
                                        " FTN - no * after repeat count",
                                        " FTN - off end of record",
                                        " FTN - truncation failed",
                                        " FTN - incomprehensible list input",
                                        " FTN - out of free space",
                                        " FTN - unit not connected",
                                        " FTN - read unexpected character",
                                        " FTN - blank logical input field",
                                        " FTN - new file already exists",
                                        " FTN - cannot find old file",
                                        " FTN - unknown system error or too many open files",
                                        " FTN - requires seek ability",
                                        " FTN - illegal argument",
                                        " FTN - negative repeat count",
                                        " FTN - illegal operation for unit"};

// The unit number is the index, which leaves place 0 unused. A null pointer means that no file is
// open.
std::array<std::unique_ptr<UnitControlBlock>, unitCount + 1> units;
// Set by free_ftiounit_ and cleared by ftio_close_. fopen_ doesn't look at it, so units opened
// directly aren't marked here.
std::array<bool, unitCount + 1> isTaken;

/// Null for a number that can't be a unit's.
std::unique_ptr<UnitControlBlock>* slotOf(int unit) {
    // The range is checked before std::abs, which has no valid result for the smallest int. Units
    // 7 and -7 share a slot, and the sign matters just to fread_.
    if (unit == 0 || unit < -unitCount || unit > unitCount) return nullptr;
    return &units[std::abs(unit)];
}

/// Calls with the open unit, or returns why it can't.
template <typename Call>
int withUnit(int unit, Call call) {
    const auto* const slot = slotOf(unit);
    if (!slot) return badUnit;
    return *slot ? call(**slot) : static_cast<int>(notOpen);
}

int closeUnit(int unit) {
    return withUnit(unit, [&](UnitControlBlock& file) {
        const int status = file.close();
        // A close that fails keeps the control block, so the caller can try again. The slot can't
        // be null here because withUnit has checked the number.
        if (status == ok) slotOf(unit)->reset();
        return status;
    });
}

Access accessOf(int mode) {
    // Modes other than 1 and 3 mean writing, 0 included.
    return mode == 1 ? Access::read : mode == 3 ? Access::both : Access::write;
}

int openDescriptor(const std::string& name, Access access) {
    constexpr int permissions = 0666;
    if (access == Access::read) return ::open(name.c_str(), O_RDONLY);
    // There is no O_TRUNC, so opening alone leaves the bytes of an existing file in place. The
    // process's umask reduces the permissions for a new one.
    return ::open(name.c_str(), (access == Access::both ? O_RDWR : O_WRONLY) | O_CREAT,
                  permissions);
}

/// A unit of the list that is taken, or the status of why not.
int checkTaken(int unit) {
    // Stricter than slotOf: negative numbers aren't part of the list.
    if (unit < 1 || unit > unitCount) return badUnit;
    return isTaken[unit] ? ok : notOpen;
}

void tellError(const char* text) { std::fprintf(stderr, "%s\n", text); }

}  // namespace

int fopen_(const int* mode, const int* unit, const char* name, const int* tape, const char* format,
           const int* blockSize, const int* recordLength, int nameLength, int formatLength) {
    enter(__func__);
    // The new control block is built completely before the slot is touched, so a bad name, block
    // size or format leaves the unit's previous file open.
    auto* const slot = slotOf(*unit);
    if (!slot) return badUnit;
    auto file = std::make_unique<UnitControlBlock>();
    file->name = nameBeforeBlank(name, nameLength);
    file->access = accessOf(*mode);
    // For a nonzero tape no file is opened here and the descriptor keeps its initial value.
    if (*tape == 0) {
        file->descriptor = openDescriptor(file->name, file->access);
        if (file->descriptor < 0) return openFailed;
    }
    // This comes after the open, so a new file may already exist on disk when its settings are
    // refused.
    if (const int status =
            file->setFormat(cfaces::fromPadded(format, formatLength), *blockSize, *recordLength))
        return status;
    // Closing the old file can fail, for example when its last block can't be written. Then the
    // unit keeps the old file and the caller gets that status.
    if (*slot)
        if (const int status = closeUnit(*unit)) return status;
    *slot = std::move(file);
    return ok;
}

// The caller's record must have room for the longest record, since no size is passed. On failure
// neither the record nor the length is changed.
int fread_(char* record, const int* unit, int* length) {
    enter(__func__);
    return withUnit(*unit, [&](UnitControlBlock& file) {
        std::span<const char> found;
        if (const int status = file.next(found)) return status;
        *length = static_cast<int>(found.size());
        // A negative unit skips the copy: the record is passed over and just its length is
        // reported.
        if (*unit > 0) std::copy(found.begin(), found.end(), record);
        return static_cast<int>(ok);
    });
}

int fwrite_(const char* record, const int* unit, const int* length) {
    enter(__func__);
    return withUnit(*unit, [&](UnitControlBlock& file) { return file.add(record, *length); });
}

int rewind_(const int* unit) {
    enter(__func__);
    return withUnit(*unit, [](UnitControlBlock& file) { return file.rewind(); });
}

int fclose_(const int* unit) {
    enter(__func__);
    return closeUnit(*unit);
}

void free_ftiounit_(int* unit, int* status) {
    enter(__func__);
    for (int number = 1; number <= unitCount; ++number)
        if (!isTaken[number]) {
            // The number is reserved at once, before a file is opened on it, so that a second
            // request gets another one.
            isTaken[number] = true;
            *unit = number;
            *status = ok;
            return;
        }
    *unit = -1;
    *status = noFreeUnit;
}

// When fopen_ fails, the number stays reserved until ftio_close_ returns it to the list. Of the
// format, at most the first two characters count.
void ftio_open_(const int* mode, const char* name, const int* tape, const char* format,
                const int* blockSize, const int* recordLength, int* unit, int* status,
                int nameLength, int formatLength) {
    free_ftiounit_(unit, status);
    if (*status != ok) return;
    *status = fopen_(mode, unit, name, tape, format, blockSize, recordLength, nameLength,
                     std::min(formatLength, 2));
    // It comes last because fopen_ enters its own name, which would otherwise be the one that
    // remains.
    enter(__func__);
}

void ftio_read_(const int* unit, const int* bufferLength, char* buffer, int* length, int* status) {
    enter(__func__);
    *status = checkTaken(*unit);
    if (*status != ok) return;
    *status = withUnit(*unit, [&](UnitControlBlock& file) {
        std::span<const char> found;
        if (const int failure = file.next(found)) return failure;
        // A negative length would turn into a huge unsigned one, so it counts as 0.
        const std::size_t room = std::max(*bufferLength, 0);
        const bool fits = found.size() <= room;
        // With room for 4, a record of 6 bytes is cut to 4, the length is set to 4 and the status
        // is badRecordLength. Without this cut the copy would run past the caller's buffer.
        if (!fits) found = found.first(room);
        *length = static_cast<int>(found.size());
        std::copy(found.begin(), found.end(), buffer);
        return static_cast<int>(fits ? ok : badRecordLength);
    });
}

void ftio_write_(const int* unit, const int* length, const char* record, int* status) {
    *status = checkTaken(*unit);
    if (*status == ok) *status = fwrite_(record, unit, length);
    enter(__func__);
}

void ftio_rewind_(const int* unit, int* status) {
    *status = checkTaken(*unit);
    if (*status == ok) *status = rewind_(unit);
    enter(__func__);
}

void ftio_close_(const int* unit, int* status) {
    enter(__func__);
    *status = checkTaken(*unit);
    if (*status != ok) return;
    // The number returns to the list whatever status the close gives.
    isTaken[*unit] = false;
    *status = closeUnit(*unit);
}

void ftio_errmsg_(const int* status) {
    enter(__func__);
    // Valid codes run from 0 to 13, and others print nothing. The output starts with two blanks,
    // one from the format and one from the text.
    if (*status >= 0 && *status < std::ssize(statusTexts))
        std::fprintf(stderr, " %s\n", statusTexts[*status]);
}

void ftn_errmsg_(const int* status) {
    enter(__func__);
    const int place = *status - firstRuntimeCode;
    // Codes 100 to 123 have texts of their own. Those without one, -1 and 0 aside, are printed as
    // numbers at least four wide, so 99 gets two more blanks in front.
    if (place >= 0 && place < std::ssize(runtimeTexts)) return tellError(runtimeTexts[place]);
    if (*status == -1) return tellError("FTN - End of File");
    if (*status == 0) return tellError("FTN - OK");
    std::fprintf(stderr, "FTN Error - %4d\n", *status);
}

// Searches from 99 down to 7 among the units that jyv knows, not in the table above. Nothing is
// reserved, so a second call gives the same number until a unit is opened there. Without a free
// one the process ends.
int newunit_() {
    enter(__func__);
    for (int unit = 99; unit >= 7; --unit)
        if (!jyv::isOpen(unit)) return unit;
    tellError("Error: unable to find free unit");
    std::exit(1);
}

void topen_() { enter(__func__); }
void tclose_() { enter(__func__); }
void tread_() { enter(__func__); }
void twrite_() { enter(__func__); }

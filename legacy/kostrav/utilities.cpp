/*
 * Offers small helpers for files, FITS keywords and raw bytes to Fortran-style callers. Strings
 * arrive with a length instead of a terminator, so names are turned into C++ strings on entry, and
 * results are padded with blanks up to the caller's length. Outcomes go into the caller's status
 * or the return value, while messages and questions pass through report. Where a function calls
 * another one that notes its name with enter, its own enter comes last, so that the outer name
 * remains.
 */
#include "cfaces/cfaces.h"

#include <fitsio.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <iostream>

#include "enter.h"
#include "fitscalls/fitscalls.h"
#include "kostrav.h"
#include "messages/messages.h"
#include "text/text.h"
#include "ucl.h"

using kostrav::enter;

namespace {

// It has an entry for each of the 256 values of a byte, so aecon_ needs no range check on this
// way.
constexpr unsigned char fromEbcdic[] = {
    0,   1,   2,   3,   32,  9,  32, 127, 0,  0,   32,  11,  12,  13,  14,  15,  16,  17,  18,
    32,  32,  32,  8,   32,  24, 25, 32,  32, 32,  32,  32,  32,  32,  32,  28,  0,   32,  10,
    23,  27,  0,   0,   32,  32, 0,  5,   6,  7,   0,   0,   22,  0,   32,  30,  32,  4,   0,
    0,   0,   32,  20,  21,  0,  26, 32,  0,  0,   0,   0,   0,   0,   0,   0,   0,   32,  46,
    60,  40,  43,  124, 38,  0,  0,  0,   0,  0,   0,   0,   0,   0,   33,  36,  42,  41,  59,
    32,  45,  47,  0,   0,   0,  0,  0,   0,  0,   0,   0,   44,  37,  95,  62,  63,  0,   0,
    0,   0,   0,   0,   0,   0,  0,  96,  58, 35,  64,  39,  61,  34,  0,   97,  98,  99,  100,
    101, 102, 103, 104, 105, 0,  0,  0,   0,  0,   0,   0,   106, 107, 108, 109, 110, 111, 112,
    113, 114, 0,   0,   0,   0,  0,  0,   0,  126, 115, 116, 117, 118, 119, 120, 121, 122, 0,
    0,   0,   0,   0,   0,   0,  0,  0,   0,  0,   0,   0,   0,   0,   0,   0,   0,   0,   0,
    0,   0,   123, 65,  66,  67, 68, 69,  70, 71,  72,  73,  0,   0,   0,   0,   0,   0,   125,
    74,  75,  76,  77,  78,  79, 80, 81,  82, 0,   0,   0,   0,   0,   0,   92,  0,   83,  84,
    85,  86,  87,  88,  89,  90, 0,  0,   0,  0,   0,   0,   48,  49,  50,  51,  52,  53,  54,
    55,  56,  57,  124, 0,   0,  0,  0,   0};

/// 7 bits.
constexpr unsigned char toEbcdic[] = {
    0,   1,   2,   3,   55,  45,  46,  47,  22,  5,   37,  11,  12,  13,  14,  15,  16,  17,  18,
    64,  60,  61,  50,  38,  24,  25,  63,  39,  34,  64,  53,  64,  64,  90,  127, 123, 91,  108,
    80,  125, 77,  93,  92,  78,  107, 96,  75,  97,  240, 241, 242, 243, 244, 245, 246, 247, 248,
    249, 122, 94,  76,  126, 110, 111, 124, 193, 194, 195, 196, 197, 198, 199, 200, 201, 209, 210,
    211, 212, 213, 214, 215, 216, 217, 226, 227, 228, 229, 230, 231, 232, 233, 64,  224, 64,  64,
    109, 121, 129, 130, 131, 132, 133, 134, 135, 136, 137, 145, 146, 147, 148, 149, 150, 151, 152,
    153, 162, 163, 164, 165, 166, 167, 168, 169, 192, 79,  208, 161, 7};

void report(const std::string& message) {
    fcerr_(message.c_str(), static_cast<int>(message.size()));
}

bool doesUserAgree(const std::string& name) {
    report("file " + name + " exists.  Erase it?[n]: ");
    std::string answer;
    // An empty line counts as a no, and so does the end of input, which leaves the answer empty.
    std::getline(std::cin, answer);
    if (answer.starts_with('y') || answer.starts_with('Y')) return true;
    report("Try another filename!");
    return false;
}

/// Up to 80 characters of it.
void reportParameter(const char* name, int length) {
    report(("Unable to obtain " + std::string(name, length) + " parameter").substr(0, 80));
}

}  // namespace

// The name must be terminated and writable, as it is emptied in place when it stands for no file.
// Status becomes 1 when the user refuses and is otherwise left alone, so the caller has to set it
// beforehand.
void FileExists(char* name, const int* noquery, int* status) {
    enter(__func__);
    // The first character decides: a name that merely begins with a minus sign is emptied too.
    if (*name == '-' || *name == ' ' || text::isNone(name)) *name = '\0';
    if (*name == '\0' || ::access(name, F_OK) != 0) return;
    // The question is put just for a noquery of 0; other values delete the file without asking.
    if (*noquery == 0 && !doesUserAgree(name)) {
        *status = 1;
        return;
    }
    ::unlink(name);
}

void fileexists_(char* name, const int* noquery, int* status, int nameLength) {
    std::string copy = cfaces::fromPadded(name, nameLength);
    FileExists(copy.data(), noquery, status);
    // Passing the C string ends the name at its first zero, so an emptied name fills the caller's
    // buffer with blanks.
    cfaces::toPadded(copy.c_str(), name, nameLength);
}

int file_size_(const char* name, int nameLength) {
    enter(__func__);
    struct stat found{};
    // The name ends at its first blank here, so trailing padding isn't looked up as part of it.
    if (::stat(kostrav::nameBeforeBlank(name, nameLength).c_str(), &found) == 0)
        return static_cast<int>(found.st_size);
    report("Error getting file size: ");
    return -1;
}

void remove_(const char* name, int* status, int nameLength) {
    const std::string whole = cfaces::fromPadded(name, nameLength);
    zhq_unlink_(whole.c_str(), status);
    enter(__func__);
    if (*status != 0) report("Cannot remove " + whole + " ");
}

// Takes a terminated name, unlike remove_, which converts the padded one first. The status is 0 or
// the errno of the failure.
void zhq_unlink_(const char* name, int* status) {
    enter(__func__);
    *status = ::unlink(name) == 0 ? 0 : errno;
}

void getfilenames_(const char* name1, const char* name2, char* value1, char* value2, int* status,
                   int name1Length, int name2Length, int value1Length, int value2Length) {
    enter(__func__);
    *status = 0;
    uclgst_(name1, value1, status, name1Length, value1Length);
    // The second parameter isn't asked for once the first has failed, so value2 stays as it was.
    if (*status != 0) return reportParameter(name1, name1Length);
    uclgst_(name2, value2, status, name2Length, value2Length);
    if (*status != 0) reportParameter(name2, name2Length);
}

void chcard_(const int* from, const char* fromKey, const int* to, const char* toKey,
             void (*change)(char* result, int resultLength, const char* value, int valueLength),
             const char* comment, int* status, int fromKeyLength, int toKeyLength,
             int /*changeLength*/, int commentLength) {
    enter(__func__);
    char value[FLEN_VALUE];
    fits_read_key_str(CUnit2FITS(*from), cfaces::fromPadded(fromKey, fromKeyLength).c_str(), value,
                      nullptr, status);
    // Without a value to change, the target header isn't touched.
    if (*status != 0) return;
    constexpr int room = 68;
    // The callback must fill all 68 characters: the buffer isn't initialised, and its whole length
    // is read back afterwards.
    char padded[room], changed[room];
    cfaces::toPadded(value, padded, room);
    change(changed, room, padded, room);
    // An existing keyword of that name is overwritten, and a missing one is added.
    fits_update_key_str(CUnit2FITS(*to), cfaces::fromPadded(toKey, toKeyLength).c_str(),
                        cfaces::fromPadded(changed, room).c_str(),
                        cfaces::fromPadded(comment, commentLength).c_str(), status);
}

void xferkey_(const int* from, const char* fromKey, const int* to, const char* toKey, int* status,
              int fromKeyLength, int toKeyLength) {
    enter(__func__);
    fitscalls::copyKey(CUnit2FITS(*from), cfaces::fromPadded(fromKey, fromKeyLength),
                       CUnit2FITS(*to), cfaces::fromPadded(toKey, toKeyLength), status);
}

void fname_(char* result, int resultLength, const char* path, const int* keepExtension,
            int pathLength) {
    enter(__func__);
    // A negative length would become a huge unsigned size, hence the lower bound of 0.
    std::string_view name(path, std::max(pathLength, 0));
    // When the character isn't found, npos + 1 wraps to 0 and nothing is removed. The three steps
    // turn disk:[dir]file.dat;3 into file.dat;3.
    name.remove_prefix(name.rfind('/') + 1);
    name.remove_prefix(name.rfind(':') + 1);
    name.remove_prefix(name.find(']') + 1);
    const std::size_t point = name.rfind('.');
    const std::size_t version = name.find(';');
    // Without the extension the name ends at its last point, so evt.fits gives evt. Otherwise, or
    // when there is no point, it ends at the semicolon or else at the first blank.
    const std::size_t end = *keepExtension == 0 && point != name.npos ? point
                            : version != name.npos                    ? version
                                                                      : name.find(' ');
    // With none of these ends found the result is blank, so a path whose extension is kept needs a
    // semicolon or a blank behind it.
    cfaces::toPadded(end == name.npos ? "" : name.substr(0, end), result, resultLength);
}

void bcopy_(const void* from, void* to, const int* count) {
    enter(__func__);
    // The areas may overlap, which memmove allows and memcpy doesn't. The check keeps a negative
    // count from becoming a huge size.
    if (*count > 0) std::memmove(to, from, *count);
}

void kmvc_(char* to, const int* toPosition, const char* from, const int* fromPosition,
           const int* count) {
    enter(__func__);
    // Positions start at 1. The bytes must be copied singly and upwards: moving 3 bytes of abcd
    // from position 1 to 2 repeats the first one and gives aaaa, which memmove wouldn't.
    for (int i = 0; i < *count; ++i) to[*toPosition - 1 + i] = from[*fromPosition - 1 + i];
}

int kclc_(const char* a, const int* aPosition, const char* b, const int* bPosition,
          const int* count) {
    enter(__func__);
    if (*count <= 0) return 0;
    // Bytes are compared as unsigned. The sign of the order becomes 1 when a is lower and 2 when
    // it is higher.
    const int order = std::memcmp(a + *aPosition - 1, b + *bPosition - 1, *count);
    return order == 0 ? 0 : order < 0 ? 1 : 2;
}

// A negative direction uses the table of 256 entries, and others use the one of 128. Bytes that
// the smaller table lacks stay as they are and are counted in left.
void aecon_(const int* direction, unsigned char* bytes, const int* count, int* left) {
    enter(__func__);
    *left = 0;
    for (int i = 0; i < *count; ++i)
        if (*direction < 0)
            bytes[i] = fromEbcdic[bytes[i]];
        else if (bytes[i] < std::size(toEbcdic))
            bytes[i] = toEbcdic[bytes[i]];
        else
            ++*left;
}

void refl_(char* bytes, const int* size, const int* total) {
    enter(__func__);
    // A size of 1 would change nothing, and with 0 the loop below would not advance.
    if (*size < 2) return;
    // A group that doesn't fit completely is left as it is: with size 4 and total 10, the last 2
    // bytes stay.
    for (int start = 0; start + *size <= *total; start += *size)
        std::reverse(bytes + start, bytes + start + *size);
}

void sunlinux_(char* record, const int* fieldCount, const int* sizes) {
    for (int field = 0; field < *fieldCount; ++field) {
        // Size and total are equal, so the field is reversed as one group. Sizes 4, 2 and 1 turn
        // 1234567 into 4321657.
        refl_(record, &sizes[field], &sizes[field]);
        // The next field starts right behind this one, without padding, so the sizes must describe
        // the record without gaps.
        record += sizes[field];
    }
    enter(__func__);
}

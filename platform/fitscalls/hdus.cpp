#include <algorithm>
#include <array>
#include <span>

#include "cfitsiostate/cfitsiostate.h"
#include "details.h"
#include "text/text.h"

namespace fitscalls {
namespace {

/// Whether the file ends within the current HDU's data. Those of a file that may be written can
/// still come.
bool isCut(fitsfile* file) { return !cfitsiostate::isWritable(file) && !holdsAllData(file); }

/// Whether nothing but filling lies behind the current HDU, which may end in a part of a block.
/// CFITSIO takes a zero there for the file's end, whatever follows it. What lay behind data that
/// are cut is lost.
bool isLast(fitsfile* file) {
    const long long end = cfitsiostate::hduEnd(file);
    if (isCut(file) || end < 0) return false;  // it overflows where a header promises too much
    std::array<char, 2880> block;
    const auto isFilling = [](char byte) { return byte == 0 || byte == ' ' || byte == '\n'; };
    const long long size = cfitsiostate::finalFileSize(file);
    for (long long at = end; at < size; at += std::ssize(block)) {
        const std::span part(block.data(), std::min(std::ssize(block) + 0LL, size - at));
        int status = 0;
        const auto read =
            part.size() < block.size() ? cfitsiostate::readLastBytes : cfitsiostate::readBytes;
        read(file, at, part, &status);
        if (status || !std::ranges::all_of(part, isFilling)) return false;
    }
    return true;
}

}  // namespace

int currentHdu(fitsfile* file) {
    int hdu = 0;
    fits_get_hdu_num(file, &hdu);
    return hdu;
}

bool isTable(fitsfile* file) {
    int type = IMAGE_HDU, status = 0;
    fits_get_hdu_type(file, &type, &status);
    return type != IMAGE_HDU;
}

bool moveTo(fitsfile* file, int hdu, int* status) {
    if (*status) return false;
    fits_write_errmark();
    if (fits_movabs_hdu(file, hdu, nullptr, status) == 0) {
        fits_clear_errmark();
        return true;
    }
    // A move that fails ends where it began, which may be far from the last HDU.
    int last = 0, ignored = 0;
    fits_get_num_hdus(file, &last, &ignored);
    fits_movabs_hdu(file, last, nullptr, &ignored);
    if (isLast(file)) {
        fits_clear_errmark();
        *status = 0;
        return false;
    }
    const std::string name = cfitsiostate::fileName(file),
                      next = std::to_string(currentHdu(file) + 1);
    const bool isShort = isCut(file);
    if (isShort || *status == END_OF_FILE) *status = isShort ? END_OF_FILE : UNKNOWN_REC;
    fits_write_errmsg(
        (isShort ? name + " is cut short" : "can't read HDU " + next + " of " + name).c_str());
    return false;
}

int moveToTable(fitsfile* file, const std::string& name, int* status) {
    if (*status) return *status;
    const int start = currentHdu(file);
    for (int hdu = 2; moveTo(file, hdu, status); ++hdu)
        if (isTable(file) && isCalled(file, name)) return 0;
    int ignored = 0;
    fits_movabs_hdu(file, start, nullptr, &ignored);
    return *status = *status ? *status : BAD_HDU_NUM;
}

bool isCalled(fitsfile* file, const std::string& name) {
    const auto isSame = [&](const char* key) {
        const auto found = readKey<std::string>(file, key);
        return found && !found->empty() && text::isEqualNoCase(*found, text::trimmed(name));
    };
    return isSame("EXTNAME") || isSame("HDUNAME");
}

}  // namespace fitscalls

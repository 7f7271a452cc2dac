#include <algorithm>
#include <array>

#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls.h"
#include "text/text.h"

namespace fitscalls {
namespace {

/// Whether nothing but filling lies behind the current HDU, which may end in a part of a block.
/// CFITSIO takes a zero there for the file's end, whatever follows it.
bool isLast(fitsfile* file) {
    std::array<char, 2880> block;
    const auto isFilling = [](char byte) { return byte == 0 || byte == ' ' || byte == '\n'; };
    for (long long at = cfitsiostate::hduEnd(file);
         at + std::ssize(block) <= cfitsiostate::finalFileSize(file); at += std::ssize(block)) {
        int status = 0;
        cfitsiostate::readBytes(file, at, block, &status);
        if (status || !std::ranges::all_of(block, isFilling)) return false;
    }
    return true;
}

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

bool isOfClass(fitsfile* file, const char* name) {
    return text::isEqualNoCase(readKey<std::string>(file, "HDUCLAS1").value_or(""), name);
}

constexpr const char* goodTimes[] = {"GTI", "STDGTI", "ALLGTI"};

bool isCalledGoodTimes(fitsfile* file) {
    return std::ranges::any_of(goodTimes, [&](auto name) { return isCalled(file, name); });
}

bool isOfGoodTimes(fitsfile* file) {
    return std::ranges::any_of(goodTimes, [&](auto name) { return isOfClass(file, name); });
}

}  // namespace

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
    if (*status == END_OF_FILE) *status = UNKNOWN_REC;
    fits_write_errmsg(("can't read HDU " + std::to_string(currentHdu(file) + 1) + " of " +
                       cfitsiostate::fileName(file))
                          .c_str());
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

int moveToGoodTimes(fitsfile* file, int* status) {
    if (*status) return *status;
    const int start = currentHdu(file);
    int ofClass = 0, withTimes = 0;
    bool hasEvents = false;
    for (int hdu = 2; moveTo(file, hdu, status); ++hdu) {
        if (!isTable(file)) continue;
        if (isCalledGoodTimes(file)) return 0;
        if (!ofClass && isOfGoodTimes(file)) ofClass = hdu;
        if (!withTimes && findColumn(file, "START") && findColumn(file, "STOP")) withTimes = hdu;
        hasEvents |= isCalled(file, "EVENTS") || isOfClass(file, "EVENTS");
    }
    const int found = ofClass ? ofClass : hasEvents ? 0 : withTimes;
    if (*status && found) {  // what is broken lies behind it
        fits_clear_errmark();
        *status = 0;
    }
    int ignored = 0;
    fits_movabs_hdu(file, found ? found : start, nullptr, &ignored);
    return *status = *status || found ? *status : BAD_HDU_NUM;
}

int selectGoodTimes(fitsfile* file, int* status) {
    return *status || currentHdu(file) != 1 ? *status : moveToGoodTimes(file, status);
}

bool isGoodTimes(fitsfile* file) { return isCalledGoodTimes(file) || isOfGoodTimes(file); }

bool isCalled(fitsfile* file, const std::string& name) {
    const auto isSame = [&](const char* key) {
        const auto found = readKey<std::string>(file, key);
        return found && !found->empty() && text::isEqualNoCase(*found, text::trimmed(name));
    };
    return isSame("EXTNAME") || isSame("HDUNAME");
}

}  // namespace fitscalls

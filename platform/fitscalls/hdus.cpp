#include <algorithm>
#include <array>
#include <span>
#include <string_view>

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

/// The names of good times, the best first. Times after screening are in GTI or STDGTI, and those
/// before it in ALLGTI.
constexpr std::string_view goodTimes[] = {"GTI", "STDGTI", "ALLGTI"};
constexpr int beforeScreening = 2, noRank = std::size(goodTimes);

/// Its place among them. Digits may follow, such as a chip's in GTI0.
int rankOf(std::string_view name) {
    name = text::trimmed(name);
    name = name.substr(0, name.find_last_not_of("0123456789") + 1);
    const auto* const found = std::ranges::find_if(
        goodTimes, [&](std::string_view each) { return text::isEqualNoCase(each, name); });
    return static_cast<int>(found - std::begin(goodTimes));
}

int rankOf(fitsfile* file, std::initializer_list<const char*> keys) {
    int rank = noRank;
    for (const char* key : keys)
        rank = std::min(rank, rankOf(readKey<std::string>(file, key).value_or("")));
    return rank;
}

int rankByName(fitsfile* file) { return rankOf(file, {"EXTNAME", "HDUNAME"}); }
int rankByClass(fitsfile* file) { return rankOf(file, {"HDUCLAS1"}); }

bool holdsEvents(fitsfile* file) {
    return std::ranges::any_of(std::array{"EVENTS", "EVENT"}, [&](const char* name) {
        return isCalled(file, name) || isOfClass(file, name);
    });
}

/// The best of the tables that are offered; of equal ones the first.
struct Choice {
    int rank = noRank, hdu = 0;

    void offer(int otherRank, int otherHdu) {
        if (otherRank < rank) *this = {otherRank, otherHdu};
    }
};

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

int moveToGoodTimes(fitsfile* file, int* status) {
    if (*status) return *status;
    const int start = currentHdu(file);
    Choice named, ofClass;
    int withTimes = 0;
    bool hasEvents = false;
    for (int hdu = 2; named.rank > 0 && moveTo(file, hdu, status); ++hdu) {
        if (!isTable(file)) continue;
        named.offer(rankByName(file), hdu);
        ofClass.offer(rankByClass(file), hdu);
        if (!withTimes && findColumn(file, "START") && findColumn(file, "STOP")) withTimes = hdu;
        hasEvents |= holdsEvents(file);
    }
    // What can't be read lies behind it, and may be the table that has the best name. Times before
    // screening don't stand for those.
    if (*status && named.rank < beforeScreening) {
        fits_clear_errmark();
        *status = 0;
    }
    const int other = ofClass.hdu ? ofClass.hdu : hasEvents ? 0 : withTimes;
    const int found = *status ? 0 : named.hdu ? named.hdu : other;
    int ignored = 0;
    fits_movabs_hdu(file, found ? found : start, nullptr, &ignored);
    return *status = *status || found ? *status : BAD_HDU_NUM;
}

int selectGoodTimes(fitsfile* file, int* status) {
    return *status || currentHdu(file) != 1 ? *status : moveToGoodTimes(file, status);
}

bool isGoodTimes(fitsfile* file) { return rankByName(file) < noRank || rankByClass(file) < noRank; }

bool isCalled(fitsfile* file, const std::string& name) {
    const auto isSame = [&](const char* key) {
        const auto found = readKey<std::string>(file, key);
        return found && !found->empty() && text::isEqualNoCase(*found, text::trimmed(name));
    };
    return isSame("EXTNAME") || isSame("HDUNAME");
}

}  // namespace fitscalls

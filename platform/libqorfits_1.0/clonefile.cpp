/*
 * Finds where the HDUs of a file lie, checks that nothing is missing or left over, and copies them
 * with room for more header cards. findHdus walks through the file with CFITSIO and notes byte
 * ranges; for a plain file it then looks at the raw bytes behind the last HDU that CFITSIO
 * reached. One copyHdus takes these ranges and copies the data byte for byte, rewriting just the
 * headers. The other lets CFITSIO do the writing, for input whose bytes on disk differ from what
 * CFITSIO shows.
 */
#include "clonefile.h"

#include <algorithm>
#include <array>
#include <climits>
#include <filesystem>
#include <fstream>
#include <optional>
#include <string_view>

#include "cfitsiostate/cfitsiostate.h"
#include "diskfile.h"
#include "errors.h"
#include "fitscalls/fitscalls.h"
#include "headercopy.h"
#include "libzwutils_2.7/gzip.h"
#include "libzwutils_2.7/outputs.h"

namespace qorfits {
namespace {

constexpr long blockSize = 2880;
constexpr size_t cardSize = 80;

/// The first block between two offsets that begins as an extension's header does.
std::optional<long long> findExtension(const DiskFile& file, long long begin, long long end) {
    // Looks at the start of every block counted from begin, so begin has to lie on a block
    // boundary of the file. A block with fewer than 8 bytes before end isn't read.
    const std::string_view word = "XTENSION";
    std::array<char, 8> start;
    for (; begin + static_cast<long long>(start.size()) <= end; begin += blockSize) {
        file.read(begin, start.data(), start.size());
        if (std::ranges::equal(start, word)) return begin;
    }
    return {};
}

// Reads at most 64 KiB at a time, so a long tail needs little memory. An empty range counts as
// filling, also when end lies before begin because the file stops early.
bool isFilling(const DiskFile& file, long long begin, long long end) {
    std::vector<char> bytes;
    for (; begin < end; begin += static_cast<long long>(bytes.size())) {
        bytes.resize(std::min(end - begin, 1LL << 16));
        file.read(begin, bytes.data(), static_cast<long long>(bytes.size()));
        if (!std::ranges::all_of(
                bytes, [](char byte) { return byte == 0 || byte == ' ' || byte == '\n'; }))
            return false;
    }
    return true;
}

/// Tells what is wrong with a header that CFITSIO can't read. Asked for its reasons, that may read
/// beyond its memory.
[[noreturn]] void failAtHeader(const DiskFile& file, long long at, const std::string& name,
                               std::size_t hdu) {
    const std::string header = "the header of HDU " + std::to_string(hdu);
    std::string block(blockSize, ' ');
    // An END card means that the header is all there and so must be broken. Without one in the
    // whole blocks that remain, the file stops too early.
    for (; at + blockSize <= file.size(); at += blockSize) {
        file.read(at, block.data(), blockSize);
        for (size_t card = 0; card < block.size(); card += cardSize)
            if (block.compare(card, 8, "END     ") == 0)
                fail(header + " of " + name + " is broken");
    }
    fail(name + " is cut short within " + header);
}

/// Throws when there is more in the file than these HDUs, which are all that CFITSIO can read, and
/// what fills a last block.
void checkNothingFollows(const std::string& location, const std::string& name,
                         const std::vector<HduPlace>& places) {
    const DiskFile file(location, DiskFile::Mode::read);
    const long long size = file.size(), end = places.back().end;
    const std::string broken =
        "HDU " + std::to_string(places.size()) + " of " + name + " is broken: the next one ";
    // Lost blocks and wrong sizes shift the next HDU against what its predecessor's header says. To
    // look through all data would take long; a header farther from their end leaves something
    // behind it, which is found below.
    const long long searched = std::max(places.back().data, end - 1000 * blockSize);
    if (findExtension(file, searched, std::min(size, end))) fail(broken + "begins within its data");
    const std::optional<long long> next = findExtension(file, end, size);
    // A header at just the expected place was still not reached by CFITSIO, so it must be
    // unreadable. This has to come before the next test, which would blame its position.
    if (next == end) failAtHeader(file, end, name, places.size() + 1);
    if (next) fail(broken + "doesn't follow its data");
    if (!isFilling(file, end, size))
        fail(name + " is broken: no header tells what the " + std::to_string(size - end) +
             " bytes behind HDU " + std::to_string(places.size()) + " are");
}

}  // namespace

void checkComplete(fitsfile* fits, const std::string& where) {
    if (fitscalls::isComplete(fits)) return;
    const cfitsiostate::Size end = cfitsiostate::dataEnd(fits);
    const long long heap = cfitsiostate::heapStart(fits);
    // The heap has to begin behind the rows and within the data. If it does, what remains is that
    // the file is too short.
    if (heap < cfitsiostate::mainDataSize(fits) || heap > end - cfitsiostate::dataStart(fits))
        fail(where + " is broken: its heap can't begin at byte " + std::to_string(heap) +
             " of its data");
    // The end is limited to LLONG_MAX before the cast, since a broken header can ask for more than
    // long long holds.
    fail(where + " is cut short: its data end at byte " +
         std::to_string(static_cast<long long>(std::min<cfitsiostate::Size>(end, LLONG_MAX))) +
         ", the file at " + std::to_string(cfitsiostate::fileSize(fits)));
}

std::vector<HduPlace> findHdus(fitsfile* fits, const std::string& name,
                               const std::string& location) {
    int status = 0, start = 0, next = 1;
    fits_get_hdu_num(fits, &start);
    std::vector<HduPlace> places;
    // The loop also ends on an error, which stays in status until the check below.
    for (; fitscalls::moveTo(fits, next, &status); ++next) {
        LONGLONG header = 0, data = 0, end = 0;
        fits_get_hduaddrll(fits, &header, &data, &end, &status);
        checkComplete(fits, storedPath(name));
        places.push_back({header, data, end});
    }
    // Goes before the check of status, so that its closer description of a broken header is thrown
    // instead of CFITSIO's.
    if (!location.empty()) checkNothingFollows(location, name, places);
    check(status, "reading HDU " + std::to_string(next) + " of " + name);
    // Makes the caller's HDU current again; after a throw above, another one may be.
    fits_movabs_hdu(fits, start, nullptr, &status);
    check(status, "reading " + name);
    return places;
}

void checkWhole(fitsfile* fits, const std::string& name) {
    const std::string location = storedPath(name);
    findHdus(fits, name, isPlain(location) ? location : "");
    // Walking over the HDUs needn't touch all packed bytes, so the file is unpacked once more and
    // the result dropped.
    if (gzip::isPacked(location)) gzip::unpack(location, "/dev/null");
}

std::string storedPath(const std::string& name) {
    // The plain file wins when both exist. When neither does, the plain path is returned.
    const std::string path = zwutils::currentPath(name);
    return std::filesystem::exists(path) || !std::filesystem::exists(path + ".gz") ? path
                                                                                   : path + ".gz";
}

bool isPlain(const std::string& location) {
    // The array starts out as zeros, so a missing or shorter file compares unequal and gives
    // false.
    char start[6] = "";
    std::ifstream(location, std::ios::binary).read(start, sizeof start);
    return std::string(start, sizeof start) == "SIMPLE";
}

std::string makeRoom(std::string header, int newCards) {
    // Blank cards may follow the last keyword already, before END or after it.
    const std::string endCard = "END" + std::string(cardSize - 3, ' ');
    size_t end = header.size() - cardSize;
    while (end > 0 && header.compare(end, cardSize, endCard) != 0) end -= cardSize;
    // Counts the cards up to the last one that isn't blank. With 10 such cards and 30 new ones, 41
    // cards need 3280 bytes, which become two blocks, or 72 cards; END goes into the last and 61
    // blank ones lie before it.
    const size_t used = end == 0 ? 0 : header.find_last_not_of(' ', end - 1) / cardSize + 1;
    const size_t size = std::max(header.size(), (used + newCards + 1) * cardSize);
    // The old END must be blanked, or readers would stop there and miss cards added behind it.
    header.replace(end, cardSize, cardSize, ' ');
    header.resize((size + blockSize - 1) / blockSize * blockSize, ' ');
    return header.replace(header.size() - cardSize, cardSize, endCard);
}

void copyHdus(const std::string& input, const std::vector<HduPlace>& places,
              const std::string& output, int newCards) {
    const DiskFile source(input, DiskFile::Mode::read);
    DiskFile copy(output, DiskFile::Mode::create);
    const long long sourceSize = source.size();
    long long end = 0;
    for (const HduPlace& place : places) {
        std::string header(place.data - place.header, ' ');
        source.read(place.header, header.data(), place.data - place.header);
        header = makeRoom(withoutRepeatedCards(std::move(header)), newCards);
        copy.write(end, header.data(), static_cast<long long>(header.size()));
        end += static_cast<long long>(header.size());
        // Some writers don't fill the last block of a file; the copy's is filled.
        const long long size = std::min(place.end, sourceSize) - place.data;
        copy.copyFrom(source, place.data, end, size);
        // Moves on by the full length even where less was copied. If 2000 bytes of a last block of
        // 2880 exist, the resize below adds the other 880.
        end += place.end - place.data;
    }
    copy.resize(end);
    copy.close();
}

void copyHdus(fitsfile* source, const std::string& output, int newCards) {
    int status = 0;
    fitsfile* copy = nullptr;
    fits_create_diskfile(&copy, output.c_str(), &status);
    for (int hdu = 1; fitscalls::moveTo(source, hdu, &status); ++hdu) {
        fits_copy_hdu(source, copy, newCards, &status);
        leaveOutRepeatedCards(copy, &status);
    }
    // Closing has a status of its own, so the copy is closed after a failure too and the first
    // error is the one reported.
    int closing = 0;
    if (copy) zwutils::closeWritten(copy, &closing);
    check(status ? status : closing, "writing " + output);
}

}  // namespace qorfits

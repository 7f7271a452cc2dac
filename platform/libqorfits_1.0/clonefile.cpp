#include "clonefile.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <fstream>

#include "conversion.h"
#include "diskfile.h"
#include "errors.h"
#include "libzwutils_2.7/gzip.h"
#include "libzwutils_2.7/outputs.h"

namespace qorfits {
namespace {

constexpr size_t blockSize = 2880, cardSize = 80;

}  // namespace

void checkComplete(fitsfile* fits, const std::string& where) {
    const FITSfile& state = *fits->Fptr;
    // Broken sizes have products beyond 64 bits.
    const Wide rows = state.hdutype == IMAGE_HDU
                          ? static_cast<Wide>(state.heapstart)
                          : static_cast<Wide>(state.numrows) * state.rowlength;
    const Wide size = rows + state.heapsize;  // which includes the gap before the heap
    const Wide end = state.datastart + size;
    if (end > state.filesize)
        fail(where + " is cut short: its data end at byte " +
             std::to_string(static_cast<long long>(std::min<Wide>(end, LLONG_MAX))) +
             ", the file at " + std::to_string(state.filesize));
    if (state.heapstart < rows || state.heapstart > size)
        fail(where + " is broken: its heap can't begin at byte " + std::to_string(state.heapstart) +
             " of its data");
}

std::vector<HduPlace> findHdus(fitsfile* fits, const std::string& name) {
    int status = 0, count = 0, start = 0;
    fits_get_hdu_num(fits, &start);
    fits_get_num_hdus(fits, &count, &status);
    std::vector<HduPlace> places;
    for (int hdu = 1; hdu <= count; ++hdu) {
        LONGLONG header = 0, data = 0, end = 0;
        fits_movabs_hdu(fits, hdu, nullptr, &status);
        fits_get_hduaddrll(fits, &header, &data, &end, &status);
        check(status, "reading HDU " + std::to_string(hdu) + " of " + name);
        checkComplete(fits, name);
        places.push_back({header, data, end});
    }
    fits_movabs_hdu(fits, start, nullptr, &status);
    check(status, "reading " + name);
    return places;
}

void checkNothingFollows(const std::string& location, const std::string& name,
                         const std::vector<HduPlace>& places) {
    const DiskFile file(location, DiskFile::Mode::read);
    std::string card(cardSize, ' ');
    const auto readCard = [&](long long at) { file.read(at, card.data(), cardSize); };
    const long long lastCard = file.size() - static_cast<long long>(cardSize);
    long long at = places.back().end;
    // A wrong size may have led into the middle of the data.
    for (; at <= lastCard; at += blockSize) {
        readCard(at);
        if (card.starts_with("XTENSION")) break;
    }
    if (at > lastCard) return;
    const std::string count = std::to_string(places.size());
    if (at > places.back().end)
        fail("HDU " + count + " of " + name + " is broken: the next one doesn't follow its data");
    // Asked for its reasons, CFITSIO may read beyond its memory.
    while (!card.starts_with("END     ") && at + static_cast<long long>(cardSize) <= lastCard)
        readCard(at += cardSize);
    const long long blocks = at / static_cast<long long>(blockSize) + 1;
    const bool whole =
        card.starts_with("END     ") && blocks * static_cast<long long>(blockSize) <= file.size();
    const std::string header = "the header of HDU " + std::to_string(places.size() + 1);
    fail(whole ? header + " of " + name + " is broken" : name + " is cut short within " + header);
}

void checkWhole(fitsfile* fits, const std::string& name) {
    const std::vector<HduPlace> places = findHdus(fits, name);
    const std::string location = storedPath(name);
    if (gzip::isPacked(location)) gzip::unpack(location, "/dev/null");
    if (isPlain(location)) checkNothingFollows(location, name, places);
}

std::string storedPath(const std::string& name) {
    const std::string path = currentPath(name);
    return std::filesystem::exists(path) || !std::filesystem::exists(path + ".gz") ? path
                                                                                   : path + ".gz";
}

bool isPlain(const std::string& location) {
    char start[6] = "";
    std::ifstream(location, std::ios::binary).read(start, sizeof start);
    return std::string(start, sizeof start) == "SIMPLE";
}

std::string makeRoom(std::string header, int spareCards) {
    // Blank cards may follow the last keyword already, before END or after it.
    const std::string endCard = "END" + std::string(cardSize - 3, ' ');
    size_t end = header.size() - cardSize;
    while (end > 0 && header.compare(end, cardSize, endCard) != 0) end -= cardSize;
    const size_t used = end == 0 ? 0 : header.find_last_not_of(' ', end - 1) / cardSize + 1;
    const size_t cards = used + spareCards + 1;
    const size_t blocks = (cards * cardSize + blockSize - 1) / blockSize;
    header.replace(end, cardSize, cardSize, ' ');
    header.resize(std::max(header.size(), blocks * blockSize), ' ');
    return header.replace(header.size() - cardSize, cardSize, endCard);
}

void copyHdus(const std::string& input, const std::vector<HduPlace>& places,
              const std::string& output, int spareCards) {
    const DiskFile source(input, DiskFile::Mode::read);
    DiskFile copy(output, DiskFile::Mode::create);
    const long long sourceSize = source.size();
    long long end = 0;
    for (const HduPlace& place : places) {
        std::string header(place.data - place.header, ' ');
        source.read(place.header, header.data(), place.data - place.header);
        header = makeRoom(std::move(header), spareCards);
        copy.write(end, header.data(), static_cast<long long>(header.size()));
        end += static_cast<long long>(header.size());
        // Some writers don't fill the last block of a file; the copy's is filled.
        const long long size = std::min(place.end, sourceSize) - place.data;
        copy.copyFrom(source, place.data, end, size);
        end += place.end - place.data;
    }
    copy.resize(end);
    copy.close();
}

void copyHdus(fitsfile* source, const std::string& output, int spareCards) {
    int status = 0, count = 0;
    fitsfile* copy = nullptr;
    fits_get_num_hdus(source, &count, &status);
    fits_create_diskfile(&copy, output.c_str(), &status);
    for (int hdu = 1; hdu <= count; ++hdu) {
        fits_movabs_hdu(source, hdu, nullptr, &status);
        fits_copy_hdu(source, copy, spareCards, &status);
    }
    int closing = 0;
    if (copy) closeWritten(copy, &closing);
    check(status ? status : closing, "writing " + output);
}

}  // namespace qorfits

#include "clonefile.h"

#include <algorithm>

#include "diskfile.h"
#include "errors.h"

namespace qorfits {
namespace {

constexpr size_t blockSize = 2880, cardSize = 80;

}  // namespace

void checkComplete(fitsfile* fits, const std::string& where) {
    const FITSfile& state = *fits->Fptr;
    // The size of a heap includes the gap that may lie before it.
    const long long rows =
        state.hdutype == IMAGE_HDU ? state.heapstart : state.numrows * state.rowlength;
    const long long end = state.datastart + rows + state.heapsize;
    if (end > state.filesize)
        fail(where + " is cut short: its data end at byte " + std::to_string(end) +
             ", the file at " + std::to_string(state.filesize));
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

void checkNothingFollows(const std::string& path, const std::vector<HduPlace>& places) {
    const DiskFile file(path, DiskFile::Mode::read);
    std::string card(cardSize, ' ');
    const auto readCard = [&](long long at) { file.read(at, card.data(), cardSize); };
    const long long lastCard = file.size() - static_cast<long long>(cardSize);
    long long at = places.back().end;
    if (at > lastCard) return;
    readCard(at);
    if (!card.starts_with("XTENSION")) return;
    // Asked for its reasons, CFITSIO may read beyond its memory.
    while (!card.starts_with("END     ") && at + static_cast<long long>(cardSize) <= lastCard)
        readCard(at += cardSize);
    const long long blocks = at / static_cast<long long>(blockSize) + 1;
    const bool whole =
        card.starts_with("END     ") && blocks * static_cast<long long>(blockSize) <= file.size();
    const std::string header = "the header of HDU " + std::to_string(places.size() + 1);
    fail(whole ? header + " of " + path + " is broken" : path + " is cut short within " + header);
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
    if (copy) fits_close_file(copy, &closing);
    check(status ? status : closing, "writing " + output);
}

}  // namespace qorfits

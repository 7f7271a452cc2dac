/// Texts from the cells of FITS tables. The FITS library writes each one whole, whatever room it
/// has, and the width that it tells is that of the display, which the file chooses.
#pragma once

#include <fitsio.h>

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "cfitsiostate/cfitsiostate.h"

namespace celltexts {

/// Texts of at most longest characters, where nothing else is known of the column.
inline std::vector<std::string> readLimited(fitsfile* table, int column, LONGLONG row,
                                            LONGLONG element, std::size_t count,
                                            std::size_t longest, std::string null, int* status) {
    const std::size_t room = std::max(longest, null.size()) + 1;
    std::vector<char> buffer(*status ? 0 : count * room);
    std::vector<char*> texts;
    for (std::size_t start = 0; start < buffer.size(); start += room)
        texts.push_back(&buffer[start]);
    int anyNull = 0;  // the library needs a place for it
    fits_read_col(table, TSTRING, column, row, element, std::ssize(texts), null.data(),
                  texts.data(), &anyNull, status);
    return {texts.begin(), texts.end()};
}

/// The text that a row's list of characters is, read as bytes: from lists of several thousand
/// characters on, the library reads texts beyond its buffers.
inline std::string readList(fitsfile* table, int column, LONGLONG row, const std::string& null,
                            int* status) {
    LONGLONG length = 0, offset = 0;
    fits_read_descriptll(table, column, row, &length, &offset, status);
    if (*status || length == 0) return "";
    if (length < 0 || offset < 0 || length > cfitsiostate::heapSize(table) - offset) {
        *status = BAD_HEAP_PTR;
        return "";
    }
    std::string text(length, '\0');
    int anyNull = 0;
    fits_read_col(table, TBYTE, column, row, 1, length, nullptr, text.data(), &anyNull, status);
    text.resize(std::strlen(text.c_str()));
    if (text.empty()) return null;
    while (text.size() > 1 && text.back() == ' ') text.pop_back();  // as for other texts
    return text;
}

/// The texts from an element on, one for each that the column has from there; a row's list of
/// characters is one text. null is the text of nulls. After an error there may be fewer.
inline std::vector<std::string> read(fitsfile* table, int column, LONGLONG row, LONGLONG element,
                                     LONGLONG count, const std::string& null, int* status) {
    int type = 0, shown = 0;
    LONGLONG stored = 0;
    fits_get_coltypell(table, column, &type, nullptr, &stored, status);
    if (type == TSTRING)
        return readLimited(table, column, row, element, count, stored, null, status);
    if (type != -TSTRING) {
        fits_get_col_display_width(table, column, &shown, status);
        return readLimited(table, column, row, element, count, shown, null, status);
    }
    std::vector<std::string> texts;
    for (LONGLONG end = row + count; row < end && *status == 0; ++row)
        texts.push_back(readList(table, column, row, null, status));
    return texts;
}

}  // namespace celltexts

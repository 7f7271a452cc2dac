/*
 * Reads single values and short arrays from FITS keywords and columns into untyped memory, where
 * the datatype code tells how wide a value is. A keyword goes before a column of the same name, in
 * C_SPII_read_key as in C_SPII_read_col. C_SPII_get_key and C_SPII_get_col just fix the row and
 * pass the work on. C_SPII_read_col itself starts with C_SPII_get_key and relies on it to leave
 * the array's first element as it was when the keyword can't be read.
 */
#include <algorithm>
#include <cstdio>
#include <cstring>

#include "fitscalls/fitscalls.h"
#include "spectralfiles/spectralfiles.h"
#include "zwio.h"

namespace {

bool isNumber(int datatype) { return datatype == TINT || datatype == TLONG || datatype == TFLOAT; }

// TINT and TFLOAT share one size here, so copies of floats rely on float being as wide as int.
// Texts have no fixed size; bytesOf measures them itself.
size_t sizeOf(int datatype) { return datatype == TLONG ? sizeof(long) : sizeof(int); }

std::string textOf(int datatype, const void* value) {
    if (datatype == TSTRING) return static_cast<const char*>(value);
    if (datatype == TINT) return std::to_string(*static_cast<const int*>(value));
    if (datatype == TLONG) return std::to_string(*static_cast<const long*>(value));
    return std::to_string(*static_cast<const float*>(value));
}

// The bytes of a value, which stay when a failed read changes it.
std::string bytesOf(int datatype, const void* value) {
    const char* bytes = static_cast<const char*>(value);
    return {bytes, datatype == TSTRING ? std::strlen(bytes) + 1 : sizeOf(datatype)};
}

template <typename Read, typename Value = Read>
int readNumber(fitsfile* file, const char* name, void* value) {
    int status = 0;
    // The value is written only once a number is there. Read and Value differ for TLONG, which is
    // read as long long and stored as long.
    if (const auto number = fitscalls::readKey<Read>(file, name, &status))
        *static_cast<Value*>(value) = *number;
    return status;
}

int readKeyword(fitsfile* file, int datatype, const char* name, void* value) {
    if (datatype == TINT) return readNumber<int>(file, name, value);
    if (datatype == TLONG) return readNumber<long long, long>(file, name, value);
    if (datatype == TFLOAT) return readNumber<float>(file, name, value);
    int status = 0;
    return fits_read_key(file, datatype, name, value, nullptr, &status);
}

int readKeywordOrCell(fitsfile* file, int datatype, const char* name, long row, void* value) {
    const fitscalls::Quiet quiet;
    int status = readKeyword(file, datatype, name, value);
    // A row of 0 ends the search at the keyword, which is how C_SPII_get_key leaves out columns.
    if (status == 0 || row <= 0) return status;
    status = 0;
    int column = 0, type = 0;
    long width = 0;
    // CFITSIO's calls return at once when they are handed an error status, so a missing column
    // passes through the next ones and its status comes out at the end. The type is still 0 then,
    // and the test of the width doesn't apply.
    fits_get_colnum(file, CASEINSEN, const_cast<char*>(name), &column, &status);
    fits_get_coltype(file, column, &type, &width, nullptr, &status);
    if (type == TSTRING && width >= FLEN_VALUE) return BAD_ELEM_NUM;  // the caller has no room
    void* target = datatype == TSTRING ? &value : value;  // texts are read through a list of them
    fits_read_col(file, datatype, column, row, 1, 1, nullptr, target, nullptr, &status);
    return status;
}

int reportFailure(const char* what, const char* name, int status) {
    std::printf("***C_SPII_read_col: Failed to %s named %s\n", what, name);
    fits_report_error(stderr, status);
    std::printf("\n");
    return status;
}

void copyToAll(int datatype, long n, void* array) {
    // The first element is the source: an n of 0 or 1 copies nothing, an n of 4 writes the
    // elements 1 to 3.
    const size_t size = sizeOf(datatype);
    for (long i = 1; i < n; ++i) std::memcpy(static_cast<char*>(array) + i * size, array, size);
}

}  // namespace

int C_SPII_read_key(fitsfile* file, int datatype, const char* keyname, long row, void* value,
                    const void* defaultValue) {
    const bool supported = datatype == TSTRING || isNumber(datatype);
    // The default is copied before the read because value and defaultValue may be the same memory,
    // as they are in C_SPII_read_col.
    const std::string fallback = supported ? bytesOf(datatype, defaultValue) : "";
    const int status = readKeywordOrCell(file, datatype, keyname, row, value);
    if (!supported) {
        zovtaq_chat(1, "%d is an unsupported datatype in C_SPII_read_key\n", datatype);
    } else if (status != 0) {
        std::memcpy(value, fallback.data(), fallback.size());
        zovtaq_chat(1, "***C_SPII_read_key: Cannot find %s keyword - setting it to %s\n", keyname,
                    textOf(datatype, value).c_str());
    } else {
        zovtaq_chat(5, " %s = %s\n", keyname, textOf(datatype, value).c_str());
    }
    return status;
}

int C_SPII_get_key(fitsfile* file, int datatype, const char* keyname, void* value,
                   const void* defaultValue) {
    return C_SPII_read_key(file, datatype, keyname, 0, value, defaultValue);
}

int C_SPII_read_col(fitsfile* file, int datatype, const char* name, long row, long n, void* array) {
    if (!isNumber(datatype)) {
        std::printf("%d is an unsupported datatype in C_SPII_read_col\n", datatype);
        return 0;
    }
    // The array serves as its own default, so it must have a first element that can be read, even
    // for an n of 0.
    if (C_SPII_get_key(file, datatype, name, array, array) == 0) {
        zovtaq_chat(5, "%s = %s read from keyword\n", name, textOf(datatype, array).c_str());
        copyToAll(datatype, n, array);
        return 0;
    }
    int status = 0, column = 0;
    long repeat = 0;
    if (fits_get_colnum(file, CASEINSEN, const_cast<char*>(name), &column, &status))
        return reportFailure("find column or keyword", name, status);
    if (fits_get_coltype(file, column, nullptr, &repeat, nullptr, &status))
        return reportFailure("read information about the column", name, status);
    // An n of 0 still asks for one element. A cell of 10 values gives 4 of them for an n of 4; for
    // an n of 100 it gives 10 and the other 90 stay as they were.
    const long elements = std::min(repeat, std::max(n, 1L));
    if (fits_read_col(file, datatype, column, row, 1, elements, nullptr, array, nullptr, &status))
        return reportFailure("read column or keyword", name, status);
    if (repeat != 1) {
        zovtaq_chat(5, "%s read from column %d\n", name, column);
        return 0;
    }
    zovtaq_chat(5, "%s = %s read from scalar column %d\n", name, textOf(datatype, array).c_str(),
                column);
    copyToAll(datatype, n, array);
    return 0;
}

int C_SPII_get_col(fitsfile* file, int datatype, const char* name, long n, void* array) {
    return C_SPII_read_col(file, datatype, name, 1, n, array);
}

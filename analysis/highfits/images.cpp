/*
 * Reads an image into separately allocated rows, and releases it. ReadImage moves the pointer to
 * each row, and the one to the list of rows, so that image[row][column] works with the caller's
 * own first numbers. ReleaseImage undoes both moves, and so needs the same type, firstCol,
 * firstRow and lastRow. pixelSize decides which types both functions accept.
 */
#include "images.h"

#include <cstddef>
#include <cstdlib>

#include "layername.h"
#include "reports/messages.h"

namespace {

/// 0 for a type that no image has.
std::size_t pixelSize(ValueType type) {
    // A type added here needs a case in readPixels, which reads those it doesn't know as bytes.
    switch (type) {
        case valueBits:
            return 1;
        case valueShort:
            return 2;
        case valueFloat:
        case valueFixedFloat:
            return 4;
        case valueDouble:
        case valueInteger:
            return 8;
        default:
            return 0;
    }
}

void readPixels(fitsfile* file, ValueType type, double null, LONGLONG first, LONGLONG count,
                void* pixels) {
    // first counts from 1. Undefined pixels receive null, converted to the pixels' type; 0
    // switches off CFITSIO's check for them.
    int anyNull = 0, status = 0;
    const char* function = "ffgpvb";
    switch (type) {
        case valueFloat:
        case valueFixedFloat:
            function = "ffgpve";
            fits_read_img_flt(file, 0, first, count, float(null), static_cast<float*>(pixels),
                              &anyNull, &status);
            break;
        case valueDouble:
            function = "ffgpvd";
            fits_read_img_dbl(file, 0, first, count, null, static_cast<double*>(pixels), &anyNull,
                              &status);
            break;
        case valueShort:
            function = "ffgpvi";
            fits_read_img_sht(file, 0, first, count, short(null), static_cast<short*>(pixels),
                              &anyNull, &status);
            break;
        case valueInteger:
            function = "ffgpvj";
            fits_read_img_lng(file, 0, first, count, long(null), static_cast<long*>(pixels),
                              &anyNull, &status);
            break;
        default:
            fits_read_img_byt(file, 0, first, count, static_cast<unsigned char>(null),
                              static_cast<unsigned char*>(pixels), &anyNull, &status);
    }
    if (status)
        Error("ReadImage", "FITSIO routine %s returned error #%d - aborting", function, status);
}

/// Where the pixel of column 0 would stand, and back.
void* shifted(void* row, std::ptrdiff_t columns, std::size_t size) {
    return static_cast<char*>(row) + columns * std::ptrdiff_t(size);
}

}  // namespace

void** ReadImage(fitsfile* file, ValueType type, double nullValue, int firstCol, int lastCol,
                 int firstRow, int lastRow) {
    const std::size_t size = pixelSize(type);
    if (size == 0) {
        Error("ReadImage", "Type of image is unkown - cannot proceed");
        return nullptr;
    }
    // Both last numbers are included: columns 1 to 3 make 3.
    const std::size_t rows = lastRow - firstRow + 1, columns = lastCol - firstCol + 1;
    auto** image = static_cast<void**>(std::calloc(rows, sizeof(void*)));
    if (!image) {
        Error("ReadImage", "Failed to allocate %4.1lf Mb for data vector in file \"%s\" line #%d",
              double(rows * sizeof(void*)) / (1 << 20), highfits::layerName.file,
              highfits::layerName.imageLine);
        return nullptr;
    }
    for (std::size_t k = 0; k < rows; ++k) {
        void* row = std::calloc(columns, size);
        if (!row) {
            Error("ReadImage", "Cannot allocate space for row #%u", unsigned(firstRow + k));
            // Releases the rows before this one. If k is 0, the last row lies below firstRow, so
            // only the list is freed.
            ReleaseImage(image - firstRow, type, firstCol, lastCol, firstRow,
                         firstRow + int(k) - 1);
            return nullptr;
        }
        // The pixels are taken without gaps: with 4 columns, k = 1 starts at pixel 5, even if the
        // image is wider.
        readPixels(file, type, nullValue, LONGLONG(k * columns + 1), LONGLONG(columns), row);
        // With firstCol 1 and 4-byte pixels the pointer goes back 4 bytes, so that column 1 is the
        // first allocated pixel.
        image[k] = shifted(row, -firstCol, size);
    }
    return image - firstRow;
}

int ReleaseImage(void** image, ValueType type, int firstCol, int, int firstRow, int lastRow) {
    if (!image) return 0;
    const std::size_t size = pixelSize(type);
    if (size == 0) {
        Error("ReleaseImage", "Type of image is unkown - cannot release it");
        return 1;
    }
    // free needs the address that calloc gave: another firstCol or pixel size than at reading
    // could lead to a different one.
    for (int row = firstRow; row <= lastRow; ++row) std::free(shifted(image[row], firstCol, size));
    std::free(image + firstRow);
    return 0;
}

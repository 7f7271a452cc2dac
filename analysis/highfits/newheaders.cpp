/*
 * Makes the headers that a new primary HDU or binary table starts with. AddCard appends, so the
 * calls stand in the order that FITS demands of these keywords. For a table, NewBintableHeader
 * comes first, then the columns, then EndBintableHeader, which fills in the row width and the
 * number of columns, both 0 until then; the number of rows stays 0 here.
 */
#include <new>
#include <string>

#include "cards.h"
#include "reports/messages.h"

namespace {

void addInteger(FitsHeader& header, const char* keyword, std::int64_t value, const char* comment) {
    AddCard(&header, keyword, valueInteger, &value, comment);
}

std::int64_t bitsPerPixel(ValueType type) {
    switch (type) {
        case valueByte:
            return 8;
        // Negative sizes stand for floating-point pixels in FITS.
        case valueFloat:
        case valueFixedFloat:
            return -32;
        case valueDouble:
        case valueFixedDouble:
            return -64;
        case valueShort:
            return 16;
        case valueInteger:
            return 32;
        default:
            Error("NewPrimaryHeader", "Improper data type");
            PrgExit(exitMiscellaneous);
    }
}

}  // namespace

FitsHeader NewPrimaryHeader(ValueType type, int naxis, const std::int64_t* naxes,
                            const char* const* naxisComments, int extend) {
    FitsHeader header = EmptyHeader();
    header.type = IMAGE_HDU;
    AddCard(&header, "SIMPLE", valueLogical, nullptr, "file does conform to FITS standard");
    addInteger(header, "BITPIX", bitsPerPixel(type), "number of bits per data pixel");
    header.naxis = naxis;
    addInteger(header, "NAXIS", naxis, "number of data axes");
    // The header gets its own copy of the axis lengths, where naxes[0] belongs to NAXIS1. With
    // naxis 0, neither naxes nor naxisComments is read.
    header.naxes = new (std::nothrow) std::int64_t[naxis];
    if (!header.naxes) {
        Error("EmptyHeader", "Unable to allocate memory for new header.");
        PrgExit(exitMemory);
    }
    for (int i = 0; i < naxis; ++i) {
        header.naxes[i] = naxes[i];
        addInteger(header, ("NAXIS" + std::to_string(i + 1)).c_str(), naxes[i], naxisComments[i]);
    }
    // A logical card takes a byte. The comparison makes it 0 or 1, where a plain conversion would
    // turn 256 into 0.
    const unsigned char hasExtensions = extend != 0;
    AddCard(&header, "EXTEND", valueLogical, &hasExtensions,
            extend ? "FITS dataset may contain extensions"
                   : "FITS dataset does not contain extensions");
    return header;
}

// A primary header is complete once NewPrimaryHeader returns.
void EndPrimaryHeader() {}

FitsHeader NewBintableHeader(unsigned rowsPerBuffer, BintableInfo* table) {
    *table = {};
    table->rowsPerBuffer = rowsPerBuffer;
    FitsHeader header = EmptyHeader();
    header.type = BINARY_TBL;
    AddCard(&header, "XTENSION", valueText, "BINTABLE", "binary table extension");
    addInteger(header, "BITPIX", 8, "8-bit bytes");
    addInteger(header, "NAXIS", 2, "2-dimensional binary table");
    addInteger(header, "NAXIS1", 0, "width of table in bytes");
    addInteger(header, "NAXIS2", 0, "number of rows in table");
    addInteger(header, "PCOUNT", 0, "size of special data area");
    addInteger(header, "GCOUNT", 1, "one data group (required keyword)");
    addInteger(header, "TFIELDS", 0, "number of fields in each row");
    return header;
}

void EndBintableHeader(FitsHeader* header, const BintableInfo* table) {
    // SetJVal leaves the cards where they are; AddCard would move them to the end, out of the
    // required order.
    SetJVal(header, "NAXIS1", table->rowWidth);
    SetJVal(header, "TFIELDS", table->nCols);
}

/*
 * Shared steps for reading texts, finding tables and converting units, used by the loaders of
 * matrices, areas and spectra. Texts that are missing become a fallback. Errors are kept as
 * CFITSIO statuses and messages until reportStatus prints them.
 */
#include "spectralfiles/reading.h"

#include <cstdio>

#include "fitscalls/unittexts.h"
#include "spectralfiles/spectralfiles.h"

namespace spectralfiles {

std::string readText(fitsfile* file, const char* keyword, const char* fallback) {
    // The fallback is copied into this buffer whole, so it has to fit into FLEN_VALUE characters
    // with its closing null.
    char text[FLEN_VALUE];
    if (C_SPII_get_key(file, TSTRING, keyword, text, fallback)) return text;
    // A long one goes on in further lines of the header.
    return fitscalls::readKey<std::string>(file, keyword).value_or(text);
}

std::string readFirstText(fitsfile* file, std::initializer_list<const char*> keywords) {
    char text[FLEN_VALUE] = "UNKNOWN";
    // Each failed try puts "UNKNOWN" back into the text, so that is the result when none is there.
    for (const char* keyword : keywords)
        if (C_SPII_get_key(file, TSTRING, keyword, text, "UNKNOWN") == 0) break;
    return text;
}

std::string readUnit(fitsfile* file, const char* column) {
    const std::string keyword = "TUNIT" + std::to_string(fitscalls::findColumn(file, column));
    return readText(file, keyword.c_str(), "");
}

bool isAt(fitsfile* file, const char* name) {
    // A type of 0 is an image for CFITSIO, so a failed query counts as not being at the table.
    int type = 0, status = 0;
    fits_get_hdu_type(file, &type, &status);
    return type == BINARY_TBL && fitscalls::isCalled(file, name);
}

int moveTo(fitsfile* file, const char* name, int extensionVersion) {
    if (extensionVersion == 0 && isAt(file, name)) return 0;
    const auto versionHere = [&](int ifNone) {
        return fitscalls::readKey<int>(file, "EXTVER").value_or(ifNone);
    };
    // Without a version asked for, the current table's EXTVER is the one to match, or 0 if it has
    // none. From a matrix of version 2, the EBOUNDS of version 2 is preferred to an earlier one of
    // version 1.
    const int version = extensionVersion ? extensionVersion : versionHere(0);
    int first = 0, status = 0, here = 0;
    fits_get_hdu_num(file, &here);
    // The first HDU can't be a table, so the search starts at the second.
    for (int hdu = 2; fitscalls::moveTo(file, hdu, &status); ++hdu) {
        if (!isAt(file, name)) continue;
        // A table without EXTVER counts as version 1, the FITS default.
        if (version == 0 || versionHere(1) == version) return 0;
        if (first == 0) first = hdu;
    }
    const bool isFound = extensionVersion == 0 && first > 0;
    // Moving needs a fresh status, as an error left from the search would keep CFITSIO from
    // moving.
    int moving = 0;
    fits_movabs_hdu(file, isFound ? first : here, nullptr, &moving);
    if (isFound) return moving;
    return status ? status : BAD_HDU_NUM;
}

void convert(fitsfile* file, std::initializer_list<const char*> names, const char* unit,
             int* status) {
    if (*status) return;
    try {
        fitscalls::convertColumns(file, names, unit);
    } catch (const std::runtime_error& error) {
        // The text goes onto CFITSIO's message stack, where reportStatus finds it.
        fits_write_errmsg(error.what());
        *status = BAD_DATATYPE;
    }
}

void convertAreas(fitsfile* file, const char* column, int* status) {
    constexpr auto unit = "cm**2";
    if (fitscalls::unitFactor(readUnit(file, column), unit)) convert(file, {column}, unit, status);
}

int reportStatus(int status) {
    if (status == 0) return 0;
    fits_report_error(stderr, status);
    std::printf("\n");
    return status;
}

}  // namespace spectralfiles

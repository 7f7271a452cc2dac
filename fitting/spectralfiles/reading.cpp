#include "spectralfiles/reading.h"

#include <cstdio>

#include "spectralfiles/spectralfiles.h"
#include "text/text.h"

namespace spectralfiles {

std::string readText(fitsfile* file, const char* keyword, const char* fallback) {
    char text[FLEN_VALUE];
    if (C_SPII_get_key(file, TSTRING, keyword, text, fallback)) return text;
    // A long one goes on in further lines of the header.
    return fitscalls::readKey<std::string>(file, keyword).value_or(text);
}

std::string readFirstText(fitsfile* file, std::initializer_list<const char*> keywords) {
    char text[FLEN_VALUE] = "UNKNOWN";
    for (const char* keyword : keywords)
        if (C_SPII_get_key(file, TSTRING, keyword, text, "UNKNOWN") == 0) break;
    return text;
}

bool isAt(fitsfile* file, const char* name) {
    int type = 0, status = 0;
    fits_get_hdu_type(file, &type, &status);
    const auto current = fitscalls::readKey<std::string>(file, "EXTNAME");
    return type == BINARY_TBL && current && text::isEqualNoCase(*current, name);
}

int moveTo(fitsfile* file, const char* name, int extensionVersion) {
    int status = 0;
    if (extensionVersion == 0) {
        if (isAt(file, name)) return 0;
        const int version = fitscalls::readKey<int>(file, "EXTVER").value_or(0);
        const fitscalls::Quiet quiet;
        if (!fits_movnam_hdu(file, BINARY_TBL, const_cast<char*>(name), version, &status)) return 0;
        status = 0;
    }
    return fits_movnam_hdu(file, BINARY_TBL, const_cast<char*>(name), extensionVersion, &status);
}

int reportStatus(int status) {
    if (status == 0) return 0;
    fits_report_error(stderr, status);
    std::printf("\n");
    return status;
}

}  // namespace spectralfiles

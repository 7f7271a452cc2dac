#include "spectralfiles/reading.h"

#include <cstdio>

#include "spectralfiles/spectralfiles.h"

namespace spectralfiles {

std::string readText(fitsfile* file, const char* keyword, const char* fallback) {
    char text[FLEN_VALUE];
    if (C_SPII_get_key(file, TSTRING, keyword, text, fallback)) return text;
    // A long one goes on in further lines of the header.
    char* whole = nullptr;
    int status = 0;
    fits_read_key_longstr(file, keyword, &whole, nullptr, &status);
    const std::string value = status == 0 ? whole : text;
    fits_free_memory(whole, &status);
    return value;
}

std::string readFirstText(fitsfile* file, std::initializer_list<const char*> keywords) {
    char text[FLEN_VALUE] = "UNKNOWN";
    for (const char* keyword : keywords)
        if (C_SPII_get_key(file, TSTRING, keyword, text, "UNKNOWN") == 0) break;
    return text;
}

int reportStatus(int status) {
    if (status == 0) return 0;
    fits_report_error(stderr, status);
    std::printf("\n");
    return status;
}

}  // namespace spectralfiles

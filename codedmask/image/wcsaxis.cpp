/*
 * Writes and reads the FITS keywords of a coordinate axis, building their names from a stem, the
 * axis number and the letter of an alternate system, and recognizes units of count rate. The
 * CFITSIO calls share the caller's status, so after a first failure the later ones do nothing and
 * that failure is returned. The names of system and axis are read without this status and come out
 * empty when they are missing.
 */
#include <cctype>
#include <cstdio>
#include <cstring>
#include <string>

#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "tresvik.h"

using fitscalls::readKey, fitscalls::refusal;

namespace {

/// The name of an axis keyword.
struct Name {
    Name(const char* stem, int axis, const char* alt) {
        // Stem CTYPE, axis 1 and alt "A" give CTYPE1A; an empty alt gives CTYPE1. Anything beyond
        // 19 letters is cut off.
        std::snprintf(text, sizeof text, "%s%d%s", stem, axis, alt);
    }
    char text[20];
};

/// Texts have room for 70 letters.
void readText(fitsfile* fits, const std::string& name, char* text) {
    if (text) cfaces::toTerminated(readKey<std::string>(fits, name).value_or(""), text, FLEN_VALUE);
}

bool isGiven(const char* text) { return text && *text; }

}  // namespace

int write_wcsaxis(fitsfile* fptr, int axis, const char* alt, const char* wcsname, const char* wcsty,
                  const char* ctype, double crpix, double cdelt, double crval, const char* cunit,
                  int* status) {
    if (const int refused = refusal(fptr, status)) return refused;
    const auto writeText = [&](const char* name, const char* value, const char* comment) {
        fits_update_key(fptr, TSTRING, name, const_cast<char*>(value), comment, status);
    };
    const auto writeNumber = [&](const char* stem, double value, const char* comment) {
        fits_update_key(fptr, TDOUBLE, Name(stem, axis, alt).text, &value, comment, status);
    };
    const std::string systemName = std::string("WCSNAME") + alt;
    if (isGiven(wcsname)) writeText(systemName.c_str(), wcsname, "Coordinate system name");
    if (isGiven(wcsty)) writeText(Name("WCSTY", axis, alt).text, wcsty, "Coordinate system axis");
    // Unlike the other texts, CTYPE is written even when it is null or empty.
    writeText(Name("CTYPE", axis, alt).text, ctype ? ctype : "", "Name of coordinate");
    if (isGiven(cunit)) writeText(Name("CUNIT", axis, alt).text, cunit, "Units of coordinate axis");
    writeNumber("CRPIX", crpix, "Reference pixel position");
    writeNumber("CDELT", cdelt, "Pixel spacing in physical units");
    writeNumber("CRVAL", crval, "Coordinate value at reference pixel position");
    return *status;
}

int read_wcsaxis(fitsfile* fptr, int axis, const char* alt, char* wcsname, char* wcsty, char* ctype,
                 double* crpix, double* cdelt, double* crval, int* status) {
    if (const int refused = refusal(fptr, status)) return refused;
    readText(fptr, std::string("WCSNAME") + alt, wcsname);
    readText(fptr, Name("WCSTY", axis, alt).text, wcsty);
    // From here on a keyword that is asked for must exist: a missing one sets status, and the
    // outputs after it keep their old values.
    if (ctype) fits_read_key_str(fptr, Name("CTYPE", axis, alt).text, ctype, nullptr, status);
    if (crpix) fits_read_key_dbl(fptr, Name("CRPIX", axis, alt).text, crpix, nullptr, status);
    if (cdelt) fits_read_key_dbl(fptr, Name("CDELT", axis, alt).text, cdelt, nullptr, status);
    if (crval) fits_read_key_dbl(fptr, Name("CRVAL", axis, alt).text, crval, nullptr, status);
    return *status;
}

int is_units_rate(const char* units) {
    if (!units || std::strlen(units) >= 100) return 0;
    std::string plain;
    // The letters are unsigned because isspace and tolower are undefined for negative values.
    for (const unsigned char letter : std::string_view(units))
        if (!std::isspace(letter)) plain += static_cast<char>(std::tolower(letter));
    // Blanks are gone by now, so the second form is what "count s**(-1)" becomes, while "Count /
    // s" matches the first.
    return plain == "count/s" || plain == "counts**(-1)";
}

/*
 * Splits a file name with CFITSIO's parser and finds the HDU that its extension stands for. A
 * number is turned into an HDU at once, while a name needs the open file, so file_parse_path has
 * to fill the record before file_resolve_hdu searches.
 */
#include <charconv>
#include <cstring>
#include <string>
#include <string_view>

#include "fitscalls/fitscalls.h"
#include "maskrev.h"

int file_parse_path(const char* path, FileSpec* spec) {
    // The parser isn't told how large the arrays are.
    if (std::strlen(path) >= sizeof spec->infile) return URL_PARSE_ERROR;
    std::string copy = path;
    int status = 0;
    fits_parse_input_url(copy.data(), spec->urltype, spec->infile, spec->outfile, spec->extspec,
                         spec->rowfilter, spec->binspec, spec->colspec, &status);
    const std::string_view extension = spec->extspec;
    if (status || extension.empty()) return status;
    int number = 0;
    const char* const end = extension.data() + extension.size();
    const auto [stop, error] = std::from_chars(extension.data(), end, number);
    // Extensions count from 0 at the primary header, HDUs from 1, so [2] becomes 3. In [2A] the
    // number stops before the end, which makes it a name.
    spec->hdu = error == std::errc() && stop == end ? number + 1 : -1;
    return 0;
}

namespace {

/// The number of the HDU with that name. An extension comes before a primary header of the same
/// name.
int findHdu(fitsfile* file, const char* name, int* status) {
    for (int hdu = 2; fitscalls::moveTo(file, hdu, status); ++hdu)
        if (fitscalls::isCalled(file, name)) return hdu;
    if (fitscalls::moveTo(file, 1, status) && !fitscalls::isCalled(file, name))
        *status = BAD_HDU_NUM;
    // Also returned by a failed search, so the caller has to look at the status first.
    return 1;
}

}  // namespace

int file_resolve_hdu(FileSpec* spec, fitsfile* file) {
    if (spec->hdu > 0 || !*spec->extspec) return 0;
    int before = 0, status = 0, moving = 0;
    fits_get_hdu_num(file, &before);
    const int found = findHdu(file, spec->extspec, &status);
    if (status == 0)
        spec->hdu = found;
    else
        report_warning("unable to move to HDU '%s' [%d]\n", spec->extspec, status);
    // Uses a status of its own, since CFITSIO does nothing when the one passed in is already an
    // error.
    fits_movabs_hdu(file, before, nullptr, &moving);
    return status ? status : moving;
}

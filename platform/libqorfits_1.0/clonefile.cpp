#include "clonefile.h"

#include <filesystem>

#include "errors.h"

namespace qorfits {

fitsfile* copyFile(fitsfile* source, const std::string& input, const std::string& output,
                   int spare) {
    int status = 0, count = 0, start = 0;
    fits_get_hdu_num(source, &start);
    fitsfile* copy = nullptr;
    fits_create_diskfile(&copy, output.c_str(), &status);
    fits_get_num_hdus(source, &count, &status);
    for (int hdu = 1; hdu <= count; ++hdu) {
        fits_movabs_hdu(source, hdu, nullptr, &status);
        fits_copy_hdu(source, copy, spare, &status);
    }
    fits_movabs_hdu(copy, start, nullptr, &status);
    check(status, "copying " + input + " to " + output);
    return copy;
}

}  // namespace qorfits

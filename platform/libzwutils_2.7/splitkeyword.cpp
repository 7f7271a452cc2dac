#include <string>

#include "zwutils.h"

namespace {
double readKey(fitsfile* file, const std::string& keyword, int* status) {
    double value = 0;
    fits_read_key(file, TDOUBLE, keyword.c_str(), &value, nullptr, status);
    return value;
}
}  // namespace

double ZWget_frac_time(fitsfile* file, const char* keyword, int* status) {
    if (*status) return 0;
    fits_write_errmark();
    const double whole = readKey(file, keyword, status);
    if (*status == KEY_NO_EXIST) {
        // The letter behind a name of eight characters, the longest, takes the place of its last.
        const std::string stem = std::string(keyword).substr(0, 7);
        int splitStatus = 0;
        const double integer = readKey(file, stem + "I", &splitStatus);
        const double fraction = readKey(file, stem + "F", &splitStatus);
        if (splitStatus == 0) {
            *status = 0;
            fits_clear_errmark();
            return integer + fraction;
        }
    }
    fits_clear_errmark();
    return whole;
}

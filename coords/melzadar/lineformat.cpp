#include "lineformat.h"

#include <cstring>

namespace {

/// What follows the conversion that starts behind a percent sign; null when it is none of a real
/// number.
const char* behindConversion(const char* text) {
    const char* const digits = "0123456789";
    text += std::strspn(text, "-+ #0");
    text += std::strspn(text, digits);
    if (*text == '.') text += 1 + std::strspn(text + 1, digits);
    return *text && std::strchr("eEfFgG", *text) ? text + 1 : nullptr;
}

}  // namespace

bool takesFourNumbers(const std::string& format) {
    int conversions = 0;
    const char* rest = format.c_str();
    while ((rest = std::strchr(rest, '%'))) {
        if (rest[1] == '%') {
            rest += 2;
            continue;
        }
        rest = behindConversion(rest + 1);
        if (!rest) return false;
        ++conversions;
    }
    return conversions == 4;
}

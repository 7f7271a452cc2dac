/*
 * Prints the numerical routines' errors to standard output and supplies the limits of double. C++
 * callers come in through numericalError, which adds the library's name and goes on to xermsg_;
 * control returns to the caller whatever the level, so callers must leave their routine
 * themselves.
 */
#include "numericalmessages.h"

#include <cmath>
#include <cstdio>
#include <limits>
#include <string>

#include "numericalerror.h"

namespace {

/// Right-aligned in three columns, or stars.
std::string inThreeColumns(int number) {
    // 42 becomes " 42"; 1000 and -100 need four characters and become stars.
    const std::string text = std::to_string(number);
    return text.size() > 3 ? "***" : std::string(3 - text.size(), ' ') + text;
}

}  // namespace

void xermsg_(const char* library, const char* routine, const char* message, const int* error,
             const int* level, int libraryLength, int routineLength, int messageLength) {
    if (*level <= 0) return;
    std::printf(" %.*s:%.*s: %.*s\n", libraryLength, library, routineLength, routine, messageLength,
                message);
    std::printf(" ERRORCODE = %s\n", inThreeColumns(*error).c_str());
    std::printf(" RETCODE   = %s\n", inThreeColumns(*level).c_str());
}

void trenzal::numericalError(std::string_view routine, std::string_view message, int error,
                             int level) {
    constexpr std::string_view library = "SLATEC";
    // The lengths go along because a string_view needn't end in a null character.
    xermsg_(library.data(), routine.data(), message.data(), &error, &level, int(library.size()),
            int(routine.size()), int(message.size()));
}

double D1mach(int i) {
    using Limits = std::numeric_limits<double>;
    switch (i) {
        case 1:
            return Limits::min();
        case 2:
            return Limits::max();
        case 3:
            // Numbers just below 1 lie half as far apart as those just above it, whose spacing is
            // epsilon.
            return Limits::epsilon() / 2;
        case 4:
            return Limits::epsilon();
        case 5:
            return std::log10(2);
        default:
            trenzal::numericalError("d1mach", "Index out of bounds", 1);
            return 0;
    }
}

double d1mach_(const int* i) { return D1mach(*i); }

/// What the libraries of the coded-mask telescope have in common where they meet CFITSIO.
#pragma once

#include <fitsio.h>

#include <type_traits>

namespace fitscalls {

/// What a function with a status argument returns at once, 0 if it may begin. needed is a pointer
/// that it can't do without.
inline int refusal(const void* needed, int* status) {
    if (!status) return NULL_INPUT_PTR;
    if (*status == 0 && !needed) *status = NULL_INPUT_PTR;
    return *status;
}
inline int refusal(const void* needed, const void* alsoNeeded, int* status) {
    return refusal(needed ? alsoNeeded : nullptr, status);
}

/// While it lives, CFITSIO's messages are dropped.
class Quiet {
public:
    Quiet() { fits_write_errmark(); }
    ~Quiet() { fits_clear_errmark(); }
    Quiet(const Quiet&) = delete;
    Quiet& operator=(const Quiet&) = delete;
};

/// Reads a number that may be missing; its variable then stays as it is. Returns CFITSIO's status.
template <typename T>
int readKeyword(fitsfile* fits, const char* name, T& value) {
    static_assert(std::is_same_v<T, double> || std::is_same_v<T, int>);
    const Quiet quiet;
    T read = 0;
    int status = 0;
    fits_read_key(fits, std::is_same_v<T, int> ? TINT : TDOUBLE, name, &read, nullptr, &status);
    if (status == 0) value = read;
    return status;
}

/// The same for a text, of which a missing one becomes empty. There must be room for 70 letters.
inline int readKeyword(fitsfile* fits, const char* name, char* text) {
    const Quiet quiet;
    int status = 0;
    *text = '\0';
    if (fits_read_key_str(fits, name, text, nullptr, &status)) *text = '\0';
    return status;
}

}  // namespace fitscalls

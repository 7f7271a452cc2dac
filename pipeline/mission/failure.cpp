/*
 * Prints a printf-style message to stderr and then throws Failed with the status, so it never
 * returns.
 */
#include "failure.h"

#include <cstdarg>
#include <cstdio>

void pranzel::fail(int status, const char* format, ...) {
    va_list values;
    va_start(values, format);
    std::vfprintf(stderr, format, values);
    va_end(values);
    throw Failed{status};
}

/*
 * Formats a message, cut to 2047 characters if longer, and sets the status to what ZWerror_throw
 * returns for it.
 */
#include "raise.h"

#include <cstdarg>
#include <cstdio>

#include "zwutils.h"

int tumvel::raise(int* status, int code, const char* source, const char* format, ...) {
    char message[2048];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    return *status = ZWerror_throw(message, source, 0, code);
}

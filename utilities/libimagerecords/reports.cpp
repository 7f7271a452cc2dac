/*
 * Four functions in printf's manner put a label before a message and hand its arguments to one
 * shared writer. Errors and warnings are written at once; the other two depend on a process-wide
 * flag that starts as false.
 */
#include <cstdarg>
#include <cstdio>

#include "imagerecords.h"

namespace {
bool isVerbose = false;

// No newline is added, so a caller's format has to end with its own.
void write(std::FILE* stream, const char* label, const char* format, std::va_list arguments) {
    std::fputs(label, stream);
    std::vfprintf(stream, format, arguments);
}
}  // namespace

void report_set_verbose(int on) { isVerbose = on != 0; }

void report_error(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    write(stderr, "error: ", format, arguments);
    va_end(arguments);
}

void report_warning(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    write(stderr, "warning: ", format, arguments);
    va_end(arguments);
}

void report_status(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    if (isVerbose) write(stdout, "", format, arguments);
    va_end(arguments);
}

void report_verbose(const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    if (isVerbose) write(stdout, "", format, arguments);
    va_end(arguments);
}

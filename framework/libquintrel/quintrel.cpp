/*
 * Reads and writes a tool's parameters through the ucl functions, which take each argument by
 * pointer and the lengths of strings as extra integers at the end. Each call starts with status 0,
 * and check() ends the process if it comes back as anything else, so callers receive valid values
 * or don't go on.
 */
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "libtessvar/readparam.h"
#include "ucl.h"

namespace {

int lengthOf(const char* name) { return static_cast<int>(std::strlen(name)); }

// The status becomes the exit code of the process.
void check(int status, const char* verb, const char* name) {
    if (status == 0) return;
    std::fprintf(stderr, "Couldn't %s paramater %s status=%d\n", verb, name, status);
    std::exit(status);
}

// The compiler derives Value from the getter that is passed, so one body serves doubles and
// integers.
template <typename Value>
Value read(void (*get)(const char*, Value*, int*, int), const char* name) {
    Value value{};
    int status = 0;
    get(name, &value, &status, lengthOf(name));
    check(status, "read", name);
    return value;
}

template <typename Value>
void write(void (*put)(const char*, const Value*, int*, int), const char* name, Value value) {
    int status = 0;
    put(name, &value, &status, lengthOf(name));
    check(status, "write", name);
}

}  // namespace

// The value is treated as padded with blanks, which are trimmed before the closing null is set.
// With size 8 there is room for 7 characters: "twelve chars" becomes "twelve " and then "twelve".
// The size must be at least 1.
void read_string_param(const char* name, char* buffer, int size) {
    int status = 0, length = size - 1;
    std::memset(buffer, ' ', length);
    uclgst_(name, buffer, &status, lengthOf(name), length);
    check(status, "read", name);
    while (length > 0 && buffer[length - 1] == ' ') --length;
    buffer[length] = '\0';
}

double read_double_param(const char* name) { return read(uclgsd_, name); }
int read_int_param(const char* name) { return read(uclgsi_, name); }
int read_boolean_param(const char* name) { return read(uclgsb_, name); }
void write_int_param(const char* name, int value) { write(uclpsi_, name, value); }
void write_double_param(const char* name, double value) { write(uclpsd_, name, value); }

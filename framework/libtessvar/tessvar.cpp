/*
 * Reads and writes a tool's parameters through the QMB functions and handles each failure the same
 * way: check() reports it and att_fatal() leaves. If the tool has saved a point with setjmp in the
 * shared buffer, control jumps back there; otherwise the process ends.
 */
#include "tessvar.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "qmb.h"
#include "zwio.h"

namespace {

std::jmp_buf savedPoint;

/// Saving a point always leaves some address in the buffer, which starts as zeros.
bool isSaved() {
    static const std::jmp_buf untouched{};
    return std::memcmp(savedPoint, untouched, sizeof savedPoint) != 0;
}

// Doesn't return on failure, so the callers can use their values without a further test.
void check(int status, const char* verb, const char* name) {
    if (status == 0) return;
    zovtaq_chat(0, "Couldn't %s parameter %s status=%d\n", verb, name, status);
    att_fatal(status);
}

}  // namespace

std::jmp_buf* att_fatal_jump_buffer() { return &savedPoint; }

void att_fatal(int code) {
    std::printf("att_fatal: code=%d\n", code);
    // setjmp returns the code at the saved point, or 1 if the code is 0.
    if (isSaved()) std::longjmp(savedPoint, code);
    // The system keeps the low eight bits of an exit code, so 256 would look like success; such
    // codes, and 0, become EXIT_FAILURE.
    std::exit(code % 256 ? code : EXIT_FAILURE);
}

void read_string_param(const char* name, char* buffer, int size) {
    char value[QMBMAXLINE];
    check(QMBGetString(name, value), "read", name);
    // One byte is kept for the closing null, so size must be at least 1. A buffer of 8 takes 7
    // characters, and a blank at the cut stays.
    const size_t room = size - 1;
    if (std::strlen(value) > room) {
        value[room] = '\0';
        zovtaq_chat(1, "Warning truncated %s to '%s'\n", name, value);
    }
    std::strcpy(buffer, value);
}

double read_double_param(const char* name) {
    double value = 0;
    check(QMBGetReal(name, &value), "read", name);
    return value;
}

int read_int_param(const char* name) {
    int value = 0;
    check(QMBGetInt(name, &value), "read", name);
    return value;
}

int read_boolean_param(const char* name) {
    int value = 0;
    check(QMBGetBool(name, &value), "read", name);
    return value;
}

void write_int_param(const char* name, int value) { check(QMBPutInt(name, value), "write", name); }

void write_double_param(const char* name, double value) {
    check(QMBPutReal(name, value), "write", name);
}

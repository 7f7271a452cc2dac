#include <cstdio>

#include "blocks.h"
#include "jyv.h"

namespace {

void putAll(const char* text, int count) { putstr_(text, &count, count); }

/// In the raw mode of line editing, the first character only says where the line stands.
void writeRaw(const char* line, int length) {
    if (edicmn_.lineFeedMode < 0) putAll("\r\n", 2);
    if (length > 0 && *line == '0') putAll("\r\n", 2);
    putAll(line + 1, length - 1);
    putAll("\r", 1);
    if (edicmn_.lineFeedMode > 0) putAll("\n", 1);
    std::fflush(stdout);
}

}  // namespace

void tvorel_(const char* line, const int* length, int declaredLength) {
    const int used = *length < 0 ? lenact_(line, declaredLength) : *length;
    if (edicmn_.isOn)
        writeRaw(line, used);
    else
        cputs_(line, &used, declaredLength);
}

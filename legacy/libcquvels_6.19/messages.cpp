/*
 * Passes zero-terminated texts on to routines that take a text with its length, and fetches the
 * task name that c_fcerr puts before a message.
 */
#include <algorithm>
#include <cctype>
#include <cstring>
#include <string>

#include "cfaces/cfaces.h"
#include "cquvels.h"
#include "libjyv/jyv.h"
#include "messages/messages.h"

namespace {

constexpr int longestLine = 1023, taskNameLength = 40;

void write(const std::string& line, int unitCode) {
    fxwrite_(line.c_str(), &unitCode, std::min(static_cast<int>(line.size()), longestLine));
}

}  // namespace

void c_fcecho(const char* message) {
    if (message) write(message, 5);
}

void c_fcerr(const char* message) {
    if (!message) return;
    char name[taskNameLength + 1];
    c_gtaskn(name);
    // The name's unused bytes are zeros, which are cleared like white space, so "task\t" becomes
    // "task" here.
    c_trimstr(name, taskNameLength);
    write(std::string(name) + " : " + message, 6);
}

int c_gtaskn(char* name) {
    if (!name) return 1;
    char padded[taskNameLength];
    gtaskn_(padded, taskNameLength);
    std::memset(name, 0, taskNameLength + 1);
    cfaces::toTerminated(cfaces::fromPadded(padded, taskNameLength), name, taskNameLength + 1);
    return 0;
}

void c_ptaskn(const char* name) {
    if (name) ptaskn_(name, static_cast<int>(std::strlen(name)));
}

void c_trimstr(char* text, int count) {
    if (!text) return;
    // The loop ends before index 0, so a count of 1, 0 or less changes nothing.
    for (int i = count - 1; i > 0; --i) {
        if (text[i] && !std::isspace(static_cast<unsigned char>(text[i]))) return;
        text[i] = '\0';
    }
}

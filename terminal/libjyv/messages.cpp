/*
 * Routes messages to the terminal, the error stream and the log, and keeps the program status that
 * errors raise. Calls with a level are first turned into a unit code by the chatter levels; then
 * they meet the others in jyv::write, which passes the visible part to kwandel_ and the rest to
 * the log's recorder. The functions for single characters and cputs_ bypass all this.
 */
#include "messages.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "blocks.h"
#include "cfaces/cfaces.h"
#include "jyv.h"
#include "recorder.h"
#include "words.h"

namespace {

int status = 0;

/// The code that shows a message of this level as the chatter levels want it; 0 for nowhere.
int unitCode(int level, int terminalCode, int logCode) {
    const bool onTerminal = level <= xparsc_.terminalChatter, inLog = level <= xparsc_.logChatter;
    if (onTerminal && inLog) return terminalCode + logCode;
    return onTerminal ? terminalCode : inLog ? logCode : 0;
}

void writeAtLevel(const char* message, int length, int level, int terminalCode) {
    // Needed because 0 would pass the comparison with chatter levels of 0.
    if (level == 0) return;
    const int logCode = 4, code = unitCode(std::abs(level), terminalCode, logCode);
    jyv::write(cfaces::fromPadded(message, length), code);
}

}  // namespace

// Other codes, 3 among them, write nothing. An error that the chatter levels keep off the terminal
// arrives as 4 or 0 and leaves the status alone.
void jyv::write(std::string_view line, int unitCode) {
    const bool isError = unitCode == 2 || unitCode == 6;
    if (!isError && unitCode != 1 && unitCode != 4 && unitCode != 5) return;
    line = trimmedEnd(line);
    if (line.empty()) line = " ";
    if (unitCode != 4) {
        const int stream = isError ? 2 : 1, unused = 0;
        int ignored = 0;
        kwandel_(line.data(), &stream, &unused, &ignored, static_cast<int>(line.size()));
    }
    if (unitCode > 3) logRecorder().write(line);
    // Keeps a status that was set earlier.
    if (isError && status == 0) status = 1;
}

void jyv::echo(std::string_view message) { write(message, 5); }
void jyv::error(std::string_view message) { write(taskName() + " : " + std::string(message), 6); }

std::string jyv::taskName() { return cfaces::fromPadded(task_.name, sizeof task_.name); }
void jyv::setTaskName(std::string_view name) {
    cfaces::toPadded(name, task_.name, sizeof task_.name);
}

int jyv::programStatus() { return status; }
// Zero is ignored, so only resetStatus clears the status; another number replaces the present one.
void jyv::raiseStatus(int raised) {
    if (raised) status = raised;
}
void jyv::resetStatus() { status = 0; }
// A status of 256 would look like success to the system, so it becomes 1. So does 0, which is why
// ZOVTermination tests the status first.
void jyv::stop() {
    // The system keeps the low eight bits.
    std::exit(status & 0xff ? status : 1);
}

void xaerror_(const char* message, const int* level, int length) {
    writeAtLevel(message, length, *level, 2);
}
void xwrite_(const char* message, const int* level, int length) {
    writeAtLevel(message, length, *level, 1);
}
void fxwrite_(const char* message, const int* unitCode, int length) {
    jyv::write({message, static_cast<std::size_t>(std::max(length, 0))}, *unitCode);
}

void ResetZOVStatus() { jyv::resetStatus(); }
void SetZOVStatus(int raised) { jyv::raiseStatus(raised); }
int GetZOVStatus(int* copy) {
    if (copy) *copy = status;
    return status;
}
void ZOVTermination() {
    if (status) jyv::stop();
}
void resetzovstatus_() { jyv::resetStatus(); }
void setzovstatus_(const int* raised) { jyv::raiseStatus(*raised); }
void getzovstatus_(int* copy) { *copy = status; }
void zovtermination_() { ZOVTermination(); }

void fortyp_(int* mode) { *mode = 1; }

void cputs_(const char* text, const int* count, int) {
    const char* target = std::getenv("QUVELSOUTPUT");
    const bool isStandard = !target || !std::strcmp(target, "stdout");
    // Opened for appending and closed again on each call, so lines accumulate; one that can't be
    // opened drops the line.
    std::FILE* stream = isStandard ? stdout : std::fopen(target, "a");
    if (!stream) return;
    if (*count > 0) std::fwrite(text, 1, *count, stream);
    std::fputs(target && !std::strcmp(target, "/dev/tty") ? "\r\n" : "\n", stream);
    if (!isStandard) std::fclose(stream);
}

void cstderrwrt(const char* text) {
    std::fprintf(stderr, "%s\n", text);
    std::fflush(stderr);
}
void cstderrwrt_(const char* text, int length) {
    cstderrwrt(cfaces::fromPadded(text, length).c_str());
}

void putstr_(const char* text, const int* count, int) {
    for (int i = 0; i < *count; ++i) putc_(text + i, 1);
}
// Uses descriptor 0, so redirecting standard output doesn't affect it.
int putc_(const char* character, int) {
    return static_cast<int>(::write(STDIN_FILENO, character, 1));
}
int getc_(char* character, int) { return static_cast<int>(read(STDIN_FILENO, character, 1)); }

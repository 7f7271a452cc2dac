/*
 * Formats printf-style messages and sends them on: errors through zovtaq_chat or to the error
 * stream, information to standard output. Info and Infolines compare their level with one
 * verbosity shared by the whole process, which SetVerboseLevel changes. Infolines also passes its
 * text through SplitLines, whose static buffers are overwritten by the next call.
 */
#include "messages.h"

#include <fitsio.h>

#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "reports.h"
#include "text/formatted.h"
#include "zwio.h"

namespace {

// The newline that Error appends comes on top, so a full line has 1023 characters.
constexpr int mostLetters = 1022;  // of a line with its beginning

constexpr int normalVerbosity = 2, highestVerbosity = 4;
int verbosity = normalVerbosity;

constexpr int lineCount = 20, lineLength = 100;

// Indexed by exit code, so the order must be that of ExitCode in messages.h; a new code needs its
// text at the same place.
const char* const exitReasons[] = {"no error",
                                   "`fopen' failure",
                                   "general file systen error",
                                   "memory allocation routine failure",
                                   "library error",
                                   "matching error",
                                   "illegal condition",
                                   "limit exceeded",
                                   "input error",
                                   "external signal received",
                                   "miscellaneous"};

// With tool "a" and routine "b" the result is "a: Error: b: ", without a tool "b: Error: ", and
// without either it is empty.
std::string lineStart(const std::string& tool, const char* routine) {
    std::string start;
    if (!tool.empty()) start = tool + ": Error: ";
    if (routine && *routine) start += routine + std::string(tool.empty() ? ": Error: " : ": ");
    return start;
}

}  // namespace

void Error(const char* routine, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string line =
        lineStart(reports::toolName(), routine) + text::formattedList(format, arguments);
    va_end(arguments);
    if (line.size() > mostLetters) line.resize(mostLetters);
    // The finished line goes in as an argument, so a percent sign in it isn't taken for a
    // conversion.
    zovtaq_chat(0, "%s\n", line.c_str());
}

void SysError(const char* name, const char* format, ...) {
    // Saved first, because the output calls below may change errno before strerror needs it.
    const int error = errno;
    va_list arguments;
    va_start(arguments, format);
    std::fprintf(stderr, "%s: ", name);
    std::vfprintf(stderr, format, arguments);
    std::fprintf(stderr, ": %s\n", std::strerror(error));
    va_end(arguments);
}

void Info(int level, const char* format, ...) {
    if (level > verbosity) return;
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
    std::fflush(stdout);
}

void Message(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::vprintf(format, arguments);
    va_end(arguments);
    std::fflush(stdout);
}

void Infolines(int level, const char* format, ...) {
    if (level > verbosity) return;
    va_list arguments;
    va_start(arguments, format);
    const std::string text = text::formattedList(format, arguments).substr(0, mostLetters + 1);
    va_end(arguments);
    constexpr int terminalWidth = 80;
    char** lines = nullptr;
    // SplitLines counts one more than the characters it allows, so 81 gives lines of 80.
    const int count = SplitLines(text.c_str(), terminalWidth + 1, &lines);
    // Newlines go only between the pieces; whether the last one ends in a newline is up to the
    // caller's text.
    for (int i = 0; i < count; ++i) std::printf(i + 1 < count ? "%s\n" : "%s", lines[i]);
    std::fflush(stdout);
}

void SetVerboseLevel(int level) {
    // A level outside 0 to 4 doesn't stay: 5, for example, ends as 2. Error doesn't look at the
    // verbosity.
    verbosity = level;
    if (level >= 0 && level <= highestVerbosity) return;
    verbosity = normalVerbosity;
    Error("SetVerboseLevel", "Illegal verbosity level, resetting to NORMAL ...");
}

void FitsioError(int status) {
    std::printf("\n======== Fitsio Error Report:\n");
    // Without this the buffered title could appear after the report, which goes to the other
    // stream.
    std::fflush(stdout);
    fits_report_error(stderr, status);
    std::printf("=============================\n\n");
}

void PrgExit(int code) {
    // Zero also gets "unknown" here, but it ends the program without a message.
    const char* reason =
        code > 0 && code < int(std::size(exitReasons)) ? exitReasons[code] : "unknown";
    if (code != 0) std::fprintf(stderr, "exiting program: reason: %s\n", reason);
    std::exit(code);
}

int SplitLines(const char* text, int width, char*** lines) {
    // Static, so that the lines outlive the call; the caller must not free them.
    static char pool[lineCount][lineLength + 1];
    static char* starts[lineCount];
    for (int i = 0; i < lineCount; ++i) starts[i] = pool[i];
    *lines = starts;
    const int room = width - 1;
    // The width must be from 1 to 101, since a line of the pool holds 100 characters and its final
    // zero.
    if (room < 0 || room > lineLength) {
        std::fprintf(stderr, "SplitLines: %u exceeds MAX_LINE_LEN.\n", static_cast<unsigned>(room));
        return 0;
    }
    for (int i = 0; i < lineCount; ++i) {
        const std::size_t length = strnlen(text, room);
        std::memcpy(pool[i], text, length);
        pool[i][length] = '\0';
        text += length;
        // The text's rest fitted, so it stays whole, blanks included.
        if (*text == '\0') return i + 1;
        // Goes back to just behind the last blank, which is dropped. With room for 8, "hello big
        // world" first gives "hello bi"; the blank is at 5, so the text steps back 8 - 5 - 1 = 2
        // and the next line starts at "big". Without a blank the word is cut where the room ends.
        if (char* blank = std::strrchr(pool[i], ' ')) {
            text -= length - (blank - pool[i]) - 1;
            *blank = '\0';
        }
    }
    // What is left of the text after 20 lines is dropped.
    std::fprintf(stderr, "SplitLines: MAX_LINES exceeded - no reason to worry\n");
    return lineCount;
}

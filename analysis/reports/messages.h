/// How the analysis libraries report, and how they end a program that can't go on.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// One line through zovtaq_chat at level 0: tool, "Error", routine (which may be null), message.
void Error(const char* routine, const char* format, ...) __attribute__((format(printf, 2, 3)));
/// On the error stream, with the system's text for errno.
void SysError(const char* name, const char* format, ...) __attribute__((format(printf, 2, 3)));

/// On standard output, if the level is at most the verbosity; no newline is added.
void Info(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
/// The same, broken into lines of at most 80 characters.
void Infolines(int level, const char* format, ...) __attribute__((format(printf, 2, 3)));
/// On standard output, whatever the verbosity.
void Message(const char* format, ...) __attribute__((format(printf, 1, 2)));
/// 0 to 4; at first 2.
void SetVerboseLevel(int level);

/// CFITSIO's report of a status and of its error stack.
void FitsioError(int status);

/// Why a program ends, and its exit status.
enum ExitCode {
    exitSuccess,
    exitFileNotOpened,
    exitFileSystem,
    exitMemory,
    exitLibrary,
    exitMismatch,
    exitIllegalCondition,
    exitLimit,
    exitInput,
    exitSignal,
    exitMiscellaneous
};
[[noreturn]] void PrgExit(int code);

/// Breaks a text at its blanks into lines of at most width - 1 characters. Returns their number, at
/// most 20, and sets *lines to them; they last until the next call.
int SplitLines(const char* text, int width, char*** lines);
}
#pragma GCC visibility pop

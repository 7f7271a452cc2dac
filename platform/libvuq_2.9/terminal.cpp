#include "terminal.h"

#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <memory>

// The prompt stream of the tool I/O library, in programs that have it.
#pragma GCC visibility push(default)
extern "C" __attribute__((weak)) std::FILE* zovprom;
#pragma GCC visibility pop

namespace vuq {
namespace {

using Stream = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;

/// Standard output and error may be redirected, so the terminal itself comes first.
Stream promptStream() {
    const auto leaveOpen = [](std::FILE*) { return 0; };
    if (&zovprom && zovprom) return {zovprom, leaveOpen};
    if (std::FILE* terminal = std::fopen("/dev/tty", "w")) return {terminal, std::fclose};
    return {stderr, leaveOpen};
}

}  // namespace

std::optional<std::string> askOnTerminal(const std::string& question) {
    const Stream stream = promptStream();
    std::fputs(question.c_str(), stream.get());
    std::fflush(stream.get());

    char* line = nullptr;
    size_t size = 0;
    const ssize_t length = getline(&line, &size, stdin);
    const std::unique_ptr<char, void (*)(void*)> owner(line, std::free);
    if (length < 0) return std::nullopt;
    std::string answer(line, length);
    if (answer.ends_with('\n')) answer.pop_back();
    return answer;
}

void occupyStandardStreams() {
    int lowestFree = 0;
    do lowestFree = open("/dev/null", O_RDWR);
    while (lowestFree >= 0 && lowestFree <= STDERR_FILENO);
    if (lowestFree >= 0) close(lowestFree);
}

}  // namespace vuq

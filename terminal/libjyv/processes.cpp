/*
 * Starts another program without a shell and waits for it, and reads the arguments of this
 * process. While the child runs, SIGINT and SIGQUIT are ignored here, and SIGTERM and SIGHUP go to
 * a handler that ends the child too. The handler and runProgram share two static variables, so one
 * run at a time is assumed. A signal caught meanwhile is raised again once the earlier handling is
 * back.
 */
#include "processes.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fstream>

namespace jyv {
namespace {

/// Handles a signal in another way while it lives. One that is ignored stays so.
class HandledSignal {
public:
    HandledSignal(int signal, void (*handler)(int)) : signal_(signal) {
        struct sigaction action{};
        action.sa_handler = handler;
        sigaction(signal, &action, &earlier_);
        // The earlier action is known only after the new one is set, so an ignored signal gets its
        // own back at once.
        if (earlier_.sa_handler == SIG_IGN) sigaction(signal, &earlier_, nullptr);
    }
    ~HandledSignal() { sigaction(signal_, &earlier_, nullptr); }
    HandledSignal(const HandledSignal&) = delete;
    HandledSignal& operator=(const HandledSignal&) = delete;

private:
    int signal_;
    struct sigaction earlier_{};
};

volatile std::sig_atomic_t runningChild = 0, endingSignal = 0;

/// Also ends the other program. An interactive shell only heeds the second of its signals.
void endChild(int signal) {
    endingSignal = signal;
    if (runningChild == 0) return;
    kill(runningChild, SIGTERM);
    kill(runningChild, SIGHUP);
}

// Returns 0 or an error number. The child would inherit that SIGINT and SIGQUIT are ignored, so
// both go back to their defaults there.
int start(std::vector<char*>& words, pid_t& child) {
    sigset_t stopping;
    sigemptyset(&stopping);
    sigaddset(&stopping, SIGINT);
    sigaddset(&stopping, SIGQUIT);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setsigdefault(&attributes, &stopping);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    const int failed = posix_spawnp(&child, words[0], nullptr, &attributes, words.data(), environ);
    posix_spawnattr_destroy(&attributes);
    return failed;
}

}  // namespace

int runProgram(std::vector<std::string> words) {
    std::vector<char*> pointers;
    for (std::string& word : words) pointers.push_back(word.data());
    pointers.push_back(nullptr);
    std::fflush(nullptr);

    const HandledSignal interrupt(SIGINT, SIG_IGN), quit(SIGQUIT, SIG_IGN);
    pid_t child = 0;
    int failed = 0;
    {
        const HandledSignal end(SIGTERM, endChild), hangUp(SIGHUP, endChild);
        runningChild = 0;
        endingSignal = 0;
        failed = start(pointers, child);
        runningChild = failed ? 0 : child;
        // A signal that came before the child's number was stored found nothing to end, so it is
        // passed on now.
        if (endingSignal) endChild(endingSignal);
        // The child's number remains its own until waitpid.
        siginfo_t ended;
        while (!failed && waitid(P_PID, child, &ended, WEXITED | WNOWAIT) < 0 && errno == EINTR) {
        }
    }
    if (endingSignal) std::raise(endingSignal);
    const int notStarted = 127;
    if (failed) {
        errno = failed;
        std::perror(words[0].c_str());
        return notStarted;
    }
    int status = 0;
    if (waitpid(child, &status, 0) < 0) return notStarted;
    // A child ended by signal 15 gives 128 + 15 = 143, as in shells.
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

std::vector<std::string> programArguments() {
    // Each argument ends with a zero byte there, so empty ones are kept as words.
    std::ifstream file("/proc/self/cmdline");
    std::vector<std::string> words;
    for (std::string word; std::getline(file, word, '\0');) words.push_back(word);
    if (!words.empty()) words.erase(words.begin());
    return words;
}

}  // namespace jyv

/*
 * Notes a signal in a handler and throws only where the run asks, so that destructors can still
 * clean up.
 */
#include "stopping.h"

#include <csignal>
#include <cstring>

#include "reports/reports.h"

namespace {

volatile std::sig_atomic_t received = 0;

}  // namespace

void zqsplitsc::deferSignals() {
    // A signal that was ignored at the start, as under nohup, stays ignored.
    for (const int signal : {SIGHUP, SIGINT, SIGPIPE, SIGTERM, SIGXCPU})
        if (std::signal(signal, [](int number) { received = number; }) == SIG_IGN)
            std::signal(signal, SIG_IGN);
}

void zqsplitsc::endIfAsked() {
    if (received) throw reports::Failure().line("stopped: %s\n", strsignal(received));
}

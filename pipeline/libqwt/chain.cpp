/*
 * Takes a chain of modules through a run: startup and parameters, init, his and bgnrun, then the
 * events, endrun and exit. A step that answers -1 sets hasFailed, which decides what still runs
 * and what runChain returns. Events are passed on a path of their own, where -1 only ends the
 * loop.
 */
#include "chain.h"

#include <algorithm>

#include "eventflags.h"
#include "libzwutils_2.7/outputs.h"
#include "qwt.h"

namespace {

bool hasFailed = false;

// The status carries a value in both directions: the module reads it on entry and leaves its
// answer there. Being a copy, it starts the same for each module.
bool succeeds(qwt::Module::Step step, int status = 0) {
    step(&status);
    qwt_flush();
    if (status == -1) qwt_fail();
    return status != -1;
}

/// The step of all modules, until one fails.
bool runStep(const std::vector<qwt::Module>& chain, qwt::Module::Step qwt::Module::* step,
             int status = 0) {
    return std::ranges::all_of(
        chain, [&](const qwt::Module& module) { return succeeds(module.*step, status); });
}

/// Returns how many modules were asked to start, the one that failed included.
std::size_t startModules(const std::vector<qwt::Module>& chain) {
    // Counted before the answer is known: if the second of three modules fails, this gives 2, and
    // the first two get their exit.
    std::size_t started = 0;
    while (started < chain.size() && succeeds(chain[started++].init)) continue;
    return started;
}

bool passEvent(const std::vector<qwt::Module>& chain, int number) {
    bool isLast = false;
    for (const qwt::Module& module : chain) {
        int status = 0;
        module.ana(number, number, &status);
        // Doesn't go through succeeds, so this -1 leaves hasFailed as it is.
        if (status == -1) return false;
        isLast = isLast || status == 1;
    }
    return !isLast;
}

void passEvents(const std::vector<qwt::Module>& chain) {
    for (int number = 1; passEvent(chain, number);) ++number;
    qwt_flush();
}

void endRun(const std::vector<qwt::Module>& chain) {
    // The result is ignored on purpose of the loop: a failing endrun doesn't keep the later
    // modules from theirs.
    for (const qwt::Module& module : chain) succeeds(module.endrun);
}

}  // namespace

void qwt_fail() {
    hasFailed = true;
    zwutils::setRunFailed();
}

int qwt_has_failed() { return hasFailed; }

bool qwt::runChain(const std::vector<Module>& chain, Parameters parameters) {
    // A process may run several chains, and each is judged by itself.
    hasFailed = false;
    const int mode = parameters == Parameters::fromFile;
    // Nothing has been initialised yet, so there is no exit to call.
    if (!runStep(chain, &Module::startup) || !runStep(chain, &Module::com, mode)) return false;
    const std::size_t started = startModules(chain);
    // The count can't show a failure of the last init, since it then equals the chain's size; the
    // flag does.
    if (!hasFailed && runStep(chain, &Module::his) && runStep(chain, &Module::bgnrun)) {
        passEvents(chain);
        endRun(chain);
    }
    for (std::size_t i = 0; i < started; ++i) succeeds(chain[i].exit);
    tellFlags();
    return !hasFailed;
}

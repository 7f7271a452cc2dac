/// Runs analysis modules over all events of their input.
///
/// A module NAME consists of eight functions that report through a status:
///
///     NAME_startup  sets its initial values
///     NAME_com      reads its parameters: by a menu for a status of 0, else from their file
///     NAME_init     opens its files; the first module also defines what the others share
///     NAME_his      has no work left
///     NAME_bgnrun   writes what belongs in front of the events
///     NAME_ana      takes one event
///     NAME_endrun   does what follows the last event
///     NAME_exit     closes its files, also those of a run that failed early
///
/// -1 is a failure. From NAME_ana it ends the run at once, and is a failure only where the module
/// calls qwt_fail, as it also means the end of a table. After 1 the event is the last one, after 0
/// and 2 the next follows; in these three cases the later modules still get the event.
#pragma once

#include <vector>

#pragma GCC visibility push(default)

/// Declares the entry points of a module, and its version text.
#define QWT_DECLARE_MODULE(NAME)            \
    extern "C" {                            \
    extern const char NAME##_version[];     \
    void NAME##_startup(int* status);       \
    void NAME##_com(int* status);           \
    void NAME##_init(int* status);          \
    void NAME##_his(int* status);           \
    void NAME##_bgnrun(int* status);        \
    void NAME##_ana(int, int, int* status); \
    void NAME##_endrun(int* status);        \
    void NAME##_exit(int* status);          \
    }

/// The module as a qwt::Module.
#define QWT_MODULE(NAME)                                                                       \
    qwt::Module {                                                                              \
        #NAME, NAME##_startup, NAME##_com, NAME##_init, NAME##_his, NAME##_bgnrun, NAME##_ana, \
            NAME##_endrun, NAME##_exit                                                         \
    }

namespace qwt {

struct Module {
    using Step = void (*)(int* status);
    const char* name;
    Step startup, com, init, his, bgnrun;
    void (*ana)(int, int, int* status);
    Step endrun, exit;
};

/// What qwt_msg_chatter returns from now on.
void setChatter(int chatter);

enum class Parameters { fromMenus, fromFile };

/// False when a module has failed.
bool runChain(const std::vector<Module>& chain, Parameters parameters);

}  // namespace qwt
#pragma GCC visibility pop

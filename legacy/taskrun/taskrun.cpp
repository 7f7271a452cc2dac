/*
 * Frames a task with its start and end, and sends its messages by chatter level. run sets the name
 * and levels, opens the parameter file and calls the task; an exception goes to tellError, and the
 * parameter file is closed either way.
 */
#include "taskrun.h"

#include <fitsio.h>

#include "defaultlog/defaultlog.h"
#include "libjyv/jyv.h"
#include "libjyv/messages.h"
#include "libzwutils_2.7/outputs.h"
#include "ucl.h"

namespace taskrun {

void tellLine(int chatter, const std::string& line) {
    xwrite_(line.c_str(), &chatter, static_cast<int>(line.size()));
}

void tellError(const std::exception& error, int chatter) {
    zwutils::setRunFailed();
    const std::string message = dynamic_cast<const std::bad_alloc*>(&error)
                                    ? "There is not enough memory"
                                    : zwutils::withFinalNames(error.what());
    // Chatter 0 takes a way that passes no level, so the message doesn't depend on the levels set.
    if (chatter == 0)
        jyv::error(message);
    else
        xaerror_(message.c_str(), &chatter, static_cast<int>(message.size()));
    const auto* const failure = dynamic_cast<const Failure*>(&error);
    if (failure && failure->status > 0) fits_report_error(stderr, failure->status);
}

void setChatter(int terminal) {
    const int none = 0;
    morvek_(&terminal, &none);
}

void setChatter(int terminal, int log) {
    morvek_(&terminal, &log);
    // With a log level below the terminal's no log file is set up.
    if (log < terminal) return;
    const std::string name = "+" + defaultlog::pathFor(jyv::taskName());
    const int unused = 0;
    setlog_(name.c_str(), "", &unused, "", static_cast<int>(name.size()), 0, 0);
}

int run(int argc, char** argv, const std::string& name, int errorChatter,
        const std::function<void()>& task) {
    jyv::setTaskName(name);
    const int usual = -1;
    morvek_(&usual, &usual);
    OpenDefaultPF(argc, argv);
    zwutils::startRun();
    int status = 0;
    try {
        task();
        // Reached only when the task returned normally; after an exception tellError marks the run
        // as failed instead.
        zwutils::endRun();
    } catch (const std::exception& error) {
        tellError(error, errorChatter);
        status = 1;
    }
    CloseDefaultPF();
    return status;
}

}  // namespace taskrun

/*
 * Gives the C interfaces one shared engine, built on first use, and turns exceptions into statuses
 * and reports.
 */
#include "faces.h"

#include "terminal.h"

namespace vuq {

Engine& engine() {
    static Engine instance(askOnTerminal);
    return instance;
}

int statusOf(const std::function<void()>& call, const std::function<void(const Error&)>& report) {
    try {
        call();
        return VUQ_OK;
    } catch (const Error& error) {
        // Error is itself a std::exception, so it must be caught first to keep its own status.
        report(error);
        return error.status;
    } catch (const std::exception& error) {
        report(Error(VUQ_INTERNAL_ERROR, error.what()));
        return VUQ_INTERNAL_ERROR;
    }
}

}  // namespace vuq

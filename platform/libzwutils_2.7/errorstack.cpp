/*
 * Keeps the errors that tools report in one list for the whole process and prints them, oldest
 * first, on request. ZWerror_throw adds to the list, ZWerror_get looks at its newest entry, and
 * ZWerror_dump prints and empties it. ZWerror_get_info doesn't touch the list: it explains a
 * status by its number alone. The list has no lock, so threads must not use it at the same time.
 */
#include <string>
#include <vector>

#include "cfaces/cfaces.h"
#include "zwutils.h"

namespace {
struct Error {
    std::string message, source;
    int line, status;
};
std::vector<Error> errors;
bool silentDump = false;

struct StatusInfo {
    std::string name, code, message;
};

/// The statuses of the parameter interface, whose own messages go to its logger.
bool isParameterStatus(int status) { return status >= -3042 && status <= -3000; }

/// CFITSIO's errors start above the system's, and its text for others is always the same.
bool isFitsStatus(int status) {
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    return status > 100 && std::string(text) != "unknown error status";
}

StatusInfo describe(int status) {
    if (isParameterStatus(status)) return {"parameter", std::to_string(status), ""};
    // An unknown status has all fields empty; ZWerror_get_info recognises it by the empty name.
    if (!isFitsStatus(status)) return {};
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    return {"CFITSIO", std::to_string(status), text};
}
}  // namespace

int ZWerror_init(int silent) {
    silentDump = silent != 0;
    return 0;
}

int ZWerror_throw(const char* message, const char* source, int line, int status) {
    // Null texts become empty ones, since a std::string can't be made from null. A status of 0 is
    // no error and adds nothing.
    if (status != 0) errors.push_back({message ? message : "", source ? source : "", line, status});
    return status;
}

int ZWerror_get() { return errors.empty() ? 0 : errors.back().status; }

void ZWerror_dump(FILE* stream) {
    for (const Error& error : errors) {
        std::fprintf(stream, "Error %d", error.status);
        if (!error.message.empty()) std::fprintf(stream, ": %s", error.message.c_str());
        if (!error.source.empty())
            std::fprintf(stream, " (%s:%d)", error.source.c_str(), error.line);
        std::fputc('\n', stream);
    }
    // From here on ZWerror_get returns 0, and a second dump prints nothing twice.
    errors.clear();
}

// ZWerror_dump doesn't look at this flag, so a caller that wants silence has to ask here first.
int ZWerror_dump_is_silent() { return silentDump; }

void ZWerror_get_info(int status, int* known, char* name, char* code, char* message) {
    const StatusInfo info = describe(status);
    *known = !info.name.empty();
    cfaces::toTerminated(info.name, name, ZW_MAXNAME);
    cfaces::toTerminated(info.code, code, ZW_MAXNAME);
    cfaces::toTerminated(info.message, message, ZW_MAXNAME);
}

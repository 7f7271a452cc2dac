/*
 * Offers the engine's parameter functions to C programs and, under names with a trailing
 * underscore, to callers that pass blank-padded texts with their lengths. Calls that read or set a
 * parameter run inside statusOf, which catches the error, has report write it and moves the status
 * into this interface's range. Texts come back through copyLine, with an ending zero, or through
 * cfaces::toPadded.
 */
#include "qmb.h"

#include <cstring>
#include <optional>

#include "cfaces/cfaces.h"
#include "faces.h"
#include "text/numbers.h"

using vuq::engine;

namespace {

using Logger = int (*)(char*);
// Three states: empty sends errors to reportError, a null pointer silences them, and a function
// receives them.
std::optional<Logger> logger;  // nothing until the program chooses

void report(const vuq::Error& error) {
    if (!logger) return vuq::reportError(error);
    // A copy, because the logger takes a writable text.
    std::string text = error.what();
    if (*logger) (*logger)(text.data());
}

/// The interface has the statuses from -3000 down; -3019 is a missing parameter.
int statusOf(const std::function<void()>& call) {
    const int status = vuq::statusOf(call, report);
    // 1 becomes -3000 and 20 becomes -3019, while 0 stays 0.
    return status ? -2999 - status : 0;
}

void copyLine(const std::string& name, const std::string& text, char* buffer) {
    // The ending zero needs room as well, so 1999 characters fit and 2000 don't. The buffer stays
    // untouched on failure.
    if (text.size() >= QMBMAXLINE)
        throw vuq::Error(VUQ_TOO_LONG, "parameter " + name + " is too long");
    std::strcpy(buffer, text.c_str());
}

int put(const char* name, const std::string& value) {
    return statusOf([&] { engine().set(name, value); });
}

}  // namespace

int QMBInit(int argc, char** argv) {
    return statusOf([&] {
        // argv[0] is read next, so an empty argument list has to be refused first.
        if (argc < 1) throw vuq::Error(VUQ_BAD_ARGUMENT, "a program needs a name");
        engine().open(argv[0], {argv + 1, argv + argc});
    });
}
int QMBClose(int status) {
    return statusOf([&] { engine().close(status == 0); });
}

int QMBGetBool(const char* name, int* value) {
    // A query that throws does so before the assignment, so a failure leaves the caller's variable
    // as it was.
    return statusOf([&] { *value = engine().queryBool(name); });
}
int QMBGetInt(const char* name, int* value) {
    return statusOf([&] { *value = engine().queryInt(name); });
}
int QMBGetReal(const char* name, double* value) {
    return statusOf([&] { *value = engine().queryDouble(name); });
}
int QMBGetString(const char* name, char* value) {
    return statusOf([&] { copyLine(name, engine().queryText(name), value); });
}
int QMBGetFname(const char* name, char* value) {
    return statusOf([&] { copyLine(name, engine().queryFile(name), value); });
}
int QMBGetAsString(const char* name, char* value) { return QMBGetString(name, value); }

int QMBPutBool(const char* name, int value) { return put(name, value ? "yes" : "no"); }
int QMBPutInt(const char* name, int value) { return put(name, std::to_string(value)); }
int QMBPutReal(const char* name, double value) { return put(name, text::shortest(value)); }
int QMBPutString(const char* name, const char* value) { return put(name, value); }

void QMBOverrideQueryMode(int mode) { engine().allowQuestions(mode != QMBNoQuery); }
// The result can be given back to QMBOverrideQueryMode to restore the earlier state.
int QMBGetQueryMode() { return engine().questionsAllowed() ? QMBQueryDefault : QMBNoQuery; }

int QMBSetLoggerFunction(int (*function)(char*)) {
    logger = function;
    return 0;
}

int QMBSetFileAccessFunction(int (*check)(char*, char*)) {
    if (!check) {
        // Passed on as null, since the wrapper below would call the null pointer.
        engine().setFileCheck(nullptr);
        return 0;
    }
    // name and access are taken by value to give check the writable texts that it wants; its 0
    // means that the access is granted.
    engine().setFileCheck([check](std::string name, std::string access) {
        return check(name.data(), access.data()) == 0;
    });
    return 0;
}

int qmbgetbool_(const char* name, int* value, int nameLength) {
    return QMBGetBool(cfaces::fromPadded(name, nameLength).c_str(), value);
}
int qmbgetint_(const char* name, int* value, int nameLength) {
    return QMBGetInt(cfaces::fromPadded(name, nameLength).c_str(), value);
}
int qmbgetreal_(const char* name, double* value, int nameLength) {
    return QMBGetReal(cfaces::fromPadded(name, nameLength).c_str(), value);
}
int qmbgetstring_(const char* name, char* value, int nameLength, int valueLength) {
    // Goes to the engine itself, not through QMBGetString: the room is valueLength here, so the
    // limit of QMBMAXLINE doesn't apply.
    return statusOf([&] {
        cfaces::toPadded(engine().queryText(cfaces::fromPadded(name, nameLength)), value,
                         valueLength);
    });
}
int qmbgetfname_(const char* name, char* value, int nameLength, int valueLength) {
    return statusOf([&] {
        cfaces::toPadded(engine().queryFile(cfaces::fromPadded(name, nameLength)), value,
                         valueLength);
    });
}

/*
 * Lets programs that pass every argument by address use the shared engine(). The getters and
 * setters go through run, which does nothing once *status is non-zero, and otherwise makes a
 * std::string of the padded name, makes the call and keeps its outcome in *status. So a program
 * can make a row of calls and test the status once at the end, where it finds the first failure.
 * Opening and closing have no status argument: a failed opening ends the process, a failed closing
 * goes untold to the caller.
 */
#include "ucl.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "cfaces/cfaces.h"
#include "faces.h"
#include "text/numbers.h"

using vuq::engine;

#pragma GCC visibility push(default)
/// The running task's name for the help of the terminal library, in programs that have it.
extern "C" __attribute__((weak)) char zjktaskname[1000];
#pragma GCC visibility pop

namespace {

/// Calls with the parameter's name unless an earlier call has failed.
void run(const char* name, int nameLength, int* status,
         const std::function<void(const std::string& name)>& call) {
    // Read before it is written, so the caller must set *status to 0 before its first call.
    if (*status) return;
    *status = vuq::statusOf([&] { call(cfaces::fromPadded(name, nameLength)); });
}

}  // namespace

void OpenDefaultPF(int argc, char** argv) {
    const int status = vuq::statusOf([&] { engine().open(argv[0], {argv + 1, argv + argc}); });
    if (status) std::exit(status);
    // The array is a weak symbol: its address is null in a program that doesn't define it, and
    // writing there would crash. Only the last part of the path is kept, "tool" for
    // "/opt/bin/tool", cut to 999 characters and the closing null.
    if (zjktaskname)
        std::snprintf(zjktaskname, sizeof zjktaskname, "%s",
                      std::filesystem::path(argv[0]).filename().c_str());
}
void CloseDefaultPF() {
    vuq::statusOf([] { engine().close(true); });
}

// As in the other getters, *value is assigned after the query has returned, so a failed call
// leaves it as it was.
void uclgsb_(const char* name, int* value, int* status, int nameLength) {
    run(name, nameLength, status, [&](const auto& key) { *value = engine().queryBool(key); });
}
void uclgsi_(const char* name, int* value, int* status, int nameLength) {
    run(name, nameLength, status, [&](const auto& key) { *value = engine().queryInt(key); });
}
void uclgsr_(const char* name, float* value, int* status, int nameLength) {
    run(name, nameLength, status,
        [&](const auto& key) { *value = static_cast<float>(engine().queryDouble(key)); });
}
void uclgsd_(const char* name, double* value, int* status, int nameLength) {
    run(name, nameLength, status, [&](const auto& key) { *value = engine().queryDouble(key); });
}
// nameLength belongs to name and valueLength to value. Both are plain ints, so the compiler
// wouldn't notice if they were swapped.
void uclgst_(const char* name, char* value, int* status, int nameLength, int valueLength) {
    run(name, nameLength, status,
        [&](const auto& key) { cfaces::toPadded(engine().queryText(key), value, valueLength); });
}
void uclgstd_(const char* name, char* value, int* status, int nameLength, int valueLength) {
    uclgst_(name, value, status, nameLength, valueLength);
}

// Any non-zero value counts as yes, so a -1 for true works as well as a 1.
void uclpsb_(const char* name, const int* value, int* status, int nameLength) {
    run(name, nameLength, status,
        [&](const auto& key) { engine().set(key, *value ? "yes" : "no"); });
}
void uclpsi_(const char* name, const int* value, int* status, int nameLength) {
    run(name, nameLength, status,
        [&](const auto& key) { engine().set(key, std::to_string(*value)); });
}
void uclpsr_(const char* name, const float* value, int* status, int nameLength) {
    run(name, nameLength, status,
        [&](const auto& key) { engine().set(key, text::shortest(*value)); });
}
void uclpsd_(const char* name, const double* value, int* status, int nameLength) {
    run(name, nameLength, status,
        [&](const auto& key) { engine().set(key, text::shortest(*value)); });
}
void uclpst_(const char* name, const char* value, int* status, int nameLength, int valueLength) {
    run(name, nameLength, status,
        [&](const auto& key) { engine().set(key, cfaces::fromPadded(value, valueLength)); });
}

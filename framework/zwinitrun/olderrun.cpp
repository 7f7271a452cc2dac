/*
 * Lets C++ code with destructors work on a C library that reports fatal errors by a long jump.
 * Each reader catches the jump close to its origin and throws ReportedFailure, which unwinds the
 * work normally. attempt turns that into a status, and zovtaq_close ends the run with it.
 */
#include "olderrun.h"

#include <exception>
#include <vector>

#include "libzwutils_2.7/outputs.h"
#include "qmb.h"
#include "tessvar.h"
#include "zwinit.h"
#include "zwio.h"

using zwinitrun::ReportedFailure;

namespace {

/// att_fatal jumps. Here it jumps over functions without objects to destroy, and goes on as an
/// exception.
template <typename Value>
Value readOrThrow(Value (*read)(const char*), const char* name) {
    // setjmp returns 0 at first, and the jump's status when att_fatal comes back here. Each call
    // sets the buffer anew, since jumping into a function that has returned is undefined.
    if (const int status = setjmp(*att_fatal_jump_buffer())) throw ReportedFailure{status};
    return read(name);
}

// Kept apart from readText, so that the vector lies in the caller's frame, where the exception
// destroys it.
void readInto(const char* name, char* buffer, int size) {
    if (const int status = setjmp(*att_fatal_jump_buffer())) throw ReportedFailure{status};
    read_string_param(name, buffer, size);
}

// Returns only through the jump, with the status that att_fatal hands over.
int endFatally(int code) {
    if (const int status = setjmp(*att_fatal_jump_buffer())) return status;
    att_fatal(code);
}

int attempt(const std::function<void()>& work) {
    try {
        work();
        return 0;
    } catch (const ReportedFailure& failure) {
        // Writes nothing, as the failure has been told already.
        return failure.status;
    } catch (const std::exception& error) {
        std::fprintf(zoverr, "%s\n", zwutils::withFinalNames(error.what()).c_str());
    }
    return endFatally(1);
}

}  // namespace

int zwinitrun::runOlderTool(int argc, char** argv, const std::function<void()>& work) {
    // A failed start skips the work, but its status still goes through zovtaq_close.
    int status = zovtaq_init(argc, argv);
    if (status == 0) status = attempt(work);
    return zovtaq_close(status);
}

std::string zwinitrun::readText(const char* name, int length) {
    // One more than length, for the final null character.
    std::vector<char> buffer(length + 1);
    readInto(name, buffer.data(), length + 1);
    return buffer.data();
}

std::string zwinitrun::readFileName(const char* name) {
    return readText(name, QMBMAXLINE - 1);  // longer ones are an error
}

double zwinitrun::readNumber(const char* name) { return readOrThrow(read_double_param, name); }
int zwinitrun::readWhole(const char* name) { return readOrThrow(read_int_param, name); }
bool zwinitrun::readFlag(const char* name) { return readOrThrow(read_boolean_param, name) != 0; }

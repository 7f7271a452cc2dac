/*
 * Keeps the settings that the whole process shares, and the streams that messages pass through.
 * Debug mode and the chatter limit are constant-initialised, so they are valid even before any
 * constructor runs; the other objects are local statics, made when first asked for, so the order
 * in which source files are initialised doesn't matter. Several spellings of a getter or setter
 * reach the same variable.
 */
#include <algorithm>
#include <limits>

#include "qorlog.h"

namespace qorlog {

// Streams ask for these while libraries load, before any constructor here may have run.
constinit bool isDebugging = false;

namespace {

// Starts at the largest value so that messages of any level pass until a limit is set.
constinit unsigned maximumChatter = std::numeric_limits<unsigned>::max();

std::string& prefixName() {
    static std::string name;
    return name;
}

}  // namespace

StreamFormatter& logger() {
    static StreamFormatter formatter("", "", -1);
    return formatter;
}

OStream& logstream() {
    static OStream stream(false);
    return stream;
}

std::string& executable_name() {
    static std::string name;
    return name;
}

bool& clobber() {
    static bool on = false;
    return on;
}

// Takes the first call's values for the whole process; later calls return at once. A second
// setup() therefore leaves the prefix and the chatter limit as they are, unless their setters are
// called directly.
void InitGlobal(const std::string& name, unsigned chatterLevel, bool debugOn) {
    static bool done = false;
    if (done) return;
    done = true;
    SetDebugMode(debugOn);
    SetExecName(name);
    SetMaximumChatter(chatterLevel);
}

void InitStdStreams(const std::string& name, unsigned chatterLevel, bool debugOn) {
    static bool done = false;
    if (done) return;
    done = true;
    OStream::initStdStreams();
    InitGlobal(name, chatterLevel, debugOn);
}

bool GetDebugMode() { return isDebugging; }
void SetDebugMode(bool on) { isDebugging = on; }

const std::string& GetExecName() { return prefixName(); }
void SetExecName(const std::string& name) { prefixName() = name; }

unsigned GetMaximumChatter() { return maximumChatter; }
void SetMaximumChatter(unsigned level) { maximumChatter = level; }

bool debug() { return isDebugging; }
bool get_debug() { return isDebugging; }
void set_debug(bool on) {
    SetDebugMode(on);
    logger().setDebugMode(on);
}

unsigned chatter() { return maximumChatter; }
unsigned get_chatter() { return maximumChatter; }
void set_chatter(int level) {
    // Clamped while still signed: -4 becomes 1 and can't wrap round to a huge unsigned limit.
    SetMaximumChatter(std::clamp(level, 1, 3));
    logger().setDebugMode(true);
}

bool& get_clobber() { return clobber(); }
void set_clobber(bool on) { clobber() = on; }

const std::string& get_executable_name() { return executable_name(); }
void set_executable_name(const std::string& name) { executable_name() = name; }

}  // namespace qorlog

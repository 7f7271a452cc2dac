// What the selection shell asks of this program.
#include <algorithm>
#include <fstream>

#include "cfaces/cfaces.h"
#include "core.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "plovark.h"
#include "selectioncore.h"
#include "session.h"
#include "zwutils.h"

using plovark::Session;

// Null until startShell() in main.cpp creates the interpreter.
Tcl_Interp* jlv_interp = nullptr;

namespace {

// Counts from 1, so the flag is elements[505] in C++ terms.
constexpr int pendingError = 506;

// A row of the key table: three words set apart by white space, in this order.
struct Key {
    std::string command, parameter;
    int position;
};

std::vector<Key> keys;

/// The parameters that the running command was given.
struct {
    std::string name;  ///< the last one, whose value comes next
    std::map<std::string, std::string> values;
    // Why a value was refused. It stays until yinit_, even if later values are good.
    std::string failure;
} captured;

// A refused parameter stops the command here, because ycapval_ only notes the failure. The clobber
// flag has to be set before the command runs, and only the exact value "yes" turns it on.
void runCommand(const std::string& name) {
    if (!captured.failure.empty()) throw std::runtime_error(captured.failure);
    zovtaq_clobpar = vuq::text("clobber") == "yes";
    Session::current().run(name);
}

/// Takes the next of the entries; index is that of the last one when nothing follows.
template <typename Entries>
const auto* nextEntry(const Entries& entries, int* index) {
    // The index counts from 1. With three entries, 1 gives the first and becomes 2, while 3 gives
    // the last and becomes -1. Called with -1, the place wraps round to a huge number, so the
    // result is null and the index stays -1.
    const std::size_t place = *index - 1;
    *index = place + 1 < entries.size() ? *index + 1 : -1;
    return place < entries.size() ? &entries[place] : nullptr;
}

}  // namespace

bool plovark::isErrorPending() { return plov3i_.elements[pendingError - 1]; }
void plovark::forgetError() { plov3i_.elements[pendingError - 1] = 0; }

void plov_common_init_(char* prefix, int* prefixLength, int room) {
    // The session has to start first, as the prompt is made from its name.
    Session::current().start();
    const std::string prompt = Session::current().name() + ">";
    cfaces::toPadded(prompt, prefix, room);
    *prefixLength = std::min(static_cast<int>(prompt.size()), room);
    // The variable goes out by name, not by value; findInstallation() in main.cpp sees to it that
    // it is set.
    cfaces::toPadded("$QUVELS", plov_zjk_.folderVariable, sizeof plov_zjk_.folderVariable);
    cfaces::toPadded("bin", plov_zjk_.folder, sizeof plov_zjk_.folder);
    cfaces::toPadded("plovark", plov_zjk_.stem, sizeof plov_zjk_.stem);
}

void plov_proc_command_(const char* command, const int*, const int*, int length) {
    try {
        runCommand(cfaces::fromPadded(command, length));
    } catch (const std::exception& error) {
        const std::string message = zwutils::withFinalNames(error.what());
        jyv::error(message);
        writelog(message.c_str(), -1);
        plov3i_.elements[pendingError - 1] = 1;
    }
}

void log_terminal(const char* text, int) { jyv::write(text, 1); }
void c_fcerr(const char* message) { jyv::error(message); }

// Only keeps the question, which receive_ans shows when it reads the answer. The prompt "Radius"
// with the value "5" gives "Radius [5]"; an empty value adds no brackets.
void prompt_cmd(const char* prompt, const char* value) {
    Session::current().question =
        std::string(prompt) + (*value ? " [" + std::string(value) + "]" : "");
}
// 0 for an answer, 1 at the end of input or when toTerminated reports failure for the 1000 bytes
// of room. The prompt argument is ignored in favour of the question kept by prompt_cmd.
int receive_ans(const char*, char* answer) {
    const std::optional<std::string> line =
        Session::current().input.read(Session::current().question);
    return line && cfaces::toTerminated(*line, answer, 1000) ? 0 : 1;
}

void tbldky_(const char* file, int* status, int length) {
    std::ifstream table(cfaces::fromPadded(file, length));
    *status = table ? 0 : 1;
    // Cleared even when the file can't be opened, so no keys of an earlier table remain.
    keys.clear();
    for (Key key; table >> key.command >> key.parameter >> key.position;) keys.push_back(key);
}
// This program's commands need no more than their parameters' positions.
void zjktbldcm_(const char*, int* status, int) { *status = 0; }
void tbldkw1_(const char*, int* status, int) { *status = 0; }
void tbldal_(const char*, int* status, int) { *status = 0; }

void tbgtky_(int* index, char* command, char* parameter, int* position, int*, int*, int commandRoom,
             int parameterRoom) {
    // Past the end the texts are blank and the position is 0.
    const Key* key = nextEntry(keys, index);
    cfaces::toPadded(key ? key->command : "", command, commandRoom);
    cfaces::toPadded(key ? key->parameter : "", parameter, parameterRoom);
    *position = key ? key->position : 0;
}
void tbgtpr_(int* index, char* name, char* prompt, char* type, char* minimum, char* maximum,
             char* value, char* mode, int nameRoom, int promptRoom, int typeRoom, int minimumRoom,
             int maximumRoom, int valueRoom, int modeRoom) {
    // The list needs a name of its own, because found points into it.
    const std::vector<vuq::Parameter> all = vuq::parameters();
    const vuq::Parameter* found = nextEntry(all, index);
    const vuq::Parameter record = found ? *found : vuq::Parameter{};
    cfaces::toPadded(record.name, name, nameRoom);
    cfaces::toPadded(record.prompt, prompt, promptRoom);
    cfaces::toPadded(record.type, type, typeRoom);
    cfaces::toPadded(record.minimum, minimum, minimumRoom);
    cfaces::toPadded(record.maximum, maximum, maximumRoom);
    cfaces::toPadded(record.value, value, valueRoom);
    cfaces::toPadded(record.mode, mode, modeRoom);
}

// Has to come before the parameters of each command: a failure left from the last one would make
// runCommand throw again.
void yinit_() {
    captured = {};
    vuq::layOver({});
}
void ycapcmd_(const char*, int) {}
// Comes before ycapval_, which files the value under this name.
void ycappar_(const char* name, int length) { captured.name = cfaces::fromPadded(name, length); }
void ycapval_(const char* value, int length) {
    captured.values[captured.name] = cfaces::fromPadded(value, length);
    try {
        vuq::layOver(captured.values);
    } catch (const std::exception& error) {
        // Every call lays over the whole map, so a refused value left in it would make the
        // following good ones fail too.
        captured.values.erase(captured.name);
        captured.failure = error.what();
    }
}

// All messages go to the shell's own log.
void zjkopenlog_() {}
void zjkcloselog_() {}

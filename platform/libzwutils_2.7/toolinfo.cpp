/*
 * Keeps the running tool's name, version and history setting for the whole process. Setters store
 * copies of any length, and getters cut them to the caller's ZW_MAXNAME bytes.
 */
#include <cstring>
#include <string>

#include "cfaces/cfaces.h"
#include "zwutils.h"

namespace {
std::string toolName, toolVersion;
bool historyOn = false;

// Building a std::string from a null pointer is undefined, so null becomes empty text.
std::string textOf(const char* text) { return text ? text : ""; }
}  // namespace

void set_toolname(const char* name) { toolName = textOf(name); }
void set_toolversion(const char* version) { toolVersion = textOf(version); }
void get_toolname(char* name) { cfaces::toTerminated(toolName, name, ZW_MAXNAME); }
void get_toolversion(char* version) { cfaces::toTerminated(toolVersion, version, ZW_MAXNAME); }

void get_toolnamev(char* name) {
    cfaces::toTerminated(toolVersion.empty() ? toolName : toolName + "_" + toolVersion, name,
                         ZW_MAXNAME);
}

void zwnameset_(const char* name, int length) { toolName = cfaces::fromPadded(name, length); }
void zwverset_(const char* version, int length) {
    toolVersion = cfaces::fromPadded(version, length);
}

char* zwbasename(char* path) {
    char* slash = path ? std::strrchr(path, '/') : nullptr;
    // The result shares the caller's buffer; "/opt/bin/" gives an empty text, and a path without a
    // slash comes back whole.
    return slash ? slash + 1 : path;
}

void set_history(int on) { historyOn = on > 0; }
void get_history(int* on) { *on = historyOn; }

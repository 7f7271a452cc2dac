#include <cstring>
#include <string>
#include <string_view>

#include "boundedtext.h"
#include "zwutils.h"

namespace {
std::string toolName, toolVersion;
bool historyOn = false;

std::string textOf(const char* text) { return text ? text : ""; }

std::string withoutPadding(std::string_view text) {
    return std::string(text.substr(0, text.find_last_not_of(' ') + 1));
}
}  // namespace

void set_toolname(const char* name) { toolName = textOf(name); }
void set_toolversion(const char* version) { toolVersion = textOf(version); }
void get_toolname(char* name) { copyBounded(toolName, name, ZW_MAXNAME); }
void get_toolversion(char* version) { copyBounded(toolVersion, version, ZW_MAXNAME); }

void get_toolnamev(char* name) {
    copyBounded(toolVersion.empty() ? toolName : toolName + "_" + toolVersion, name, ZW_MAXNAME);
}

void zwnameset_(const char* name, int length) { toolName = withoutPadding({name, size_t(length)}); }
void zwverset_(const char* version, int length) {
    toolVersion = withoutPadding({version, size_t(length)});
}

char* zwbasename(char* path) {
    char* slash = path ? std::strrchr(path, '/') : nullptr;
    return slash ? slash + 1 : path;
}

void set_history(int on) { historyOn = on > 0; }
void get_history(int* on) { *on = historyOn; }

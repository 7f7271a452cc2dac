#include "qorfile.h"

#include <sys/stat.h>

#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "text/text.h"

using qorlog::fail;

namespace qorgen {

bool isFileClobbered(const std::string& name, bool clobber) {
    return clobber || name.starts_with('!');
}

std::string stripBang(const std::string& name) { return name.substr(name.starts_with('!')); }

std::string addBang(const std::string& name, bool overwrite) {
    return (overwrite ? "!" : "") + stripBang(name);
}

bool fileExists(const std::string& name) {
    struct stat entry;
    return lstat(stripBang(name).c_str(), &entry) == 0;
}

bool filePathsEquivalent(const std::string& first, const std::string& second) {
    struct stat one, other;
    return stat(stripBang(first).c_str(), &one) == 0 &&
           stat(stripBang(second).c_str(), &other) == 0 && one.st_dev == other.st_dev &&
           one.st_ino == other.st_ino;
}

bool filePathSymbolic(const std::string& name, bool throwOnError) {
    struct stat entry;
    if (lstat(stripBang(name).c_str(), &entry) == 0) return S_ISLNK(entry.st_mode);
    if (throwOnError) fail("cannot stat file (does it exist?): " + name);
    return false;
}

std::string getRefDataPath(const std::string& value, const std::string& file) {
    if (!text::isEqualNoCase(value, "REFDATA")) return value;
    for (const char* variable : {"ZEMP_DATA", "ZOVTAQ"}) {
        const char* folder = std::getenv(variable);
        if (!folder) continue;
        const std::string path = std::string(folder) + "/refdata/" + file;
        if (fileExists(path)) return path;
    }
    return value;
}

}  // namespace qorgen

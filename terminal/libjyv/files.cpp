#include "files.h"

#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>

#include "cfaces/cfaces.h"
#include "jyv.h"
#include "terminalinput.h"
#include "text/text.h"
#include "textunits.h"
#include "words.h"

namespace jyv {
namespace {

/// Length of the folder, with its separator, at the start of a path.
std::size_t folderEnd(const std::string& name) { return name.find_last_of("/,") + 1; }

bool exists(const std::string& name) { return access(name.c_str(), F_OK) == 0; }

enum class Reuse { yes, no, unanswered };

Reuse askForReuse(const std::string& name) {
    controlEditing("SAV");
    showPrompt(name + " exists, reuse it?");
    const std::optional<std::string> answer = readAnswer();
    controlEditing("RES");
    if (!answer) return Reuse::unanswered;
    return answer->starts_with('Y') || answer->starts_with('y') ? Reuse::yes : Reuse::no;
}

std::optional<Mode> modeOf(const std::string& status) {
    if (text::isEqualNoCase(status, "OLD")) return Mode::old;
    if (text::isEqualNoCase(status, "NEW")) return Mode::fresh;
    if (text::isEqualNoCase(status, "SCRATCH")) return Mode::scratch;
    if (status.empty() || text::isEqualNoCase(status, "UNKNOWN")) return Mode::unknown;
    return std::nullopt;
}

}  // namespace

std::string environmentValue(const std::string& name) {
    const char* value = std::getenv(name.c_str());
    return value ? value : "";
}

std::string pathBelow(const std::string& markedVariable, const std::string& folder,
                      const std::string& file) {
    const std::string variable = markedVariable.substr(markedVariable.empty() ? 0 : 1);
    std::string root = "/" + markedVariable;
    for (const std::string& name : {variable, upperCase(variable), lowerCase(variable)})
        if (const std::string value = environmentValue(name); !value.empty()) {
            root = value;
            break;
        }
    return root + "/" + folder + "/" + file;
}

std::string translatedName(const std::string& name) {
    std::size_t place = 0;
    const std::string first = nextWord(name, place);
    if (first.size() >= name.size()) return name;
    const std::string folder = nextWord(name, place), file = nextWord(name, place);
    return pathBelow(first, folder, file);
}

std::string withExtension(const std::string& name, const std::string& extension) {
    if (name.empty()) return name;
    const bool isForced = extension.starts_with('.');
    const std::string added = lowerCase(extension.substr(isForced));
    const std::size_t point = name.find('.', folderEnd(name));
    if (point != name.npos && !isForced) return name;
    return name.substr(0, point) + "." + added;
}

int openByName(int unit, std::string& name, const std::string& status, std::string access) {
    // Before anything happens to an existing file.
    if (unit < 0) return EBADF;
    access = upperCase(access);
    const bool isDirect = access.find('D') != access.npos;
    bool isAppending = access.find('E') != access.npos && !isDirect;
    if (name.starts_with('+')) {
        name.erase(0, 1);
        isAppending = !isDirect;
    }
    const std::string translated = translatedName(name);
    name = translated == name && name.starts_with('\\') ? name.substr(1) : translated;

    const std::optional<Mode> mode = modeOf(status);
    if (!mode) return EINVAL;
    if (mode == Mode::fresh && exists(name)) {
        const Reuse reuse = askForReuse(name);
        if (reuse == Reuse::unanswered) return -1;
        if (reuse == Reuse::yes) unlink(name.c_str());
    }
    const int failed = open(unit, name, *mode);
    if (!failed && isAppending) goToEnd(unit);
    return failed;
}

}  // namespace jyv

void dirpos_(const char* name, int* first, int* last, int length) {
    *last = static_cast<int>(jyv::folderEnd(cfaces::fromPadded(name, length)));
    *first = *last > 0;
}

void ptend_(const char* variable, const char* folder, char* file, int variableLength,
            int folderLength, int fileRoom) {
    const std::string path = jyv::pathBelow(cfaces::fromPadded(variable, variableLength),
                                            cfaces::fromPadded(folder, folderLength),
                                            cfaces::fromPadded(file, fileRoom));
    if (static_cast<int>(path.size()) > fileRoom)
        std::puts(" PTEND error, not enough room to create filename.");
    else
        cfaces::toPadded(path, file, fileRoom);
}

void trfnam_(char* result, int resultRoom, const char* name, int length) {
    cfaces::toPadded(jyv::translatedName(cfaces::fromPadded(name, length)), result, resultRoom);
}

void xtend_(char* file, const char* extension, int fileRoom, int extensionLength) {
    const std::string name = jyv::withExtension(cfaces::fromPadded(file, fileRoom),
                                                cfaces::fromPadded(extension, extensionLength));
    if (cfaces::toPadded(name, file, fileRoom)) return;
    std::printf("XTEND--Programmer error.  Filename of %.*s\nXTEND--was not properly extended.\n",
                fileRoom, file);
}

void openwr_(const int* unit, char* file, const char* state, const char* access,
             const char* carriage, const int*, const int*, int* status, int fileRoom,
             int stateLength, int accessLength, int carriageLength) {
    std::string name = cfaces::fromPadded(file, fileRoom);
    const bool isTerminal = name.empty() && carriageLength > 0 && (*carriage | 0x20) == 'l';
    if (isTerminal) name = "/dev/tty";
    *status = isTerminal ? jyv::open(*unit, name, jyv::Mode::old)
                         : jyv::openByName(*unit, name, cfaces::fromPadded(state, stateLength),
                                           cfaces::fromPadded(access, accessLength));
    if (*status) return;
    if (static_cast<int>(name.size()) <= fileRoom) {
        cfaces::toPadded(name, file, fileRoom);
        return;
    }
    std::printf(" CFILE in OPENWR is too short!\n Opening file %s\n Press RETURN to continue\n",
                name.c_str());
    std::fflush(stdout);
    jyv::readAnswer();
}

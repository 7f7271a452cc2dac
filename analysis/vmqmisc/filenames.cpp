/*
 * Tests, copies and takes apart files by their names, behind functions with C linkage. Results go
 * into the caller's buffers or into static ones that the next call overwrites, so a result from
 * the latter must be used before that. Failures show as a return value, as a message, or as the
 * end of the program when a list of names can't be used.
 */
#include "filenames.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>

#include "cfaces/cfaces.h"
#include "reports/messages.h"
#include "resultbuffers.h"
#include "zwio.h"

namespace fs = std::filesystem;
using vmqmisc::extensionSize;
using vmqmisc::fileNameSize;

namespace {

bool isOpen(const std::ios& file, const char* name) {
    if (!file.fail()) return true;
    Error("CopyFile", "Could not open file `%s' file ", name);
    return false;
}

/// The text between the first quotes of the line that tells the version.
std::string versionIn(std::istream& parameterFile) {
    // A line counts when it holds both a quote and the word, in either order. Without a closing
    // quote the length comes out too large, and substr stops at the end of the line.
    for (std::string line; std::getline(parameterFile, line);) {
        const std::size_t quote = line.find('"');
        if (quote != line.npos && line.find("version") != line.npos)
            return line.substr(quote + 1, line.find('"', quote + 2) - quote - 1);
    }
    return {};
}

}  // namespace

char* vmqmisc::extensionBuffer() {
    static char buffer[extensionSize];
    return buffer;
}

// The search covers the folders, too: with a dot as the mark, "run.1/events" gives "1/events". A
// name that ends in the mark gives an empty text.
char* vmqmisc::behindLast(char mark, const char* name, char* ext) {
    const char* last = std::strrchr(name, mark);
    if (!ext) ext = extensionBuffer();
    cfaces::toTerminated(last ? last + 1 : "", ext, extensionSize);
    return ext;
}

int FileExists(const char* name) {
    std::FILE* file = std::fopen(name, "r");
    if (file) std::fclose(file);
    return file != nullptr;
}

int CopyFile(const char* from, const char* to) {
    std::error_code ignored;
    // Opening the output empties it, so a copy onto the same file, even through a link, would
    // destroy the source. With an error code, equivalent returns false instead of throwing.
    if (fs::equivalent(from, to, ignored)) return 1;
    std::ifstream input(from, std::ios::binary);
    if (!isOpen(input, from)) return 1;
    // Opened after the input, so that a missing source leaves an existing target as it was.
    std::ofstream output(to, std::ios::binary);
    if (!isOpen(output, to)) return 1;
    // The last read mostly fails for want of bytes, but gcount still tells what came: 5000 bytes
    // go out as 4096 and 904.
    char chunk[4096];
    while (input.read(chunk, sizeof chunk), input.gcount() > 0) output.write(chunk, input.gcount());
    // Closing flushes what is still buffered, so a full disk may show only here. The test of
    // output must follow it.
    output.close();
    return input.eof() && !input.bad() && output ? 0 : 1;
}

void ReadInFileNamesFile(char* arg) {
    std::ifstream list(arg + 1);
    if (!list) {
        Error("ReadInFileNamesFile", "Could not open file `%s' with list event list file names.",
              arg + 1);
        PrgExit(exitFileNotOpened);
    }
    std::string names;
    // Any white space parts names, so several may share a line, and a name with a blank counts as
    // two.
    for (std::string name; list >> name;) names += (names.empty() ? "" : " ") + name;
    if (!cfaces::toTerminated(names, arg, fileNameSize)) {
        Error("ReadInFileNamesFile", "The list of file names is too long.");
        PrgExit(exitLimit);
    }
}

char* StripExtension(char* name) {
    if (char* dot = std::strrchr(name, '.')) *dot = '\0';
    return name;
}

char* GetFilenameExtension(const char* name, char* ext) {
    return vmqmisc::behindLast('.', name, ext);
}

char* DeriveFileName(const char* name, char* out, const char* suffix) {
    const auto cutExtension = [](std::string& stem) {
        const std::size_t dot = stem.rfind('.');
        if (dot == stem.npos) return std::string();
        const std::string extension = stem.substr(dot + 1);
        stem.resize(dot);
        return extension;
    };
    // The stem must be declared first, since the extension is cut from it. With the suffix "_cl",
    // "a.fits.gz" loses "gz", then "fits", and becomes "a_cl.fits".
    std::string stem = name, extension = cutExtension(stem);
    if (extension == "gz" || extension == "Z") extension = cutExtension(stem);
    return std::strcpy(out, (stem + suffix + "." + extension).c_str());
}

char* SplitFilePath(const char* path, char* dir, char* file) {
    static char buffer[fileNameSize];
    if (!file) file = buffer;
    // Copied before anything is written, so an output may share the path's buffer. "/data/a.fits"
    // gives "/data/" and "a.fits".
    const std::string whole = path;
    const std::size_t nameStart = whole.rfind('/') + 1;  // 0 without a slash
    if (dir) std::strcpy(dir, whole.substr(0, nameStart).c_str());
    cfaces::toTerminated(whole.substr(nameStart), file, fileNameSize);
    return file;
}

void GetQUVELSVersion(char* buf) {
    constexpr int details = 4, warnings = 3, versionSize = 32;
    const char* routine = "GetQUVELSVersion";
    *buf = '\0';
    const char* folder = std::getenv("ZEMPSOFT");
    if (!folder) {
        zovtaq_chat(warnings, "%s: %s\n", routine, "ZOVTAQ Environment not set\n");
        return;
    }
    zovtaq_chat(details, "%s: ZEMPSOFT env. variable set to %s\n", routine, folder);
    const std::string path = std::string(folder) + "/syspfiles/quvels.par";
    std::ifstream parameterFile(path);
    if (!parameterFile) {
        const std::string warning = "Warning '" + path + "' parameter file not found\n";
        zovtaq_chat(warnings, "%s: %s\n", routine, warning.c_str());
        return;
    }
    const std::string version = versionIn(parameterFile);
    if (version.empty()) {
        zovtaq_chat(warnings, "%s: %s\n", routine,
                    "Warning cannot retrieve version from 'quvels.par' file\n");
        return;
    }
    cfaces::toTerminated("zempdas_" + version, buf, versionSize);
    zovtaq_chat(details, "%s: %s", routine, buf);
}

/*
 * Finds files and takes names apart, writing results into buffers of the caller, whose size isn't
 * known here.
 */
#include <algorithm>
#include <cstring>
#include <string>

#include "foldersearch.h"
#include "vmqmisc/filenames.h"
#include "vmqmisc/resultbuffers.h"

char* GetExtFilenameExt(const char* name, char* ext) { return vmqmisc::behindLast('_', name, ext); }

char* CheckPathName(char* dir) {
    const std::size_t length = std::strlen(dir);
    if (length > 0 && dir[length - 1] != '/') std::strcpy(dir + length, "/");
    return dir;
}

int FileExistsOnPath(const char* name, const char* dirlist, char* dir) {
    if (!name || !*name) return 0;
    *dir = '\0';
    // A file found as named leaves dir empty, so that dir followed by name is its path in either
    // case.
    if (FileExists(name)) return 1;
    const std::string list = dirlist ? dirlist : "";
    constexpr const char* separators = ":; ";
    for (std::size_t start = 0; (start = list.find_first_not_of(separators, start)) != list.npos;) {
        // Behind the last separator find_first_of gives npos, which is cut to the list's length:
        // "a:b" yields the pieces 0 to 1 and 2 to 3.
        const std::size_t end = std::min(list.find_first_of(separators, start), list.size());
        std::string folder = list.substr(start, end - start);
        if (folder.back() != '/') folder += '/';
        if (FileExists((folder + name).c_str())) {
            std::strcpy(dir, folder.c_str());
            return 1;
        }
        start = end;
    }
    return 0;
}

void GetQWVMQDASVersion(char* buf) { std::strcpy(buf, "qwvmqdas_22Jan16_v3.2.0"); }
void GetZOVTAQVersion(char* buf) { std::strcpy(buf, "zovtaq_v0.0.0"); }

#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <string>

#include "cfaces/cfaces.h"
#include "plovark.h"
#include "selectioncore.h"

namespace {

constexpr char outputFile[] = "plovcmd.tmp";

/// The path as one word for a shell, which looks for bare names elsewhere.
std::string quoted(const std::string& path) {
    std::string result = path.find('/') == path.npos ? "'./" : "'";
    for (const char c : path) result += c == '\'' ? std::string("'\\''") : std::string(1, c);
    return result + "'";
}

/// Runs a command with its output kept in a file, and shown if wanted. Returns its wait status.
int runKeepingOutput(const std::string& command, bool isShown) {
    std::FILE* kept = std::fopen(outputFile, "wx");
    std::fflush(nullptr);
    std::FILE* output = popen(command.c_str(), "r");
    if (!output) {
        if (kept) std::fclose(kept);
        return -1;
    }
    for (int c = 0; (c = std::getc(output)) != EOF;) {
        if (kept) std::putc(c, kept);
        if (isShown) std::putchar(c);
    }
    if (kept) std::fclose(kept);
    std::fflush(stdout);
    return pclose(output);
}

}  // namespace

void jlv_runcc(const char* path, int* flag) {
    if (*flag) copylog(path, 1);
    unlink(outputFile);
    std::error_code ignored;  // whoever may run it already needn't own it
    std::filesystem::permissions(path, std::filesystem::perms::owner_all,
                                 std::filesystem::perm_options::add, ignored);
    *flag = runKeepingOutput(quoted(path), !ftout_buffer);
    if (access(outputFile, F_OK) == 0) copylog(outputFile, ftout_buffer);
}
void jlv_runcc_(const char* path, int* flag, int length) {
    jlv_runcc(cfaces::fromPadded(path, length).c_str(), flag);
}
void jlv_runcf_(const char* path, const int* isShown, int* status, int length) {
    zjkcloselog_();
    *status = *isShown != 0;
    jlv_runcc_(path, status, length);
    zjkopenlog_();
}

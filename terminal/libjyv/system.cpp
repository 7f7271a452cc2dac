/*
 * Gives programs the services of the system: environment values, folders, files, other programs,
 * clocks and random numbers. Most entry points stand alone and just convert between padded text or
 * pointers and the library calls. A few things last between calls: the shell found at its first
 * use, the state of the random numbers, and the starting times that initts_ stores. From these
 * times sttime_ and getts_ work, so initts_ belongs before them; until then both times are 0.
 */
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>

#include "cfaces/cfaces.h"
#include "files.h"
#include "jyv.h"
#include "processes.h"
#include "textunits.h"
#include "words.h"

namespace {

// Gives an empty text where the folder can't be found, as the error code keeps current_path from
// throwing.
std::string workingFolder() {
    std::error_code failed;
    return std::filesystem::current_path(failed).string();
}

/// The same for the whole run, whatever becomes of the environment.
const std::string& userShell() {
    static const std::string shell = [] {
        const std::string chosen = jyv::environmentValue("SHELL");
        return chosen.empty() ? "/bin/csh" : chosen;
    }();
    return shell;
}

/// The working folder's files with the extension, as a shell finds them; its pattern without any.
std::vector<std::string> filesWithExtension(const std::string& extension) {
    std::vector<std::string> names;
    std::error_code failed;
    for (const auto& entry : std::filesystem::directory_iterator(".", failed)) {
        const std::string name = entry.path().filename().string();
        // The dot is part of the comparison: with "txt", "a.txt" is taken and "atxt" isn't. Hidden
        // files are left out, as by a shell's "*".
        if (name.ends_with("." + extension) && !name.starts_with('.')) names.push_back(name);
    }
    std::ranges::sort(names);
    // With the pattern as the only word, ls reports that nothing fits; without any word it would
    // list the whole folder.
    if (names.empty()) names.push_back("*." + extension);
    return names;
}

std::tm localTime() {
    const std::time_t now = std::time(nullptr);
    std::tm parts{};
    localtime_r(&now, &parts);
    return parts;
}

// User and system time of this process together, in seconds; its children don't count.
double processorTime() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return time.tv_sec + 1e-6 * time.tv_usec; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

struct {
    long clock = 0;
    double processor = 0;
} timingStart;

}  // namespace

// A unit that isn't open gives EBADF and leaves atEnd at 0, so the caller can tell it from the end
// of a file. The line changes only when one was read.
void rdulkc_(const int* unit, char* line, int* atEnd, int* status, int lineRoom) {
    *status = jyv::isOpen(*unit) ? 0 : EBADF;
    const std::optional<std::string> found = jyv::readLine(*unit);
    *atEnd = !found && !*status;
    if (found) cfaces::toPadded(*found, line, lineRoom);
}

void trlog_(const char* name, const int* nameLength, char* value, int* valueLength, int nameRoom,
            int valueRoom) {
    const std::string key = cfaces::fromPadded(name, std::min(*nameLength, nameRoom));
    cfaces::toPadded(jyv::environmentValue(key), value, valueRoom);
    *valueLength = lenact_(value, valueRoom);
}
void getuse_(char* user, int* status, int length) {
    const std::string name = jyv::environmentValue("USER");
    cfaces::toPadded(name, user, length);
    *status = name.empty();
}
void getrot_(char* folder, int length) {
    cfaces::toPadded(jyv::environmentValue("HOME") + "/", folder, length);
}
void getdir_(char* folder, int length) { xgtcwd_(folder, &length, length); }
void xgtcwd_(char* folder, const int* size, int length) {
    const std::string name = workingFolder();
    // The size includes a place for an end mark: a name of 20 characters needs 21. One that is too
    // long gives blanks, not a shortened path that would name another folder.
    const bool hasRoom = static_cast<int>(name.size()) < *size;
    cfaces::toPadded(hasRoom ? name : "", folder, length);
}
char* xgtcwd(char* folder, int size) { return getcwd(folder, std::max(size, 0)); }

void spawn_(const char* command, const int* count, int* status, int length) {
    *status = 0;
    const std::string& shell = userShell();
    if (*count > 0) {
        // Buffered output has to go out first, or it would appear behind that of the command.
        std::fflush(nullptr);
        // A command goes to the system's standard shell; the user's own serves just for the
        // interactive case below.
        [[maybe_unused]] const int ignored =
            std::system(std::string(command, std::min(*count, length)).c_str());
        return;
    }
    std::puts(" Type exit to return.");
    jyv::runProgram({shell});
}
void xcopy_(const char* from, const char* to, int fromLength, int toLength) {
    // The "--" keeps a name that begins with "-" from being taken as an option.
    jyv::runProgram(
        {"cp", "--", cfaces::fromPadded(from, fromLength), cfaces::fromPadded(to, toLength)});
}
void dirimg_(const char* extension, int length) {
    std::vector<std::string> words{"ls", "-l", "--"};
    for (const std::string& name : filesWithExtension(cfaces::fromPadded(extension, length)))
        words.push_back(name);
    jyv::runProgram(words);
}

// Both names must end with a zero byte, as their lengths aren't used. Returns 0, or -1 on failure.
int rename_(const char* old, const char* renamed, int, int) { return std::rename(old, renamed); }
void unlink_(const char* name, int length) { unlink(cfaces::fromPadded(name, length).c_str()); }
int getpid_() { return getpid(); }
void setenv_(const char* value, int) { setenv("PGPLOT_TYPE", value, 1); }

void rdforn_(char* line, int* lineLength, int lineRoom) {
    std::string all;
    // The words are joined by one blank each, so "fit" and "model" give "fit model"; blanks at the
    // end of a word go when the next one is added.
    for (const std::string& word : jyv::programArguments())
        all = std::string(jyv::trimmedEnd(all)) + (all.empty() ? "" : " ") + word;
    cfaces::toPadded(all, line, lineRoom);
    *lineLength = lenact_(line, lineRoom);
}

void leave_() { std::exit(0); }
void unlock_() {}
void debugh_() {}
void vkbter_() {}

// One reading of the clock gives all three values, so they fit together even where the minute
// changes.
void gtstime(int* hour, int* minute, int* second) {
    const std::tm now = localTime();
    *hour = now.tm_hour;
    *minute = now.tm_min;
    *second = now.tm_sec;
}
void gtstime_(int* hour, int* minute, int* second) { gtstime(hour, minute, second); }
// The library counts years from 1900: 1998 gives 98, while 2024 gives 124 and so 24.
void gtsdate(int* year, int* month, int* day) {
    const std::tm now = localTime();
    *year = now.tm_year >= 100 ? now.tm_year - 100 : now.tm_year;
    *month = now.tm_mon + 1;
    *day = now.tm_mday;
}
void gtsdate_(int* year, int* month, int* day) { gtsdate(year, month, day); }
void gettim_(char* text, int length) {
    const std::tm now = localTime();
    char clock[16];
    std::strftime(clock, sizeof clock, "%H:%M:%S", &now);
    cfaces::toPadded(clock, text, length);
}

long jyvtime() { return std::time(nullptr); }
long time_() { return jyvtime(); }
void initts_() { timingStart = {jyvtime(), processorTime()}; }
void sttime_(int* clock, float* processor) {
    *clock = static_cast<int>(timingStart.clock);
    *processor = static_cast<float>(timingStart.processor);
}
void getts_(int* times) {
    // Both times are in hundredths of a second. The clock knows whole seconds, so the first moves
    // in steps of 100; 0.25 seconds of processor time give 25 in the second.
    times[0] = static_cast<int>(jyvtime() - timingStart.clock) * 100;
    times[1] = static_cast<int>((processorTime() - timingStart.processor) * 100);
    std::fill_n(times + 2, 3, 0);
}

// Gives numbers from 0 to just below 1. The first call's seed starts the sequence, and those of
// later calls have no effect.
float getran(int seed) {
    static const bool isSeeded = (srandom(seed), true);
    // The highest numbers round up to 1.
    const float value = isSeeded ? static_cast<float>(random()) * 0x1p-31F : 0;
    // For example, 2147483647 becomes 2147483648 as a float, which gives exactly 1; the next lower
    // float takes its place.
    return std::min(value, std::nextafter(1.0F, 0.0F));
}
float getran_(const int* seed) { return getran(*seed); }

// The two ranges may overlap. A count of 0 or less copies nothing.
void movbyt_(const int* count, const char* from, char* to) {
    if (*count > 0) std::memmove(to, from, *count);
}
// Reads the 16 bits without a sign, so -1 gives 65535.
int i2conv_(const short* value) { return static_cast<unsigned short>(*value); }
int i4conv_(const int* value) { return *value; }

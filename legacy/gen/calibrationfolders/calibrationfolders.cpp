/*
 * Finds folders through environment variables and writes their paths into blank-padded buffers of
 * a fixed length. gcfdir_ first replaces the names of telescope and instrument by their usual
 * forms, then looks for both in a table that gives the variable to read. The functions for
 * reference data build on ZEMP_DATA, while fmpfdr_ only edits the path it is given. Paths taken
 * from the environment pass through deliver, which blanks the buffer rather than leave a cut path
 * there.
 */
#include "calibrationfolders.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "paths/paths.h"

using cfaces::fromPadded, cfaces::toPadded;
using std::string, std::string_view;

namespace {

struct Alias {
    string_view other, usual;
};
// Each usual name is shorter than the other one, so it fits wherever the other one did.
constexpr Alias telescopes[] = {{"GENERIC", "GEN"}};
constexpr Alias instruments[] = {
    {"JVD-1", "JVD1"}, {"JVD-2", "JVD2"}, {"WKZ-1", "WKZ1"}, {"WKZ-2", "WKZ2"}};

/// The variable that names the folder of an instrument's index. The first row that fits counts.
struct IndexVariable {
    // The telescope must match entirely, the instrument only at its start, so JVD1 and JVD2 share
    // the JVD row.
    string_view telescope, instrumentStart;
    const char* variable;
};
constexpr IndexVariable indexVariables[] = {
    {"QORVAN", "QMV", "QORVQMV"}, {"QORVAN", "ZRP", "QORVZRP"}, {"QORVAN", "JVD", "QORVJVD"},
    {"QORVAN", "WKZ", "QORVWKZ"}, {"QORVAN", "GEN", "QORVGEN"}, {"GEN", "INS", "GENINS"},
};

// Matches the whole name, with case, and leaves an unknown name alone. The length is counted again
// from the buffer, so JVD-1 becomes JVD1 with used at 4.
void translate(std::span<const Alias> aliases, char* name, int* used, int length) {
    const string given = fromPadded(name, length);
    const auto found = std::ranges::find(aliases, given, &Alias::other);
    if (found != aliases.end()) toPadded(found->usual, name, length);
    *used = static_cast<int>(fromPadded(name, length).size());
}

/// Fills the buffer, or reports what doesn't fit.
int deliver(const string& path, char* buffer, int length, const char* complaint) {
    if (toPadded(path, buffer, length)) return 0;
    toPadded("", buffer, length);
    // The inner brackets are needed: two plain C strings can't be added, but one and a std::string
    // can.
    jyv::error(complaint + (": " + path));
    return 3;
}

/// A status of 1 when there is none.
int findReferenceFolder(string& folder) {
    folder = quvels::referenceFolder();
    if (!folder.empty()) return 0;
    jyv::error("fgrfdr: Unable to translate ZEMP_DATA");
    return 1;
}

}  // namespace

string quvels::referenceFolder() {
    string folder = environmentValue("ZEMP_DATA");
    // An empty value stays empty; with a slash added it would pass for the root folder and hide
    // the missing variable.
    if (!folder.empty() && folder.back() != '/') folder += '/';
    return folder;
}

void trtele_(char* telescope, int* used, int* status, int length) {
    *status = 0;
    translate(telescopes, telescope, used, length);
}

void trinst_(char* instrument, int* used, int* status, int length) {
    *status = 0;
    translate(instruments, instrument, used, length);
}

void gcfdir_(char* telescope, char* instrument, char* folder, int* used, int* status,
             int telescopeLength, int instrumentLength, int folderLength) {
    int unused = 0;
    trtele_(telescope, &unused, status, telescopeLength);
    trinst_(instrument, &unused, status, instrumentLength);
    const string wanted = fromPadded(telescope, telescopeLength);
    const string detector = fromPadded(instrument, instrumentLength);
    *status = 1;
    // status moves from 1 to 2 once a row has the telescope, and the search goes on for the
    // instrument. GENERIC with INS becomes GEN with INS and so reads GENINS. Where no row fits,
    // folder and used stay as they were.
    for (const auto& [owner, start, variable] : indexVariables) {
        if (owner != wanted) continue;
        *status = 2;
        if (!detector.starts_with(start)) continue;
        const string path = quvels::environmentValue(variable);
        *status = path.empty() ? 3 : deliver(path, folder, folderLength, "gcfdir: Not enough room");
        *used = *status == 0 ? static_cast<int>(path.size()) : 0;
        return;
    }
}

void fgrfdr_(char* folder, int* status, int length) {
    toPadded("", folder, length);
    string path;
    *status = findReferenceFolder(path);
    if (*status == 0) *status = deliver(path, folder, length, "fgrfdr: Not enough room in rfdir");
}

void fgfcal_(char* path, const char* file, int* status, int pathLength, int fileLength) {
    // Read before path is blanked, so that the name survives even if both arguments share a
    // buffer.
    const string name = fromPadded(file, fileLength);
    toPadded("", path, pathLength);
    string folder;
    *status = findReferenceFolder(folder);
    if (*status == 0)
        *status = deliver(folder + name, path, pathLength, "fgfcal: Not enough room for the path");
}

void fmpfdr_(char* folder, int* status, int length) {
    string path = fromPadded(folder, length);
    // The search starts before the last character, so a slash at the end doesn't count: /a/pfiles/
    // is cut after /a/. A path under two characters would make the unsigned size - 2 wrap around.
    const std::size_t slash = path.size() < 2 ? path.npos : path.rfind('/', path.size() - 2);
    if (slash == path.npos) {
        jyv::error("fmpfdr: Cannot find \"/\" in PFILES");
        *status = 10;
        return;
    }
    path.replace(slash + 1, path.npos, "refdata/");
    // Checked before writing, so a path that doesn't fit leaves the caller's folder whole.
    if (path.size() > static_cast<std::size_t>(length)) {
        jyv::error("fmpfdr: Not enough room in pfdir to modify PFILES");
        *status = 20;
        return;
    }
    toPadded(path, folder, length);
}

/*
 * Looks up an instrument in a text file of seven words a line and builds two paths from its entry.
 * rcnfig_ blanks the folder, turns the names to upper case and calls find, which opens the file,
 * reads lines until one matches, makes the paths and closes the file. The caller's index buffer
 * carries state between these steps: the search leaves the file's name there, and makePaths turns
 * it into the whole path. ocnfg_, rcnfgl_ and ccnfg_ offer opening, reading and closing one by
 * one, on a unit that the caller chooses. pcnfgl_, nxtwrd_ and endwrd_ work on text alone.
 */
#include "quirnconfig.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "cfaces/cfaces.h"
#include "libjyv/textunits.h"
#include "libjyv/words.h"
#include "paths/paths.h"
#include "writers/writers.h"

using cfaces::fromPadded, cfaces::toPadded;
using std::string;

namespace {

// When readWords returns 0 there are exactly this many words, which is why the code after it may
// use words[0] to words[6] unchecked.
constexpr std::size_t wordCount = 7;
constexpr const char* separators = " \t";

// endOfFile and fewWords come from readWords. findWords turns them into notFound and notRead, so
// rcnfig_ doesn't return them, but rcnfgl_ does.
enum Status {
    endOfFile = -1,
    noVariable = 10,
    notOpened = 20,
    notRead = 30,
    fewWords = 35,
    noIndexPath = 40,
    notFound = 50
};

/// What a routine says, under its name and version.
struct Reporter {
    const char *routine, *version;
    int chatter;
    void error(const string& message) const { quvels::writeError(routine, version, message); }
    // Shown only if chatter reaches the level, while errors are written at any chatter. The lowest
    // level in use is 1, so a chatter of 0 leaves just the errors.
    void info(int level, int indent, const string& message) const {
        if (chatter >= level) quvels::writeInfo(indent, message);
    }
    void offendingLine(int indent, int number) const {
        char text[40];
        std::snprintf(text, sizeof text, "offending line: %4d", number);
        info(1, indent, text);
    }
};

/// Empty, and reported, when there is none.
string configurationPath(const Reporter& report) {
    const string path = quvels::environmentValue("QUIRNCONFIG");
    if (path.empty()) {
        report.error("QUIRNCONFIG environ-var/logical not set");
        report.info(5, 1,
                    "The env-var/logical QUIRNCONFIG must be set to point your local Quirn "
                    "configuration file");
        report.info(5, 2, "See the users guide of the calibration database for details");
    }
    return path;
}

// Sets path even when the file then can't be opened, so that ocnfg_ can still hand it to its
// caller; path is empty only without the variable.
int openConfiguration(int unit, int chatter, string& path) {
    const Reporter report{"ocnfg", "1.0.1", chatter};
    report.info(21, 2, " using ocnfg  1.0.1");
    path = configurationPath(report);
    int status = path.empty() ? noVariable : 0;
    if (status == 0 && jyv::open(unit, path, jyv::Mode::old) != 0) {
        report.error("Unable to open Quirn configuration file: " + path);
        status = notOpened;
    }
    if (status != 0) report.error("Serious problem with QUIRN set-up");
    return status;
}

/// The words that have a blank or tab behind them, up to the seventh.
std::vector<string> split(std::string_view line) {
    std::vector<string> words;
    std::size_t start = line.find_first_not_of(separators);
    while (start != line.npos && words.size() < wordCount) {
        const std::size_t end = line.find_first_of(separators, start);
        // A word that runs up to the end of the line is left out. pcnfgl_ reports it as missing
        // through this, and readWords avoids it with a blank of its own.
        if (end == line.npos) break;
        words.emplace_back(line.substr(start, end - start));
        start = line.find_first_not_of(separators, end);
    }
    return words;
}

/// The next line's words; lines counts comments and blank lines, too.
int readWords(int unit, int chatter, int& lines, std::vector<string>& words) {
    const Reporter report{"rcnfgl", "2.0.0", chatter};
    report.info(26, 1, " using rcnfgl 2.0.0");
    std::optional<string> line;
    do {
        // Only ever added to, so the caller sets it before the first line and passes it on from
        // call to call to keep the numbers right for messages.
        ++lines;
        line = jyv::readLine(unit);
        // Must come before the condition of the loop, which looks into the line.
        if (!line) return endOfFile;
    } while (line->starts_with('#') || line->find_first_not_of(" \t\r") == line->npos);
    // The added blank lets the last word count when nothing follows it in the file.
    words = split(*line + ' ');
    // The words found so far stay in words, and rcnfgl_ delivers them despite the error. With six
    // of them the message names token 7.
    if (words.size() < wordCount) {
        char token[40];
        std::snprintf(token, sizeof token, "Offending token number is %4zu", words.size() + 1);
        report.error("Error parsing record of QUIRNCONFIG file");
        report.info(5, 3, token);
        report.error("Unable to continue");
        return fewWords;
    }
    // rcnfig_ does the same to the names it searches for, so case doesn't matter in the
    // comparison. The other words keep theirs, as parts of paths.
    words[0] = jyv::upperCase(words[0]);
    words[1] = jyv::upperCase(words[1]);
    return 0;
}

// A text argument of the caller, with a fixed length and no terminator. fill cuts a longer value
// and pads a shorter one with blanks.
struct Buffer {
    char* text;
    int length;
    void fill(std::string_view value) const { toPadded(value, text, length); }
};

/// The instrument's words; index receives the name in each line on the way.
int findWords(int unit, const Reporter& report, const string& telescope, const string& instrument,
              const Buffer& index, int& lines, std::vector<string>& words) {
    for (;;) {
        const int status = readWords(unit, report.chatter, lines, words);
        if (status == endOfFile) {
            report.error("Unable to find a valid entry for the " + telescope + " " + instrument +
                         " in the Quirn configuration file " + jyv::nameOf(unit));
            return notFound;
        }
        // A line with too few words ends the search, even if it belongs to another instrument and
        // a good entry would follow.
        if (status != 0) {
            report.error("problem reading quirnconfig file");
            report.offendingLine(1, lines);
            return notRead;
        }
        // Done for each line, before the comparison, since makePaths expects the name here. After
        // a search without success the buffer therefore still has the name from the last full
        // line.
        index.fill(words[4]);
        report.info(25, 3, "read " + words[0] + " " + words[1]);
        // The first entry that matches wins; later ones for the same instrument aren't read.
        if (words[0] == telescope && words[1] == instrument) return 0;
    }
}

/// Puts the paths together; index holds the file's name.
int makePaths(const Reporter& report, const std::vector<string>& words, int line,
              const Buffer& index, const Buffer& folder) {
    // cpthnm_ uses file both ways: it takes the name from it and puts the path there. The lengths
    // of the three texts follow at the end, in the order of the texts.
    const auto isMade = [](const string& device, const string& directory, const Buffer& file) {
        int status = 0;
        cpthnm_(device.data(), directory.data(), file.text, &status,
                static_cast<int>(device.size()), static_cast<int>(directory.size()), file.length);
        return status == 0;
    };
    if (!isMade(words[2], words[3], index)) {
        report.error("problem constructing cif arg from cpthnm");
        report.offendingLine(2, line);
        return noIndexPath;
    }
    // The folder buffer was blanked by rcnfig_, so no file name is added and the path is that of
    // the folder alone. If this fails, index already holds its finished path.
    if (!isMade(words[5], words[6], folder)) {
        report.error("problem constructing instdir arg from cpthnm");
        report.offendingLine(2, line);
        return notFound;
    }
    report.info(
        25, 3, "found the entry for " + words[0] + " " + words[1] + " within the quirnconfig file");
    return 0;
}

int find(const Reporter& report, const string& telescope, const string& instrument,
         const Buffer& index, const Buffer& folder) {
    // Checked ahead of opening, although openConfiguration looks again, because any failure there
    // becomes notOpened and the missing variable would lose its own status.
    if (configurationPath(report).empty()) return noVariable;
    const std::optional<int> unit = quvels::freeUnit();
    string path;
    if (!unit || openConfiguration(*unit, report.chatter, path) != 0) {
        report.error("problem opening quirnconfig file");
        return notOpened;
    }
    report.info(25, 3, "Opened the quirnconfig file");
    int lines = 0;
    std::vector<string> words;
    int status = findWords(*unit, report, telescope, instrument, index, lines, words);
    if (status == 0) status = makePaths(report, words, lines, index, folder);
    // Reached after success and failure alike, so the unit doesn't stay open. It can't come
    // earlier, as findWords reads from the unit and asks for its name.
    jyv::close(*unit);
    return status;
}

// Works in place, so the caller's own argument changes.
void upperCase(const Buffer& name) {
    name.fill(jyv::upperCase(fromPadded(name.text, name.length)));
}

/// Into as many buffers as there are words.
void deliver(const std::vector<string>& words, const std::array<Buffer, wordCount>& buffers) {
    // split stops at wordCount, so i stays within buffers. Buffers beyond the last word keep what
    // they had; at the end of the file, that is all of them.
    for (std::size_t i = 0; i < words.size(); ++i) buffers[i].fill(words[i]);
}

}  // namespace

void rcnfig_(char* telescope, char* instrument, const int* chatter, char* index, char* folder,
             int* status, int telescopeLength, int instrumentLength, int indexLength,
             int folderLength) {
    const Reporter report{"rcnfig", "2.0.1", *chatter};
    const Buffer folderBuffer{folder, folderLength};
    // Needed before the search: makePaths passes this buffer on as a file name, and after a failed
    // search the caller gets blanks instead of old text.
    folderBuffer.fill("");
    report.info(25, 1, " using rcnfig 2.0.1");
    upperCase({telescope, telescopeLength});
    upperCase({instrument, instrumentLength});
    *status = find(report, fromPadded(telescope, telescopeLength),
                   fromPadded(instrument, instrumentLength), {index, indexLength}, folderBuffer);
    if (*status != 0)
        report.error("Aborting");
    else
        report.info(25, 3, "Closing the quirnconfig file");
}

void rdcnfg_(char* telescope, char* instrument, const int* quiet, char* index, char* folder,
             int* status, int telescopeLength, int instrumentLength, int indexLength,
             int folderLength) {
    // 20 shows hints of levels 1 and 5 but not the progress messages, which start at 21. Errors
    // appear in both cases.
    const int chatter = *quiet != 0 ? 0 : 20;
    rcnfig_(telescope, instrument, &chatter, index, folder, status, telescopeLength,
            instrumentLength, indexLength, folderLength);
}

// The caller closes the unit with ccnfg_. path is blank without the variable, but is filled in
// when only the opening failed.
void ocnfg_(const int* unit, const int* chatter, char* path, int* status, int length) {
    string whole;
    *status = openConfiguration(*unit, *chatter, whole);
    toPadded(whole, path, length);
}

void ccnfg_(const int* unit) { jyv::close(*unit); }

void rcnfgl_(const int* unit, const int* chatter, int* lines, char* telescope, char* instrument,
             char* indexDevice, char* indexFolder, char* index, char* device, char* folder,
             int* status, int telescopeLength, int instrumentLength, int indexDeviceLength,
             int indexFolderLength, int indexLength, int deviceLength, int folderLength) {
    std::vector<string> words;
    *status = readWords(*unit, *chatter, *lines, words);
    deliver(words, {{{telescope, telescopeLength},
                     {instrument, instrumentLength},
                     {indexDevice, indexDeviceLength},
                     {indexFolder, indexFolderLength},
                     {index, indexLength},
                     {device, deviceLength},
                     {folder, folderLength}}});
}

void pcnfgl_(const char* line, char* telescope, char* instrument, char* indexDevice,
             char* indexFolder, char* index, char* device, char* folder, int* status, int length,
             int telescopeLength, int instrumentLength, int indexDeviceLength,
             int indexFolderLength, int indexLength, int deviceLength, int folderLength) {
    // No blank is added here, unlike in readWords, so a last word counts only if the caller's text
    // goes on behind it. "a b c d e f g" gives six words and status 7.
    const std::vector<string> words = split({line, static_cast<std::size_t>(length)});
    *status = words.size() < wordCount ? static_cast<int>(words.size()) + 1 : 0;
    deliver(words, {{{telescope, telescopeLength},
                     {instrument, instrumentLength},
                     {indexDevice, indexDeviceLength},
                     {indexFolder, indexFolderLength},
                     {index, indexLength},
                     {device, deviceLength},
                     {folder, folderLength}}});
}

void nxtwrd_(const char* text, int* position, const int* length, int room) {
    // room is the true size of the text, so a length beyond it can't lead past the end, and a
    // negative one counts as 0.
    const std::string_view whole(text, std::clamp(*length, 0, room));
    // Positions start at 1 and indexes at 0, and a position below 1 is taken as 1. In "a", blank,
    // tab, blank, "bc", position 2 is index 1; the next word is at index 4, so position becomes 5.
    const std::size_t next = whole.find_first_not_of(separators, std::max(*position, 1) - 1);
    if (next != whole.npos) *position = static_cast<int>(next) + 1;
}

void endwrd_(const char* text, const int* position, int* end, const int* length, int room) {
    const std::string_view whole(text, std::clamp(*length, 0, room));
    // The index of the separator, counted from 0, equals the position of the character before it,
    // counted from 1, so nothing has to be added. A separator at index 6 means that the word ends
    // at 6.
    const std::size_t next = whole.find_first_of(separators, std::max(*position, 1) - 1);
    *end = next == whole.npos ? 0 : static_cast<int>(next);
}

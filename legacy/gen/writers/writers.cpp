/*
 * Lays out messages for an 80-column terminal and tidies blank-padded texts in place. The exported
 * routines turn each pointer and length into a view and pass it to writeInfo, which breaks between
 * words, or to writeBlock, which cuts at the column; both print through jyv::echo. The FITS
 * variants add the library's meaning of a status. The task's name is shared state in jyv: wtbegm_
 * sets it, and wtendm_ changes it once more when the task failed.
 */
#include "writers.h"

#include <fitsio.h>

#include <algorithm>
#include <cstdio>
#include <string>

#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "libjyv/words.h"
#include "messages/messages.h"

using quvels::wholeText;

namespace {

constexpr std::size_t lineLength = 80;

/// Where a line of at most room characters ends: behind a blank if there is one near, so that words
/// stay whole.
std::size_t lineEnd(std::string_view message, std::size_t start, std::size_t room) {
    const std::size_t end = std::min(start + room, message.size());
    // A blank right behind the line means that the last word just fits.
    if (end == message.size() || message[end] == ' ') return end;
    constexpr std::size_t farthest = 10;
    // The blank found stays on this line. With 79 columns and a blank at index 70, back reaches 8
    // and the line ends at 71. The bound on start keeps the result above start, so that the
    // caller's loop advances; a word without a blank in the last 11 characters is cut.
    for (std::size_t back = 0; back <= farthest && back + start < end; ++back)
        if (message[end - 1 - back] == ' ') return end - back;
    return end;
}

/// A block opens with what it is, and goes on below the routine's name.
void writeBlock(const std::string& opening, std::string_view routine, std::string_view version,
                std::string_view message) {
    std::string line = opening + std::string(routine) + " " + std::string(version) + ": ";
    // A heading of 80 columns or more leaves no room for the message, which then begins on the
    // next line.
    line.resize(std::min(line.size(), lineLength));
    message = jyv::trimmedEnd(message);
    // The body runs at least once, so an empty message still prints its heading.
    do {
        const std::string_view piece = message.substr(0, lineLength - line.size());
        jyv::echo(line + std::string(piece));
        message.remove_prefix(piece.size());
        line.assign(opening.size(), ' ');
    } while (!message.empty());
}

/// The error block has room for so much.
std::string_view errorText(std::string_view text) {
    // The cut comes before the trimming, so leading blanks use up part of the 255 characters.
    constexpr std::size_t longest = 255;
    text = text.substr(0, longest);
    // For a text of blanks alone the search gives npos, and min() turns that into removing
    // everything.
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return jyv::trimmedEnd(text);
}

void writeFitsMeaning(int status) {
    float version = 0;
    char opening[40], meaning[FLEN_STATUS];
    std::snprintf(opening, sizeof opening,
                  "fitsio%6.3f error message: ", static_cast<double>(fits_get_version(&version)));
    fits_get_errstatus(status, meaning);
    quvels::writeInfo(1, std::string(opening) + meaning);
}

/// Name and version with a blank between, after both lost their leading blanks.
std::string nameAndVersion(char* name, char* version, int nameLength, int versionLength) {
    // This changes the caller's buffers, not copies of them.
    crmvlbk_(name, nameLength);
    crmvlbk_(version, versionLength);
    return std::string(jyv::trimmedEnd(wholeText(name, nameLength))) + " " +
           std::string(jyv::trimmedEnd(wholeText(version, versionLength)));
}

}  // namespace

void quvels::writeInfo(int indent, std::string_view message) {
    static constexpr std::string_view marks[] = {" ", " ... ", " ...... ", " ......... "};
    constexpr std::size_t longestContinuation = 71;
    // A level outside 0 to 3 gets the deepest mark.
    const std::string_view mark = marks[indent < 0 || indent > 3 ? 3 : indent];
    const std::size_t room = lineLength - mark.size();
    message = jyv::trimmedEnd(message);
    std::size_t end = lineEnd(message, 0, room);
    jyv::echo(std::string(mark) + std::string(message.substr(0, end)));
    while (end < message.size()) {
        // The message has lost its blanks at the end, so a further character is sure to be found
        // here.
        const std::size_t start = message.find_first_not_of(' ', end);
        // The limit of 71 matters for levels 0 to 2; at level 3 the mark leaves just 69.
        end = lineEnd(message, start, std::min(longestContinuation, room));
        jyv::echo(std::string(mark.size(), ' ') + std::string(message.substr(start, end - start)));
    }
}

void quvels::writeError(std::string_view routine, std::string_view version,
                        std::string_view message) {
    writeBlock(" ERROR - ", errorText(routine), errorText(version), errorText(message));
}

void quvels::writeWarning(std::string_view routine, std::string_view version,
                          std::string_view message) {
    writeBlock(" WARNING - ", jyv::trimmedEnd(routine), jyv::trimmedEnd(version), message);
}

void wtbegm_(char* name, char* version, const int* chatter, int nameLength, int versionLength) {
    jyv::setTaskName(nameAndVersion(name, version, nameLength, versionLength));
    if (*chatter >= 1) quvels::writeInfo(0, "** " + jyv::taskName());
}

void wtendm_(char* name, char* version, const int* status, const int* chatter, int nameLength,
             int versionLength) {
    const std::string task = nameAndVersion(name, version, nameLength, versionLength);
    if (*status == 0) {
        if (*chatter >= 1) quvels::writeInfo(0, "** " + task + " completed successfully");
        return;
    }
    // The texts have already lost their leading blanks in nameAndVersion(). 20 is the length of
    // the literal.
    wterrm_(name, version, "INCOMPLETE EXECUTION", nameLength, versionLength, 20);
    quvels::writeInfo(0, "** " + task + " stop");
    // The name must be set before error(), whose line on the standard error stream opens with it.
    // It keeps the additional blank afterwards.
    jyv::setTaskName(" " + task);
    jyv::error("FAILED");
}

void wtinfo_(const int* chatter, const int* level, const int* indent, const char* message,
             int length) {
    if (*chatter >= *level) wtout_(indent, message, length);
}
void wtout_(const int* indent, const char* message, int length) {
    quvels::writeInfo(*indent, wholeText(message, length));
}

void wterrm_(const char* routine, const char* version, const char* message, int routineLength,
             int versionLength, int messageLength) {
    quvels::writeError(wholeText(routine, routineLength), wholeText(version, versionLength),
                       wholeText(message, messageLength));
}
void wtwarm_(const char* routine, const char* version, const int* chatter, const int* level,
             const char* message, int routineLength, int versionLength, int messageLength) {
    if (*chatter < *level) return;
    quvels::writeWarning(wholeText(routine, routineLength), wholeText(version, versionLength),
                         wholeText(message, messageLength));
}

void wtferr_(const char* routine, const char* version, const int* status, const char* message,
             int routineLength, int versionLength, int messageLength) {
    if (*status == 0) return;
    wterrm_(routine, version, message, routineLength, versionLength, messageLength);
    writeFitsMeaning(*status);
}
void wtfwrn_(const char* routine, const char* version, const int* chatter, const int* level,
             const int* status, const char* message, int routineLength, int versionLength,
             int messageLength) {
    // wtwarm_ tests chatter as well, but the meaning of the status below would be written
    // regardless of it.
    if (*status == 0 || *chatter < *level) return;
    wtwarm_(routine, version, chatter, level, message, routineLength, versionLength, messageLength);
    writeFitsMeaning(*status);
}
void wt_ferrmsg_(const int* status, const char* message, int length) {
    if (*status == 0) return;
    char meaning[FLEN_STATUS];
    fits_get_errstatus(*status, meaning);
    // The meaning comes first here, and neither line gets a mark or is broken by writeInfo.
    jyv::echo(meaning);
    jyv::echo(wholeText(message, length));
}

int clenact_(const char* text, int length) {
    return static_cast<int>(jyv::trimmedEnd(wholeText(text, length)).size());
}
void crmvlbk_(char* text, int length) {
    const std::string_view whole = wholeText(text, length);
    const std::size_t first = whole.find_first_not_of(' ');
    // The copy is needed because the source lies in the same buffer that toPadded() fills. A text
    // without significant characters stays as it is.
    if (first != whole.npos && !quvels::significant(whole).empty())
        cfaces::toPadded(std::string(whole.substr(first)), text, length);
}
void crmvblk_(char* text, int length) {
    char* const end = text + quvels::significant(wholeText(text, length)).size();
    // remove() moves the other characters to the front and returns their new end; the places
    // behind it still hold old characters until they are filled with blanks.
    std::fill(std::remove(text, end, ' '), end, ' ');
}
void clocase_(char* text, int length) {
    cfaces::toPadded(jyv::lowerCase(wholeText(text, length)), text, length);
}

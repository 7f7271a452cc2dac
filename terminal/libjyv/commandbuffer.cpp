/*
 * Gets the program's next command line from a stack of sources: scripts, loaded lines and a held
 * line lie above the typed input, and the top one is read until it ends. readLine repeats isOver
 * until there is something for the program; isOver takes a line, carries out its directives,
 * records it and deals with scripts and shell commands itself. The line being worked on is line_,
 * and place_ is where nextWord goes on in it, so place_ has to be set before words are taken.
 * While the sources are suspended, level() is negative and typed input comes first.
 */
#include "commandbuffer.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "files.h"
#include "jyv.h"
#include "processes.h"
#include "recorder.h"
#include "terminalinput.h"
#include "words.h"

namespace jyv {
namespace {

constexpr int deepest = 15;
// longestHistory also bounds the loaded lines. The limits on arguments hold for all open sources
// together.
constexpr std::size_t longestHistory = 20, mostArguments = 32, argumentRoom = 500;

bool isSpawningDisabled() {
    static const bool isDisabled = !environmentValue("SPAWN_DISABLE").empty();
    return isDisabled;
}

/// Opens a script where it is found first: as named, in the user's folder, in the installation's.
int openScript(int unit, const std::string& name) {
    std::vector<std::string> places{name};
    // The name is joined on directly, so MY_ZCOMS has to end with a slash to name a folder.
    if (const std::string own = environmentValue("MY_ZCOMS"); !own.empty())
        places.push_back(own + name);
    places.push_back(pathBelow("$ZOVTAQ", "/../quvels/jyvlib/zcoms", name));
    int failed = 0;
    for (std::string& place : places)
        if (failed = openByName(unit, place, "OLD", ""); !failed) break;
    // When no place has the script, this is the error of the last one tried.
    return failed;
}

/// Opens or closes a recorder as the word behind its directive asks.
void control(Recorder& recorder, const std::string& word) {
    // "%off" closes the recorder; other words, even an empty one, go to open().
    if (word.size() > 2 && upperCase(word).starts_with("%OF"))
        recorder.close();
    else
        recorder.open(word);
}

std::string joinedArguments() {
    std::string line;
    for (const std::string& word : programArguments()) line += (line.empty() ? "" : " ") + word;
    return line;
}

}  // namespace

CommandBuffer& CommandBuffer::instance() {
    static CommandBuffer buffer;
    return buffer;
}

int CommandBuffer::readLine(const std::string& prompt) {
    // Called for its effect alone: the first call fixes the answer, and later changes of the
    // variable don't count.
    isSpawningDisabled();
    isForOneLine_ = false;
    int status = 0;
    while (!isOver(prompt, status)) continue;
    isFirstCall_ = false;
    place_ = 0;
    // A lone "@" suspended the sources for a single typed line; now they go on.
    if (isForOneLine_) resume();
    return status;
}

/// Takes one line. False means that the program never sees it.
bool CommandBuffer::isOver(const std::string& prompt, int& status) {
    place_ = 0;
    // The warning comes before a line is taken, so none is lost by it.
    if (isWarningDue()) {
        status = 1;
        return true;
    }
    bool isShown = false;
    const Attempt attempt = takeLine(prompt, isShown);
    if (attempt == Attempt::nothing) return false;
    // line_ is empty then, and the program gets it with status 0.
    if (attempt == Attempt::noArguments) return true;
    if (attempt == Attempt::atEnd || line_.starts_with("/*")) return endSource(prompt, status);

    const bool isForUs = mode == 0 && !isStanding;
    if (isForUs && line_.starts_with('!')) return false;
    if (!isStanding) cutComment();
    // Arguments are put in before the line is published, so the records show what was carried out.
    if (!carryOutDirectives()) return false;
    publish(prompt, isShown);
    if (mode == 0 && line_.starts_with('@')) return callScript(prompt, status);
    if (!isForUs || !line_.starts_with('$')) return true;
    runShellCommand();
    return false;
}

bool CommandBuffer::isWarningDue() {
    if (!quietLevel_) return false;
    // A line held by a script at level 1 makes level 2 the quiet one. Once it has been taken, the
    // level is 1 again and the quiet ends; a warnLevel of 1 then gives one warning and is cleared.
    if (level() < quietLevel_) quietLevel_ = 0;
    if (!warnLevel || level() > *warnLevel) return false;
    warnLevel.reset();
    return true;
}

CommandBuffer::Attempt CommandBuffer::takeLine(const std::string& prompt, bool& isShown) {
    if (level() <= 0) return takeTyped(prompt);
    const Source& source = sources_.back();
    if (source.kind == Source::loaded) return takeLoaded();
    if (source.kind == Source::held) {
        // The copy comes first, since dropSource clears the held line.
        line_ = heldLine_;
        dropSource();
        return Attempt::line;
    }
    const std::optional<std::string> record = jyv::readLine(source.unit);
    if (!record) return Attempt::atEnd;
    line_ = trimmedEnd(*record);
    isShown = isEchoing_ && !quietLevel_;
    return Attempt::line;
}

CommandBuffer::Attempt CommandBuffer::takeTyped(const std::string& prompt) {
    // The program's arguments count as a typed line, but only once.
    if (std::exchange(areArgumentsPending_, false)) {
        line_ = givenArguments ? *givenArguments : joinedArguments();
        if (!line_.empty()) {
            // Lets callScript replace "@file" from the arguments by the file's contents.
            isExpanding = true;
            keepTyped(prompt);
            return Attempt::line;
        }
        if (prompt.empty()) return Attempt::noArguments;
    }
    const InputStatus status = readCommand(prompt, line_);
    // A line that is too long is dropped, and readLine's loop asks again.
    if (status == InputStatus::tooLong) return Attempt::nothing;
    if (status == InputStatus::atEnd) return Attempt::atEnd;
    typedLength = line_.size();
    keepTyped(prompt);
    return Attempt::line;
}

void CommandBuffer::keepTyped(const std::string& prompt) {
    logRecorder().write(trimmedEnd(prompt + ' ' + line_));
    // Loaded lines enter the history in takeLoaded; while some wait, typed ones stay out of it.
    if (!line_.empty() && !hasLoadedLines()) remember(line_);
}

void CommandBuffer::remember(const std::string& line) {
    ++historyCount_;
    history_.push_back(line);
    if (history_.size() > longestHistory) history_.pop_front();
}

CommandBuffer::Attempt CommandBuffer::takeLoaded() {
    if (loadedLines_.empty()) {
        // The source is dropped by the call after its last line, so until then its level still
        // counts.
        dropSource();
        return Attempt::nothing;
    }
    line_ = loadedLines_.front();
    loadedLines_.pop_front();
    remember(line_);
    return Attempt::line;
}

bool CommandBuffer::hasLoadedLines() const {
    // Searches the whole stack, since a script called by a loaded line lies above it.
    return std::ranges::any_of(sources_,
                               [](const Source& source) { return source.kind == Source::loaded; });
}

/// False means that the source below goes on.
bool CommandBuffer::endSource(const std::string& prompt, int& status) {
    line_.clear();
    if (level() > 0) {
        dropSource();
        return false;
    }
    status = -1;
    if (isSuspended_) {
        // When typed input ends during a suspension, the scripts end too. The level has to be
        // recorded before they are gone.
        recordCommand(level(), prompt, "/*");
        endScripts();
    }
    return true;
}

void CommandBuffer::dropSource() {
    if (sources_.back().kind == Source::script) {
        close(sources_.back().unit);
        giveBack(sources_.back().unit);
    }
    if (sources_.back().kind == Source::held) heldLine_.clear();
    sources_.pop_back();
    // All loaded sources share one queue, so it's emptied only when the last of them has gone.
    if (!hasLoadedLines()) loadedLines_.clear();
}

void CommandBuffer::endScripts() {
    resume();
    while (!sources_.empty()) dropSource();
}

void CommandBuffer::addSource(Source source) {
    // While suspended, the new source would lie on top but wouldn't be read.
    resume();
    sources_.push_back(std::move(source));
}

int CommandBuffer::level() const {
    const int depth = static_cast<int>(sources_.size());
    // Two suspended sources give -2, so level() > 0 tests for a source that is being read.
    return isSuspended_ ? -depth : depth;
}

void CommandBuffer::cutComment() {
    // An exclamation mark between quotes is text: title "Hi!" ! note becomes title "Hi!".
    bool isQuoted = false;
    for (std::size_t i = 0; i < line_.size(); ++i) {
        if (line_[i] == '"') isQuoted = !isQuoted;
        if (line_[i] != '!' || isQuoted) continue;
        line_ = trimmedEnd(line_.substr(0, i));
        return;
    }
}

/// False where the line was only a directive.
bool CommandBuffer::carryOutDirectives() {
    bool isQuoted = false;
    std::size_t start = 0;
    while (start < line_.size()) {
        if (line_[start] == '"') isQuoted = !isQuoted;
        if (line_[start] != '%' || isQuoted) {
            ++start;
            continue;
        }
        const std::size_t end = line_.find('%', start + 1);
        // A percent sign without a second one is ordinary text.
        if (end == line_.npos) return true;
        const std::string text = upperCase(line_.substr(start + 1, end - start - 1));
        place_ = end + 1;
        // The first directive that isn't a number decides about the whole line; what follows isn't
        // searched.
        if (!isNumber(text)) return carryOut(text);
        const std::string value = argument(text);
        // With a first argument of a.dat, "data %1%" becomes "data a.dat".
        line_.replace(start, end + 1 - start, value);
        // An argument isn't searched for others: it could stand for itself.
        start += value.size();
    }
    return true;
}

/// True where the line is for the program after all.
bool CommandBuffer::carryOut(const std::string& directive) {
    // This has to come before the switch, where the E would set the echo.
    if (directive.starts_with("ED")) return false;
    switch (directive.empty() ? '\0' : directive[0]) {
        case 'E':
            if (const std::string word = upperCase(nextWord()); !word.empty())
                isEchoing_ = !word.starts_with("OF");
            return false;
        case 'L':
            control(logRecorder(), nextWord());
            return false;
        case 'S':
            control(scriptRecorder(), nextWord());
            return false;
        case 'R':
            return listHistory();
        case 'V':
            std::puts(" GTBUF version: 2006-Aug-30");
            return false;
        default:
            // The program gets lines with unknown directives unchanged.
            return true;
    }
}

/// True where the word behind the directive asks for something else.
bool CommandBuffer::listHistory() {
    const std::string word = upperCase(nextWord());
    if (word.empty()) return false;
    if (!word.starts_with('A')) return true;
    // After 25 remembered lines, of which 20 are kept, the numbers begin at 6.
    int number = historyCount_ - static_cast<int>(history_.size());
    for (const std::string& line : history_)
        std::printf(" %5d: %s\n", ++number, std::string(trimmedEnd(line)).c_str());
    return false;
}

std::string CommandBuffer::argument(const std::string& number) const {
    if (level() <= 0) return "";
    const std::vector<std::string>& arguments = sources_.back().arguments;
    const double index = evaluate(number).value_or(0);
    // The range is checked before the conversion, which is undefined for numbers that don't fit.
    // With two arguments 2.7 still gives the second, while 3 gives an empty word.
    const bool isThere = index >= 1 && index < static_cast<double>(arguments.size()) + 1;
    return isThere ? arguments[static_cast<std::size_t>(index) - 1] : "";
}

void CommandBuffer::publish(const std::string& prompt, bool isShown) const {
    if (!hasLoadedLines()) recordCommand(level(), prompt, line_);
    if (!isShown) return;
    const std::string shown(trimmedEnd("!" + prompt + ' ' + line_));
    logRecorder().write(shown);
    std::puts(shown.c_str());
}

void CommandBuffer::runShellCommand() const {
    if (isSpawningDisabled()) {
        std::puts(" Spawning has been disabled.");
        return;
    }
    std::puts(" Spawning...");
    // The dollar sign isn't part of the shell command. The length goes along twice, by address and
    // by value, as Fortran passes a text's length.
    const int count = static_cast<int>(line_.size()) - 1;
    int ignored = 0;
    spawn_(line_.c_str() + 1, &count, &ignored, count);
}

/// True where the program gets a line now.
bool CommandBuffer::callScript(const std::string& prompt, int& status) {
    if (isStanding) {
        if (std::exchange(isExpanding, false)) expandFile();
        return true;
    }
    if (line_.size() == 1) {
        suspend();
        // readLine resumes the sources after the next line that reaches the program.
        isForOneLine_ = true;
        return false;
    }
    if (isTooDeep()) {
        status = 1;
        return true;
    }
    return startScript(prompt);
}

void CommandBuffer::expandFile() {
    // The name is taken before line_ is cleared. If no unit is free, line_ stays empty.
    std::string name = line_.substr(1);
    line_.clear();
    const int unit = take();
    if (unit < 0) return;
    if (openByName(unit, name, "OLD", "") == 0)
        while (const std::optional<std::string> record = jyv::readLine(unit))
            line_ = std::string(trimmedEnd(line_)) + ' ' + *record;
    line_ = trimmedEnd(line_);
    close(unit);
    giveBack(unit);
}

bool CommandBuffer::startScript(const std::string& prompt) {
    // Without a prompt, the first call returns an empty line at once; the script's lines come with
    // later calls.
    const bool isAlone = isFirstCall_ && prompt.empty();
    place_ = 1;
    const std::string word = nextWord();
    const std::string name = scriptExtension.empty() ? word : withExtension(word, scriptExtension);
    const int unit = take(), failed = openScript(unit, name);
    if (failed) {
        giveBack(unit);
        std::printf(" GTBUF--Unable to open %s, IOS=%5d\n", name.c_str(), failed);
        return isAlone;
    }
    // The source must be on the stack before storeArguments, which fills the top one from the
    // words behind the name.
    addSource({Source::script, unit});
    storeArguments();
    if (isAlone) line_.clear();
    return isAlone;
}

void CommandBuffer::storeArguments() {
    std::size_t count = 0, used = 0;
    // If the scripts below hold 30 arguments, 2 are left for this one. Words beyond a limit are
    // dropped, and the script still runs.
    for (const Source& source : sources_) {
        count += source.arguments.size();
        for (const std::string& word : source.arguments) used += word.size();
    }
    while (place_ < line_.size()) {
        const std::string word = nextWord();
        used += word.size();
        if (++count > mostArguments) {
            std::printf(
                " GTBUF--Maximum number of arguments is%5zu.\n GTBUF--No room for \"%s\".\n",
                mostArguments, word.c_str());
            return;
        }
        if (used > argumentRoom) {
            std::printf(" GTBUF--Arguments too long.  No room for \"%s\".\n", word.c_str());
            return;
        }
        sources_.back().arguments.push_back(word);
    }
}

bool CommandBuffer::isTooDeep() const {
    if (sources_.size() < deepest) return false;
    std::printf(" GTBUF--Too many indirect levels.  Max depth is%6d.\n", deepest);
    return true;
}

std::string CommandBuffer::nextWord() { return jyv::nextWord(line_, place_); }
void CommandBuffer::skipBlanks() {
    // When only blanks follow, the search gives npos, which the minimum turns into the line's end.
    place_ = std::min(line_.find_first_not_of(" \t", place_), line_.size());
}

int CommandBuffer::load(const std::vector<std::string>& lines) {
    // The result is the number of lines that weren't taken, here all of them.
    if (isTooDeep()) return static_cast<int>(lines.size());
    addSource({Source::loaded});
    // The quiet lasts until the lowest of nested sources has ended, so a level already set stays.
    if (!quietLevel_) quietLevel_ = level();
    // With an empty queue 19 lines fit; of 25 the caller gets 6 back as its result.
    const std::size_t room = longestHistory - 1 - loadedLines_.size();
    const std::size_t fitting = std::min(room, lines.size());
    loadedLines_.insert(loadedLines_.end(), lines.begin(), lines.begin() + fitting);
    return static_cast<int>(lines.size() - fitting);
}

bool CommandBuffer::hold(const std::string& line) {
    if (isTooDeep()) return false;
    // There is room for one held line only, so a second would overwrite the first.
    if (std::ranges::any_of(sources_, [](const Source& s) { return s.kind == Source::held; })) {
        std::puts("LDBUF1--A command has already been loaded.");
        return false;
    }
    addSource({Source::held});
    heldLine_ = line;
    if (!quietLevel_) quietLevel_ = level();
    return true;
}

}  // namespace jyv

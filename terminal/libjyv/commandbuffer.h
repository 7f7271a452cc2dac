#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

namespace jyv {

/// Where command lines come from and what is done with them on their way to the program; gtbuf.h
/// tells what the user and the program see.
class CommandBuffer {
public:
    /// The process has one.
    static CommandBuffer& instance();

    /// The status of gtbuf_.
    int readLine(const std::string& prompt);

    std::string nextWord();
    std::string_view rest() const { return std::string_view(line_).substr(place_); }
    void skipBlanks();
    void skipAll() { place_ = line_.size(); }

    /// The number of lines without room.
    int load(const std::vector<std::string>& lines);
    bool hold(const std::string& line);

    int level() const;
    void suspend() { isSuspended_ = !sources_.empty(); }
    void resume() { isSuspended_ = false; }
    void endScripts();
    void endFirstCall() { isFirstCall_ = false; }

    std::string scriptExtension = "ZCO";
    std::optional<std::string> givenArguments;
    std::optional<int> warnLevel;  ///< tells when loaded lines end at this level
    int mode = 0;
    bool isStanding = false, isExpanding = false;
    std::size_t typedLength = 0;

private:
    struct Source {
        enum Kind { script, loaded, held } kind;
        int unit = 0;  ///< of a script
        std::vector<std::string> arguments = {};
    };
    /// What became of an attempt to get a line.
    enum class Attempt { line, nothing, atEnd, noArguments };

    bool isOver(const std::string& prompt, int& status);
    bool isWarningDue();
    Attempt takeLine(const std::string& prompt, bool& isShown);
    Attempt takeTyped(const std::string& prompt);
    Attempt takeLoaded();
    void keepTyped(const std::string& prompt);
    void remember(const std::string& line);
    bool hasLoadedLines() const;
    bool endSource(const std::string& prompt, int& status);
    void dropSource();
    void addSource(Source source);

    void cutComment();
    bool carryOutDirectives();
    bool carryOut(const std::string& directive);
    bool listHistory();
    std::string argument(const std::string& number) const;
    void publish(const std::string& prompt, bool isShown) const;

    void runShellCommand() const;
    bool callScript(const std::string& prompt, int& status);
    void expandFile();
    bool startScript(const std::string& prompt);
    void storeArguments();
    bool isTooDeep() const;

    std::string line_;
    std::size_t place_ = 0;
    std::vector<Source> sources_;
    bool isSuspended_ = false, isForOneLine_ = false;
    std::deque<std::string> loadedLines_, history_;
    std::string heldLine_;
    int historyCount_ = 0;
    int quietLevel_ = 0;  ///< where lines were loaded first; 0 when there are none
    bool isFirstCall_ = true, areArgumentsPending_ = true, isEchoing_ = true;
};

}  // namespace jyv

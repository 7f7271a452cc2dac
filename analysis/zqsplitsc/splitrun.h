#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "libzwutils_2.7/outputs.h"
#include "observation.h"
#include "parameters.h"

namespace zqsplitsc {

using Command = std::vector<std::string>;  ///< a program and its arguments

/// The camera heads that are valid together, and what is made for them.
struct Combination {
    int code;  ///< its digits are the heads
    std::string expression;
    Command gtiCommand, selectCommand, livetimeCommand;
    std::string gtiFile, scriptFile, outFile;
    /// Where the events are until the run has succeeded.
    std::unique_ptr<zwutils::OutputDraft> output;

    /// Whether there is good time left.
    bool isActive() const { return !selectCommand.empty(); }
    void deactivate() {
        selectCommand.clear();
        livetimeCommand.clear();
    }
};

/// Files that the selection program leaves in the working folder.
constexpr const char *selectionLog = "plovark.log", *selectionTimes = "plov_timefile.asc";

struct SplitRun {
    /// Names all files.
    SplitRun(const Params& parameters, const Observation& observed);

    Params par;
    Observation observation;
    std::string rangeFile;
    std::array<std::string, 3> headFiles;  ///< sorted by time
    std::string mergedFile;
    std::array<Combination, 7> combinations;
    /// The user's own files must stay.
    bool hadSelectionLog, hadSelectionTimes;
};

/// Starts a program, tells so in a line with that ending, and waits for it. Returns whether it
/// succeeded; throws when the run was asked to end.
bool execute(const Command& command, const char* ending = "\n");
/// The command's words with blanks between them, for messages.
std::string joined(const Command& command);

}  // namespace zqsplitsc

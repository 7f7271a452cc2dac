#pragma once

#include <gmock/gmock.h>

#include "program.h"
#include "scratchfolder.h"

/// Tests of a program: a folder for the files of each, and runs there.
class ToolTest : public testing::Test {
protected:
    /// The arguments are those of every run, but for its changes.
    ToolTest(std::string program, std::vector<std::string> arguments)
        : program_(std::move(program)), arguments_(std::move(arguments)) {}

    ProgramResult run(const std::vector<std::string>& changes = {},
                      const std::map<std::string, std::string>& environment = {},
                      const std::string& input = "") const {
        return runProgram(program_, folder.path(), withChanges(arguments_, changes), environment,
                          input);
    }

    /// The run must fail and say why.
    void expectError(const std::vector<std::string>& changes, const std::string& message) const {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, testing::HasSubstr(message));
    }

    const ScratchFolder folder;

private:
    const std::string program_;
    const std::vector<std::string> arguments_;
};

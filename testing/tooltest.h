#pragma once

#include <gtest/gtest.h>

#include "program.h"
#include "scratchfolder.h"

/// Tests of a program: a folder for the files of each, and runs there.
class ToolTest : public testing::Test {
protected:
    /// The arguments are those of every run, but for its changes.
    ToolTest(std::string program, std::vector<std::string> arguments)
        : program_(std::move(program)), arguments_(std::move(arguments)) {}

    ProgramResult run(const std::vector<std::string>& changes = {},
                      const std::map<std::string, std::string>& environment = {}) const {
        return runProgram(program_, folder.path(), withChanges(arguments_, changes), environment);
    }

    const ScratchFolder folder;

private:
    const std::string program_;
    const std::vector<std::string> arguments_;
};

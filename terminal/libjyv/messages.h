/// Messages of the older programs, and the status with which a program ends.
#pragma once

#include <string>
#include <string_view>

#pragma GCC visibility push(default)

/// The running task's name, padded with blanks; zero bytes before one is stored. Every library that
/// declares it reads the same one.
struct TaskBlock {
    char name[40];
};
extern "C" {
__attribute__((weak)) TaskBlock task_;
}

namespace jyv {

/// Writes a line to where the code says: 1 terminal, 2 error stream, 4 log, 5 terminal and log,
/// 6 error stream and log. Any other code writes nothing. An error, 2 or 6, raises the program
/// status to 1 if it is 0.
void write(std::string_view line, int unitCode);

/// To the terminal and the log.
void echo(std::string_view message);
/// To the error stream and the log, behind the task's name.
void error(std::string_view message);

std::string taskName();
/// Keeps the first 40 characters.
void setTaskName(std::string_view name);

/// 0 is success.
int programStatus();
/// 0 changes nothing.
void raiseStatus(int status);
void resetStatus();
/// Ends the process with the program status; 1 where that would count as success.
[[noreturn]] void stop();

}  // namespace jyv
#pragma GCC visibility pop

/// What the small programs of the oldest kind share: their start and end, and messages that appear
/// where the chatter levels of the terminal and the log allow them.
#pragma once

#include <functional>
#include <sstream>
#include <stdexcept>
#include <string>

namespace taskrun {

/// The status is positive for one of CFITSIO's.
struct Failure : std::runtime_error {
    explicit Failure(const std::string& message, int error = -1)
        : std::runtime_error(message), status(error) {}
    int status;
};

/// A parameter's value by one of the queries, such as vuq::queryInt. When that fails, the message
/// begins with the complaint.
template <typename Value>
Value ask(Value (*query)(const std::string&), const std::string& name,
          const std::string& complaint) {
    try {
        return query(name);
    } catch (const std::exception& error) {
        throw Failure(complaint + ": " + error.what());
    }
}

void tellLine(int chatter, const std::string& line);
template <typename... Parts>
void tell(int chatter, const Parts&... parts) {
    std::ostringstream line;
    (line << ... << parts);
    tellLine(chatter, line.str());
}

/// Writes what an error says, whatever the levels for a chatter of 0, and CFITSIO's own messages of
/// it. Outputs then stay as they were.
void tellError(const std::exception& error, int chatter);

/// From now on messages go by these levels. NAME.log, where the task's name is NAME, gets them too
/// if the log's level is at least the terminal's; they are added to an old one.
void setChatter(int terminal, int log);
/// The same without a log.
void setChatter(int terminal);

/// Calls the task while its parameter file is open. Returns the exit status: 1 after an exception,
/// which is told at the chatter level.
int run(int argc, char** argv, const std::string& name, int errorChatter,
        const std::function<void()>& task);

}  // namespace taskrun

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "input.h"
#include "selection.h"

namespace plovark {

/// A user's work with one event file. Each command takes its values from the parameters.
class Session {
public:
    /// The process has one.
    static Session& current();

    /// Asks for the session's name.
    void start();
    /// Throws what made the command fail.
    void run(const std::string& command);

    const std::string& name() const { return name_; }
    bool isOver() const { return isOver_; }

    Input input;
    std::string question;  ///< for the next answer

private:
    void read();
    void filter();
    void extract();
    void save();
    void runShellScript();
    void quit();
    void startWith(const std::string& eventFile);
    void requireEvents() const;

    std::string name_;
    bool isOver_ = false, isExtracted_ = false, isComplete_ = false;
    std::optional<EventFile> events_;
    std::vector<std::string> timeFiles_;
    std::vector<Interval> good_;  ///< what the event file and all time files cover
};

}  // namespace plovark

#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

namespace plovark {

/// Where commands and answers come from: the lines of a script, then the user.
class Input {
public:
    void startScript(const std::string& name);
    bool isScript() const { return !script_.empty(); }

    /// Nothing at the end of input.
    std::optional<std::string> read(const std::string& prompt);
    std::size_t linesRead() const { return given_.size(); }
    /// Leaves out of the saved script what came behind so many lines.
    void forgetBehind(std::size_t lines) { given_.resize(lines); }
    /// The lines so far, as a script that does the same again.
    void save(const std::string& name) const;

private:
    std::deque<std::string> script_;
    std::vector<std::string> given_;
};

}  // namespace plovark

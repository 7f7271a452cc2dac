#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "parameters.h"

namespace vuq {

/// A parameter file's text. Comments, blank lines and the layout of a line survive a change of its
/// value.
class ParameterFile {
public:
    ParameterFile() = default;
    /// origin is named in the errors of a malformed line.
    ParameterFile(const std::string& text, const std::string& origin);

    /// In file order.
    const std::vector<Parameter>& parameters() const { return parameters_; }
    /// Null when there is none; letter case doesn't count.
    Parameter* find(std::string_view name);
    const Parameter* find(std::string_view name) const;

    std::string text() const;

    /// Whether the user is asked for a parameter's value, and whether the value that he gives is
    /// the next run's default. Mode "a" leaves both to the parameter named "mode".
    bool asks(const Parameter& parameter) const;
    bool learns(const Parameter& parameter) const;

private:
    /// What stands before and behind the value; a line without a parameter is all "before".
    struct Line {
        std::string before, after;
        bool hasParameter = false;
    };
    std::string modeOf(const Parameter& parameter) const;
    void addLine(const std::string& line);

    std::vector<Line> lines_;
    std::vector<Parameter> parameters_;
};

}  // namespace vuq

/// The files in which an interactive run is kept: the log with its messages and commands, and the
/// script with its commands, to be run again.
#pragma once

#include <string>
#include <string_view>

#include "textunits.h"

namespace jyv {

class Recorder {
public:
    Recorder(std::string extension, std::string defaultName, std::size_t longestLine)
        : extension_(std::move(extension)),
          defaultName_(std::move(defaultName)),
          longestLine_(longestLine) {}

    /// Takes a unit of its own when given 0.
    bool open(std::string name, int unit = 0);
    void close(bool deleteIt = false);
    void write(std::string_view line);

    int unit() const { return unit_; }  ///< 0 when no file is open
    std::string name() const { return unit_ ? nameOf(unit_) : defaultName_; }
    void setDefaultName(std::string name) { defaultName_ = std::move(name); }

private:
    std::string extension_, defaultName_;
    std::size_t longestLine_;
    int unit_ = 0;
};

Recorder& logRecorder();
Recorder& scriptRecorder();

/// Records a command so that a script with it runs again: behind a "!" for each level of nesting,
/// and with the prompt that it answered as a comment.
void recordCommand(int depth, std::string_view prompt, std::string_view command);

}  // namespace jyv

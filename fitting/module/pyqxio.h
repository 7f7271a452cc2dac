#pragma once

#include "libzirvo/streams.h"
#include "pyvalues.h"

/// Carries the engine's text to a stream, and to a log file that scripts can also use.
class PyqxIO : public QXchannel {
public:
    /// input may be null for a channel that is only written to.
    PyqxIO(std::istream* input, std::ostream* output);

    long read(char* buffer, long size) override;
    void setPrompt(const std::string& prompt) override { prompt_ = prompt; }
    long write(const char* text, long length) override;
    void internalSetLogger(const std::string& name, bool isShared) override;
    void internalCloseLog() override;
    const std::string& prompt() const override { return prompt_; }

    PyObject* logFile() const { return logFile_.get(); }  ///< null without one

private:
    void writeLog(const char* text, long length);

    std::istream* input_;
    std::ostream* output_;
    pyzirvo::Object logFile_;
    std::string prompt_;
};

/// The channel of the engine's output.
PyqxIO& outputChannel();

/// What the engine writes and reads, and its errors. Channels, which the program provides, carry
/// the text to the terminal and to a log file.
#pragma once

#include <iostream>
#include <stdexcept>
#include <string>
#include <vector>

#pragma GCC visibility push(default)

class QXstream;

class QXchannel {
public:
    struct LogFileOpenFailure : std::runtime_error {
        using std::runtime_error::runtime_error;
    };

    virtual ~QXchannel() = default;
    /// Writes the prompt, and stores a line with its newline, or what fits of it. Returns its
    /// length.
    virtual long read(char* buffer, long size) = 0;
    virtual void setPrompt(const std::string& prompt) = 0;
    /// Asks one question after the other. At the end of input answers are empty.
    virtual std::vector<std::string> prompts(const std::vector<std::string>& questions);
    virtual long write(const char* text, long length) = 0;
    /// A shared log is the one that the output stream has. Throws LogFileOpenFailure.
    virtual void internalSetLogger(const std::string& name, bool isShared) = 0;
    virtual void internalCloseLog() = 0;
    virtual const std::string& prompt() const = 0;

    QXstream* stream = nullptr;  ///< the one that it serves
};

/// A stream that writes and reads through a channel. Without one, text is dropped.
class QXstream : public std::iostream {
public:
    QXstream();
    ~QXstream() override;

    /// The channel must outlive the stream. room is how many characters wait until they are
    /// flushed; a negative one is that for reading.
    static void defineChannel(QXstream& stream, QXchannel* channel, int room);
    QXchannel* getChannel() const { return channel_; }
    /// Throws QXchannel::LogFileOpenFailure, also for the file of a loaded spectrum and its like.
    void setLogger(const std::string& name, bool isShared);
    void closeLog();

    /// A message is shown, or logged, if its verbosity isn't 0 or above the chatter level.
    int conVerbose() const { return 10; }
    int logVerbose() const { return 10; }
    int conChatter = 10, logChatter = 10;

private:
    class Buffer;
    Buffer* buffer_;
    QXchannel* channel_ = nullptr;
};

extern QXstream tpin, tpout, tperr;
extern std::istream& tcin;
extern std::ostream &tcout, &tcerr;

/// An error that the user can mend. Creating it tells its message.
struct YellowAlert : std::runtime_error {
    explicit YellowAlert(const std::string& message);
};

/// An error inside the engine or a model.
struct RedAlert : std::runtime_error {
    using std::runtime_error::runtime_error;
};

#pragma GCC visibility pop

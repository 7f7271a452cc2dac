/*
 * Connects standard streams with channels that do the real input and output. Text gathers in a
 * Buffer until there is more than its room or a flush, then goes to the channel; reading asks the
 * channel for a line at a time. Without a channel, text is dropped and reading finds the end.
 */
#include "streams.h"

#include <utility>

#include "text/text.h"
#include "usedfile.h"

class QXstream::Buffer : public std::streambuf {
public:
    explicit Buffer(const QXstream& stream) : stream_(stream) {}

    void setRoom(int room) {
        // The sign tells the direction, so a stream for both needs two calls. Until one with a
        // negative room, line_ is empty and reading ends at once.
        if (room < 0)
            line_.resize(-static_cast<long>(room));
        else
            room_ = room;
    }

protected:
    int_type overflow(int_type character) override {
        // Returning eof would mean failure, so having nothing to write gives 0.
        if (traits_type::eq_int_type(character, traits_type::eof())) return 0;
        const char text = traits_type::to_char_type(character);
        xsputn(&text, 1);
        return character;
    }
    std::streamsize xsputn(const char* text, std::streamsize length) override {
        waiting_.append(text, length);
        if (waiting_.size() > room_) sync();
        return length;
    }
    int sync() override {
        // A channel that fails may itself write here.
        const std::string text = std::exchange(waiting_, "");
        if (stream_.channel_ && !text.empty())
            stream_.channel_->write(text.data(), static_cast<long>(text.size()));
        return 0;
    }
    int_type underflow() override {
        if (!stream_.channel_ || line_.empty()) return traits_type::eof();
        const long length = stream_.channel_->read(line_.data(), static_cast<long>(line_.size()));
        setg(line_.data(), line_.data(), line_.data() + length);
        // The conversion keeps a character such as 0xFF from looking like the end of input.
        return length > 0 ? traits_type::to_int_type(line_[0]) : traits_type::eof();
    }

private:
    const QXstream& stream_;
    std::string waiting_, line_;
    std::size_t room_ = 0;
};

// The base is built before the buffer exists, so it starts with null; rdbuf then also clears the
// error state that null has set.
QXstream::QXstream() : std::iostream(nullptr), buffer_(new Buffer(*this)) { rdbuf(buffer_); }

QXstream::~QXstream() { delete buffer_; }

void QXstream::defineChannel(QXstream& stream, QXchannel* channel, int room) {
    // Text that waits still belongs to the earlier channel.
    stream.flush();
    stream.channel_ = channel;
    channel->stream = &stream;
    stream.buffer_->setRoom(room);
}

void QXstream::setLogger(const std::string& name, bool isShared) {
    // Keeps text from before out of the new log.
    flush();
    if (zirvo::isUsed(name)) throw QXchannel::LogFileOpenFailure(name);
    if (channel_) channel_->internalSetLogger(name, isShared);
}

void QXstream::closeLog() {
    flush();
    if (channel_) channel_->internalCloseLog();
}

std::vector<std::string> QXchannel::prompts(const std::vector<std::string>& questions) {
    // A copy, because prompt() returns a reference and setPrompt may change what it refers to.
    const std::string usual = prompt();
    std::vector<std::string> answers;
    for (const std::string& question : questions) {
        setPrompt(question);
        std::string line(1024, ' ');
        line.resize(read(line.data(), static_cast<long>(line.size())));
        answers.emplace_back(text::trimmed(line));
    }
    setPrompt(usual);
    return answers;
}

QXstream tpin, tpout, tperr;
std::istream& tcin = tpin;
std::ostream& tcout = tpout;
std::ostream& tcerr = tperr;

// Whoever catches it needn't print it again. std::endl flushes, so the message doesn't wait for
// the buffer to fill.
YellowAlert::YellowAlert(const std::string& message) : std::runtime_error(message) {
    tcerr << "***Error: " << message << std::endl;
}

/*
 * Stores messages that are reported before a log exists and replays them later. The keeping
 * printers, which keepMessages puts into a record, format each message into one shared vector. A
 * flush empties that vector and hands the text line by line to the printer the record has by then,
 * or to the terminal where that printer is null or still a keeping one. As the store is shared,
 * flushing one record also writes what was reported through others.
 */
#include "earlymessages.h"

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdio>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

namespace {

constexpr size_t maximumCount = 512, maximumLength = 511;

enum class Kind { output, error, info, warning };

struct Message {
    Kind kind;
    int level;
    std::string function, text;
};

std::vector<Message> messages;

/// Returns the number of characters kept, or a negative number when the message is lost.
int keep(Kind kind, int level, const char* function, const char* format, std::va_list arguments) {
    // A full store refuses the newest message and keeps the oldest 512; there is room again once
    // writeMessages has emptied it.
    if (messages.size() == maximumCount) return -1;
    std::array<char, maximumLength + 1> text{};
    // The result is the length of the uncut text: 600 characters give 600 though 511 are stored,
    // hence the minimum at the end.
    const int length = std::vsnprintf(text.data(), text.size(), format, arguments);
    if (length < 0) return length;
    // A std::string can't be made from a null pointer, so a missing name becomes an empty one.
    const std::string name = function ? function : "";
    messages.push_back({kind, level, name.substr(0, maximumLength), text.data()});
    return std::min<int>(length, maximumLength);
}

int keepOutput(const char* function, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const int length = keep(Kind::output, 0, function, format, arguments);
    va_end(arguments);
    return length;
}

int keepError(const char* function, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const int length = keep(Kind::error, 0, function, format, arguments);
    va_end(arguments);
    return length;
}

int keepInfo(int level, const char* function, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const int length = keep(Kind::info, level, function, format, arguments);
    va_end(arguments);
    return length;
}

int keepWarning(int level, const char* function, const char* format, ...) {
    std::va_list arguments;
    va_start(arguments, format);
    const int length = keep(Kind::warning, level, function, format, arguments);
    va_end(arguments);
    return length;
}

/// Whether a record's printer writes, now that others may have replaced this file's.
template <typename Printer>
bool writes(Printer printer, Printer keeper) {
    // Calling a keeper during the flush would put the message back into the store instead of
    // showing it.
    return printer && printer != keeper;
}

void writeToTerminal(const AppData& record, const Message& message, const std::string& line) {
    FILE* const stream =
        message.kind == Kind::output || message.kind == Kind::info ? stdout : stderr;
    std::string text;
    if (record.toolname) text += record.toolname + std::string(": ");
    if (!message.function.empty()) text += message.function + ": ";
    std::fputs((text + line + "\n").c_str(), stream);
    std::fflush(stream);
}

void write(const AppData& record, const Message& message, const std::string& line) {
    const char* const function = message.function.c_str();
    // Each kind is decided by itself, so a log that took over printinfo alone gets the infos while
    // the rest goes to the terminal. The line is passed as an argument, as a percent sign in it
    // must not be read as a format.
    if (message.kind == Kind::output && writes(record.printout, keepOutput))
        record.printout(function, "%s\n", line.c_str());
    else if (message.kind == Kind::error && writes(record.printerr, keepError))
        record.printerr(function, "%s\n", line.c_str());
    else if (message.kind == Kind::info && writes(record.printinfo, keepInfo))
        record.printinfo(message.level, function, "%s\n", line.c_str());
    else if (message.kind == Kind::warning && writes(record.printwarn, keepWarning))
        record.printwarn(message.level, function, "%s\n", line.c_str());
    else
        writeToTerminal(record, message, line);
}

void writeMessages(AppData* record) {
    // The store is emptied before the first line goes out, so a printer that reports something
    // itself doesn't change the vector being walked. Without a record the messages are dropped.
    const std::vector<Message> kept = std::exchange(messages, {});
    if (!record) return;
    for (const Message& message : kept) {
        std::istringstream text(message.text);
        for (std::string line; std::getline(text, line);)
            if (!line.empty()) write(*record, message, line);
    }
}

}  // namespace

void zwapp::keepMessages(AppData& record) {
    record.printout = keepOutput;
    record.printerr = keepError;
    record.printinfo = keepInfo;
    record.printwarn = keepWarning;
    record.flush = writeMessages;
}

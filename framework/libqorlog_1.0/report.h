/// Short forms of the logging library for code that knows its own place: errors and messages carry
/// the name of the function that calls these.
#pragma once

#include <algorithm>
#include <source_location>
#include <stdexcept>
#include <string>

#include "qorlog.h"

namespace qorlog {

/// A function's name with its classes and namespaces, ended by "()".
inline std::string qualifiedName(const std::source_location& where) {
    const std::string name = qorlog::strip_function(where.function_name());
    // A return type of several words leaves some of them in front.
    size_t start = std::min(name.find('('), name.size());
    for (int brackets = 0; start > 0; --start) {
        const char before = name[start - 1];
        if (before == '>') ++brackets;
        if (before == '<') --brackets;
        if (brackets == 0 && (before == ' ' || before == '*' || before == '&')) break;
    }
    return name.substr(start);
}

/// The plain name of a function, as messages show it in debug mode.
inline std::string functionName(const std::source_location& where) {
    const std::string name = qualifiedName(where);
    const size_t start = name.rfind(':', name.find('(')) + 1;
    return name.substr(start, name.find('(') - start);
}

/// Throws an Error whose text is the calling function's name, " -> " and the message. In debug mode
/// a stack trace goes to the error stream first.
template <typename Error = std::runtime_error>
[[noreturn]] inline void fail(const std::string& message,
                              std::source_location where = std::source_location::current()) {
    qorlog::macro_trace();
    throw Error(qorlog::prepend(message, qualifiedName(where)));
}

// Streams for one message each, which std::endl ends; the prefix is already written. Levels: 1 is
// always shown, 2 high, 3 low. What a loop says of single rows goes to logRow; it tests
// qorlog::get_debug() before it calls logDebug.

inline qorlog::OStream& logOut(std::source_location where = std::source_location::current()) {
    return qorlog::macro_out(functionName(where)).prefix();
}
inline qorlog::OStream& logInfo(int level,
                                std::source_location where = std::source_location::current()) {
    return qorlog::macro_info(level, functionName(where)).prefix();
}
/// logInfo(3) for a message about a single row. A table may give millions of them, so the log file
/// too gets them only at chatter 3, and otherwise they cost next to nothing. End them with '\n':
/// std::endl would write each one to the disk.
inline qorlog::OStream& logRow(std::source_location where = std::source_location::current()) {
    if (qorlog::get_chatter() >= 3) return logInfo(3, where);
    static qorlog::OStream nowhere(true);
    return nowhere.setChatLevel(3);  // inactive, so that nothing is formatted
}
inline qorlog::OStream& logWarning(int level,
                                   std::source_location where = std::source_location::current()) {
    return qorlog::macro_warn(level, functionName(where)).prefix();
}
inline qorlog::OStream& logError(std::source_location where = std::source_location::current()) {
    return qorlog::macro_err(functionName(where)).prefix();
}
inline qorlog::OStream& logDebug(std::source_location where = std::source_location::current()) {
    return qorlog::macro_debug(qualifiedName(where)).prefix()
           << "[" << qorlog::strip_path(where.file_name()) << ":" << where.line() << "] ";
}

/// A message's first part, which knows who writes it.
struct MessageStart {
    MessageStart(const char* start, std::source_location caller = std::source_location::current())
        : text(start), where(caller) {}
    const char* text;
    std::source_location where;
};

/// A debug message of its parts, for code that runs for every row: outside debug mode it costs a
/// test.
template <typename... Parts>
void debugLine(const MessageStart& start, const Parts&... parts) {
    if (!qorlog::isDebugging) return;
    qorlog::OStream& line = logDebug(start.where) << start.text;
    ((line << parts), ...);
    line << std::endl;
}

}  // namespace qorlog

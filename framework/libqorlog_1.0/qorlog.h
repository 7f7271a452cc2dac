/// Messages of every tool and library: plain output, information, warnings, errors and debug texts,
/// to the terminal as the chatter setting allows and always to the log file.
///
/// A message stream of the formatter passes what it gets to one of three routing streams, and those
/// to the terminal and the log file. report.h beside this header has the short forms that most code
/// uses.
#pragma once

#include <sys/time.h>

#include <concepts>
#include <cstdarg>
#include <fstream>
#include <functional>
#include <ostream>
#include <set>
#include <string>
#include <type_traits>

#pragma GCC visibility push(default)
namespace qorlog {

/// Writes into any number of standard streams and further OStreams, its children, none of which it
/// owns. The level of a message travels down with it; a stream that obeys the chatter setting is
/// active, and lets messages through, only when the level is within the setting.
class OStream {
public:
    explicit OStream(bool obeysChatter);

    OStream& setChatLevel(unsigned level);
    bool active() const { return active_; }

    void connect(std::ostream& target);
    void disconnect(std::ostream& target);
    void connect(OStream& child);
    void disconnect(OStream& child);
    /// Connects the routing streams straight to the terminal, for programs without a log file.
    static void initStdStreams();

    /// Writes the prefix, as every message begins.
    OStream& prefix();
    const std::string& getPrefix() const { return prefix_; }
    void setPrefix(std::string prefix);

    // Formats: the getters tell of the first standard stream that can be reached, or 0. The setters
    // change all of them, for every later message too, and return the previous value.
    long precision() const;
    long width() const;
    std::ios_base::fmtflags flags() const;
    char fill() const;
    long precision(long digits);
    long width(long characters);
    std::ios_base::fmtflags flags(std::ios_base::fmtflags flags);
    std::ios_base::fmtflags setf(std::ios_base::fmtflags flags);
    std::ios_base::fmtflags setf(std::ios_base::fmtflags flags, std::ios_base::fmtflags mask);
    void unsetf(std::ios_base::fmtflags flags);
    char fill(char character);

    /// Writes at most 4095 characters and flushes. Returns the length of the whole text, also when
    /// the stream is inactive, or a negative number on a formatting error.
    int writeFormatted(const char* format, std::va_list arguments);

    /// Calls the operation for every standard stream that a message of the current level reaches.
    void forEachTarget(const std::function<void(std::ostream&)>& operation);

private:
    friend class StreamFormatter;  // switches its debug stream on and off

    [[gnu::visibility("hidden")]] const std::ostream* firstTarget() const;

    std::set<std::ostream*> targets_;
    std::set<OStream*> children_;
    std::string prefix_;
    unsigned chatLevel_ = 0;
    bool active_ = true;
    const bool obeysChatter_;
};

template <typename T>
concept TextPointer = std::is_pointer_v<T> &&
                      (std::same_as<std::remove_cv_t<std::remove_pointer_t<T>>, char> ||
                       std::same_as<std::remove_cv_t<std::remove_pointer_t<T>>, signed char> ||
                       std::same_as<std::remove_cv_t<std::remove_pointer_t<T>>, unsigned char>);

/// Inserts whatever a standard stream takes. A null text writes nothing.
template <typename T>
OStream& operator<<(OStream& stream, const T& value) {
    if (!stream.active()) return stream;
    if constexpr (TextPointer<T>)
        if (value == nullptr) return stream;
    stream.forEachTarget([&value](std::ostream& target) { target << value; });
    return stream;
}
/// Serves literals of every length, which the template would be compiled anew for.
inline OStream& operator<<(OStream& stream, const char* text) {
    if (stream.active() && text)
        stream.forEachTarget([text](std::ostream& target) { target << text; });
    return stream;
}
OStream& operator<<(OStream& stream, std::ostream& (*manipulator)(std::ostream&));
OStream& operator<<(OStream& stream, std::ios& (*manipulator)(std::ios&));
OStream& operator<<(OStream& stream, std::ios_base& (*manipulator)(std::ios_base&));

OStream& prefix(OStream& stream);

// The routing streams.
extern OStream sterr;  ///< errors and debug texts
extern OStream stlog;  ///< warnings
extern OStream stout;  ///< plain output and information

/// Owns the message streams and builds the prefix of each message: tool name, label and, in debug
/// mode, the function that writes it.
class StreamFormatter {
public:
    /// A default level below 0 is above every chatter setting: info() and warn() then reach only
    /// the log file.
    StreamFormatter(std::string className, std::string method, int defaultLevel);
    virtual ~StreamFormatter();
    StreamFormatter(const StreamFormatter&) = delete;
    StreamFormatter& operator=(const StreamFormatter&) = delete;

    virtual void setPrefix();
    virtual std::string createPrefix(const std::string& executable, const std::string& className,
                                     const std::string& method, const std::string& label);

    void setMethod(const std::string& method);
    void setDebugMode(bool on);

    OStream& debug() { return debug_; }
    OStream& err() { return error_; }
    OStream& out() { return output_; }
    OStream& info();
    OStream& info(unsigned level);
    OStream& warn();
    OStream& warn(unsigned level);

private:
    std::string className_, method_;
    OStream debug_, error_, info_, output_, warning_;
    const int defaultLevel_;
    bool debugMode_ = false;
};

// --- State of the process -----------------------------------------------------------------------

StreamFormatter& logger();
OStream& logstream();            ///< feeds the log file
std::string& executable_name();  ///< the program's name without folders
std::ofstream*& logfile();       ///< null when none is open
bool& writelogfile();            ///< whether messages go to a log file
bool& clobber();                 ///< whether existing files may be replaced
timeval& starttime();

/// Sets name, maximum chatter and debug mode; only the first call has an effect.
void InitGlobal(const std::string& prefixName, unsigned chatter, bool debug);
/// The same, with the routing streams connected straight to the terminal.
void InitStdStreams(const std::string& prefixName, unsigned chatter, bool debug);

bool GetDebugMode();
void SetDebugMode(bool on);
/// The name that every prefix begins with.
const std::string& GetExecName();
void SetExecName(const std::string& name);
/// Messages above this level don't reach the terminal.
unsigned GetMaximumChatter();
void SetMaximumChatter(unsigned chatter);

bool debug();
bool get_debug();
void set_debug(bool on);
/// What get_debug() tells, for code that asks some dozen times a row. Only to be read.
extern bool isDebugging;
unsigned chatter();
unsigned get_chatter();
/// Takes 1 to 3, the nearest of them for other values. Also activates the debug stream.
void set_chatter(int chatter);
bool& get_clobber();
void set_clobber(bool on);
const std::string& get_executable_name();
void set_executable_name(const std::string& name);

/// Starts logging. chatter is 0 (nothing on the terminal) to 3. The log file is appended to, or
/// replaced when its name begins with "!"; "DEFAULT" stands for the executable's name and ".log"
/// in the current folder, "NONE" for no file. Throws when the file can't be opened.
void setup(std::string executable, std::string logFile, int chatter, bool debug);
/// Ends the log file and disconnects the terminal.
void shutdown();
void write_header(const std::string& executable);
void write_footer(bool unused = false);

// --- Messages -----------------------------------------------------------------------------------

// The stream for one message: call prefix() on it, insert the text, end with std::endl. Level 1 is
// always shown, 2 high, 3 low. The method name and level are shared: compute what you insert before
// asking for the stream, if that may write messages itself.

OStream& macro_out(const std::string& method);
OStream& macro_info(const int& level, const std::string& method);
OStream& macro_warn(int level, const std::string& method);
OStream& macro_err(const std::string& method);
/// signature is the compiler's text for the calling function. Outside debug mode the stream is
/// inactive.
OStream& macro_debug(const std::string& signature);
/// Writes a stack trace to the error stream in debug mode.
void macro_trace();

/// "(HIGH) " for level 2, "(LOW) " for 3.
std::string format_chatter(unsigned level);
/// The part behind the last "/" or "\".
std::string strip_path(const std::string& path);
/// The qualified name of a function, ended by "()", out of the compiler's signature text.
std::string strip_function(const std::string& signature);
/// The text of an error: function name, " -> ", message.
std::string prepend(const std::string& message, const std::string& signature);

}  // namespace qorlog

extern "C" {

// The same without exceptions. The printf forms write at most 4095 characters, add no newline, and
// return the length of the whole text; -1 when the method name or the format is null.

/// Returns 0, or 1 when logging could not be started.
int qorlog_setup(const char* executable, const char* logFile, int chatter, char debug) noexcept;
void qorlog_shutdown() noexcept;
char qorlog_get_debug() noexcept;
void qorlog_set_debug(char on) noexcept;
int qorlog_get_chatter() noexcept;
void qorlog_set_chatter(int chatter) noexcept;
char qorlog_get_clobber() noexcept;
void qorlog_set_clobber(char on) noexcept;
const char* qorlog_get_executable_name() noexcept;
void qorlog_set_executable_name(const char* name) noexcept;

int qorlog_out(const char* method, const char* format, ...) noexcept
    __attribute__((format(printf, 2, 3)));
int qorlog_info(int level, const char* method, const char* format, ...) noexcept
    __attribute__((format(printf, 3, 4)));
int qorlog_warn(int level, const char* method, const char* format, ...) noexcept
    __attribute__((format(printf, 3, 4)));
int qorlog_err(const char* method, const char* format, ...) noexcept
    __attribute__((format(printf, 2, 3)));
int qorlog_debug(const char* function, const char* file, int line, const char* format, ...) noexcept
    __attribute__((format(printf, 4, 5)));
/// Returns 0, or 1 when writing the trace failed.
int qorlog_macro_trace() noexcept;
}

namespace qorlog {

// Arguments are what printf takes: numbers and zero-terminated strings.

template <typename... Arguments>
int out(const std::string& method, const std::string& format, Arguments... arguments) {
    return qorlog_out(method.c_str(), format.c_str(), arguments...);
}
template <typename... Arguments>
int info(int level, const std::string& method, const std::string& format, Arguments... arguments) {
    return qorlog_info(level, method.c_str(), format.c_str(), arguments...);
}
template <typename... Arguments>
int warn(int level, const std::string& method, const std::string& format, Arguments... arguments) {
    return qorlog_warn(level, method.c_str(), format.c_str(), arguments...);
}
template <typename... Arguments>
int err(const std::string& method, const std::string& format, Arguments... arguments) {
    return qorlog_err(method.c_str(), format.c_str(), arguments...);
}
template <typename... Arguments>
int debug(const std::string& function, const std::string& file, int line, const std::string& format,
          Arguments... arguments) {
    return qorlog_debug(function.c_str(), file.c_str(), line, format.c_str(), arguments...);
}

}  // namespace qorlog
#pragma GCC visibility pop

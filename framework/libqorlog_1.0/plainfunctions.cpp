// The interface for callers without C++ strings and exceptions.

#include <exception>

#include "qorlog.h"

namespace {

/// Runs an operation and reports what it throws; returns 0 or 1.
template <typename Operation>
int guarded(const char* caller, const char* callee, Operation operation) {
    // The callers are noexcept, so an exception that got past this point would end the program.
    // Types not derived from std::exception still do.
    try {
        operation();
        return 0;
    } catch (const std::exception& error) {
        qorlog::macro_info(3, caller).prefix()
            << "Problem calling " << callee << ": " << error.what() << std::endl;
        return 1;
    }
}

}  // namespace

int qorlog_setup(const char* executable, const char* logFile, int chatter, char debug) noexcept {
    // Checked first because making a std::string from a null pointer is undefined. This failure
    // returns 1 without a message.
    if (!executable || !logFile) return 1;
    return guarded("qorlog_setup", "qorlog::setup",
                   [=] { qorlog::setup(executable, logFile, chatter, debug != 0); });
}

void qorlog_shutdown() noexcept { qorlog::shutdown(); }

char qorlog_get_debug() noexcept { return qorlog::get_debug(); }
void qorlog_set_debug(char on) noexcept { qorlog::set_debug(on != 0); }

int qorlog_get_chatter() noexcept { return static_cast<int>(qorlog::get_chatter()); }
void qorlog_set_chatter(int chatter) noexcept { qorlog::set_chatter(chatter); }

char qorlog_get_clobber() noexcept { return qorlog::get_clobber(); }
void qorlog_set_clobber(char on) noexcept { qorlog::set_clobber(on != 0); }

// The pointer leads into a string that the library keeps and may become invalid when the name is
// changed, so a caller that holds on to it needs a copy.
const char* qorlog_get_executable_name() noexcept { return qorlog::get_executable_name().c_str(); }
void qorlog_set_executable_name(const char* name) noexcept { qorlog::set_executable_name(name); }

int qorlog_out(const char* method, const char* format, ...) noexcept {
    if (!method || !format) return -1;
    std::va_list arguments;
    va_start(arguments, format);
    // The stream is picked, the prefix written and then the text; the length returned counts the
    // text alone.
    const int length = qorlog::macro_out(method).prefix().writeFormatted(format, arguments);
    va_end(arguments);
    return length;
}

int qorlog_info(int level, const char* method, const char* format, ...) noexcept {
    if (!method || !format) return -1;
    std::va_list arguments;
    va_start(arguments, format);
    // A negative level turns into a huge unsigned one, above every chatter setting.
    const int length = qorlog::macro_info(level, method).prefix().writeFormatted(format, arguments);
    va_end(arguments);
    return length;
}

int qorlog_warn(int level, const char* method, const char* format, ...) noexcept {
    if (!method || !format) return -1;
    qorlog::OStream& stream = qorlog::macro_warn(level, method).prefix();
    // The level marker goes between prefix and text, as "(HIGH) " does for 2, and isn't counted in
    // the length.
    stream << qorlog::format_chatter(static_cast<unsigned>(level));
    std::va_list arguments;
    va_start(arguments, format);
    const int length = stream.writeFormatted(format, arguments);
    va_end(arguments);
    return length;
}

int qorlog_err(const char* method, const char* format, ...) noexcept {
    if (!method || !format) return -1;
    std::va_list arguments;
    va_start(arguments, format);
    const int length = qorlog::macro_err(method).prefix().writeFormatted(format, arguments);
    va_end(arguments);
    return length;
}

int qorlog_debug(const char* function, const char* file, int line, const char* format,
                 ...) noexcept {
    if (!function || !format) return -1;
    // Outside debug mode nothing is written, yet the text is still formatted to tell its length.
    qorlog::OStream& stream = qorlog::macro_debug(function).prefix();
    stream << "[" << file << ":" << line << "] ";
    std::va_list arguments;
    va_start(arguments, format);
    const int length = stream.writeFormatted(format, arguments);
    va_end(arguments);
    return length;
}

int qorlog_macro_trace() noexcept {
    // Outside debug mode the trace returns at once, which counts as success and gives 0.
    return guarded("qorlog_macro_trace", "qorlog::macro_trace", qorlog::macro_trace);
}

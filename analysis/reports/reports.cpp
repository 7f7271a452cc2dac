/*
 * Gathers the lines of a failure while it is being thrown and writes them where it is caught. Each
 * line keeps the chatter level that was set when it was added, and report passes them in that
 * order to tell, which puts the tool's name in front.
 */
#include "reports.h"

#include "messages.h"
#include "text/formatted.h"
#include "zwio.h"
#include "zwutils.h"

std::string reports::toolName() {
    char name[ZW_MAXNAME] = "";
    get_toolnamev(name);
    return name;
}

void reports::tell(int level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = text::formattedList(format, arguments);
    va_end(arguments);
    zovtaq_chat(level, "%s: %s", toolName().c_str(), text.c_str());
}

reports::Failure& reports::Failure::line(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    lines_.push_back({level_, "Error: " + text::formattedList(format, arguments)});
    va_end(arguments);
    return *this;
}

reports::Failure& reports::Failure::plain(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    lines_.push_back({level_, text::formattedList(format, arguments)});
    va_end(arguments);
    return *this;
}

// Lines added before keep their level, so the call must precede the lines it is meant for.
reports::Failure& reports::Failure::at(int level) {
    level_ = level;
    return *this;
}

void reports::Failure::report() const {
    for (const auto& [level, text] : lines_) tell(level, "%s", text.c_str());
}

const char* reports::Failure::what() const noexcept {
    // The pointer is into the first line's text, so it lasts no longer than the failure.
    return lines_.empty() ? "failed" : lines_.front().text.c_str();
}

void reports::reportCurrent(const char* routine) {
    try {
        // Throws the handled exception again to sort it by type, so this must be called from
        // within a catch block. An exception not derived from std::exception passes on to the
        // caller.
        throw;
    } catch (const Failure& failure) {
        failure.report();
    } catch (const std::exception& error) {
        Error(routine, "%s", error.what());
    }
}

/*
 * Opens and closes a run's log and joins the routing streams to their targets. A message goes from
 * stout, stlog or sterr to the terminal through one of the console streams, and to the file
 * through logstream(), which all three share. setup() ends an earlier log, applies the settings,
 * connects the terminal and then opens the file; shutdown() writes the footer before it takes
 * these connections apart.
 */
#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <memory>

#include "defaultlog/defaultlog.h"
#include "qorlog.h"
#include "report.h"

namespace qorlog {
namespace {

// The terminal's side of the routing streams.
OStream consoleError(true);
OStream consoleLog(true);
OStream consoleOutput(true);

void connectTerminal() {
    consoleError.connect(std::cerr);
    consoleLog.connect(std::clog);
    consoleOutput.connect(std::cout);
    sterr.connect(consoleError);
    stlog.connect(consoleLog);
    stout.connect(consoleOutput);
}

void disconnectTerminal() {
    stout.disconnect(consoleOutput);
    stlog.disconnect(consoleLog);
    sterr.disconnect(consoleError);
}

// Does nothing without an open file, so it can be called at any time and repeatedly.
void closeLogFile() {
    if (!logfile()) return;
    // The streams must let go before the file is deleted, or a later message would be written
    // through a dangling reference.
    for (OStream* stream : {&stout, &stlog, &sterr}) stream->disconnect(logstream());
    logstream().disconnect(*logfile());
    delete logfile();
    logfile() = nullptr;
    writelogfile() = false;
}

/// Returns whether the file could be opened.
bool openLogFile(const std::string& name, const std::string& executable) {
    const auto mode = clobber() ? std::ios::trunc : std::ios::app;
    // Cleared so that the reason setup() reports doesn't come from an earlier, unrelated failure.
    errno = 0;
    auto file = std::make_unique<std::ofstream>(name, std::ios::out | mode);
    // The pointer still owns the file here, so a failed open frees it and leaves logfile() null.
    if (!*file) return false;
    logfile() = file.release();
    writelogfile() = true;
    // Goes straight to the file before the streams are connected, so the header stands first.
    write_header(executable);
    logstream().connect(*logfile());
    for (OStream* stream : {&sterr, &stlog, &stout}) stream->connect(logstream());
    return true;
}

std::string localTime(std::time_t seconds) {
    std::tm time{};
    localtime_r(&seconds, &time);
    std::array<char, 80> text{};
    std::snprintf(text.data(), text.size(), "%i/%02i/%02i %i:%02i:%02i", time.tm_year + 1900,
                  time.tm_mon + 1, time.tm_mday, time.tm_hour, time.tm_min, time.tm_sec);
    return text.data();
}

std::string workingFolder() {
    std::error_code error;
    // With an error code a folder that can't be determined becomes "unknown" in the header instead
    // of an exception.
    const auto folder = std::filesystem::current_path(error);
    return error ? "unknown" : folder.string();
}

double secondsSinceStart() {
    timeval now{};
    gettimeofday(&now, nullptr);
    // The microseconds may differ by a negative amount, which the sum evens out: from 10 s 900000
    // to 12 s 100000 it is 2 - 0.8 = 1.2 s.
    return static_cast<double>(now.tv_sec - starttime().tv_sec) +
           static_cast<double>(now.tv_usec - starttime().tv_usec) / 1000000;
}

}  // namespace

std::ofstream*& logfile() {
    static std::ofstream* file = nullptr;
    return file;
}

bool& writelogfile() {
    static bool on = false;
    return on;
}

timeval& starttime() {
    static timeval time{};
    return time;
}

void write_header(const std::string& executable) {
    if (!logfile()) return;
    *logfile() << "STARTLOG: " << localTime(std::time(nullptr)) << std::endl
               << "EXECNAME: " << executable << std::endl
               << "RUNPATH:  " << workingFolder() << std::endl
               << std::endl;
}

void write_footer(bool) {
    if (!logfile()) return;
    *logfile() << std::endl << "ENDLOG:   " << secondsSinceStart() << " s" << std::endl;
}

void setup(std::string executable, std::string logFile, int wantedChatter, bool debugOn) {
    gettimeofday(&starttime(), nullptr);
    // A file left open by an earlier setup() is closed here without a footer, which shutdown()
    // alone writes.
    closeLogFile();
    const int chatterLevel = std::clamp(wantedChatter, 0, 3);
    set_debug(debugOn);
    const std::string shortName = strip_path(executable);
    set_executable_name(shortName);
    InitGlobal(shortName, chatterLevel, debugOn);
    // At chatter 0 the terminal isn't connected at all, so errors too go to the file alone.
    if (chatterLevel > 0) connectTerminal();

    // A leading "!" asks for an emptied file instead of an appended one. It is cut off before the
    // name is compared, so "!NONE" and "!DEFAULT" work as well.
    set_clobber(logFile.starts_with("!"));
    if (clobber()) logFile.erase(0, 1);
    // Also true for an empty name, where the search finds nothing either; a bare "!" ends up here.
    if (logFile.find_first_not_of(' ') == logFile.npos)
        fail(
            "the name of the log file was set to an empty string (\"\"); this is an illegal value");
    if (logFile == "DEFAULT") logFile = defaultlog::pathFor(shortName);
    if (logFile != "NONE" && !openLogFile(logFile, shortName))
        fail("could not open log file " + logFile + ": " + std::strerror(errno));

    // Comes last, so that the log file is already connected and receives the message even if the
    // terminal shows nothing.
    if (wantedChatter != chatterLevel)
        logInfo(3) << "Chatter too " << (wantedChatter < 0 ? "small" : "large") << "; resetting to "
                   << chatterLevel << std::endl;
}

void shutdown() {
    write_footer();
    closeLogFile();
    disconnectTerminal();
}

}  // namespace qorlog

/*
 * Carries out a session's commands on one event file. run() looks the command up and calls its
 * method, which takes its values from the parameters through textOf() and flagOf(). The work goes
 * in the order read, filter if wanted, extract, save: reading sets the events and good times,
 * filtering narrows the times, extracting permits the saving, and saveEvents() writes the result.
 * A new read or filter withdraws that permission. Errors leave as exceptions.
 */
#include "session.h"

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <stdexcept>

#include "cfaces/cfaces.h"
#include "libzwutils_2.7/outputs.h"
#include "plovark.h"
#include "text/text.h"

namespace plovark {
namespace {

constexpr char timeFile[] = "plov_timefile.asc";

[[noreturn]] void failWithout(const std::string& name) {
    throw std::runtime_error("no value for the parameter " + name);
}

// The value comes back in a buffer padded with blanks, whose length follows as a last argument in
// the manner of Fortran; so 1000 characters are the limit.
std::string textOf(const std::string& name) {
    std::string value(1000, ' ');
    int status = 0;
    jlv_uclgst_(name.c_str(), value.data(), &status, static_cast<int>(name.size()),
                static_cast<int>(value.size()));
    if (status) failWithout(name);
    return cfaces::fromPadded(value.data(), static_cast<int>(value.size()));
}

bool flagOf(const std::string& name) {
    int value = 0, status = 0;
    jlv_uclgsb_(name.c_str(), &value, &status, static_cast<int>(name.size()));
    if (status) failWithout(name);
    return value;
}

/// A command's first word says what it works on.
void require(const std::string& name, const std::string& only) {
    const std::string value = textOf(name);
    if (!text::isEqualNoCase(value, only))
        throw std::runtime_error("\"" + value + "\" isn't known here, only \"" + only + "\"");
}

/// Another program may have named its draft as the output.
void tell(const std::string& message) { writelog(zwutils::withFinalNames(message).c_str(), 5); }

void tellOfFurtherTables() { tell("Of its tables of good times only the first counts."); }

void writeTimeFile(const std::vector<Interval>& good) {
    // What a link of that name leads to is somebody else's.
    std::filesystem::remove(timeFile);
    std::ofstream file(timeFile);
    char line[80];
    for (const auto& [start, stop] : good) {
        // Seventeen digits give back the same double when read. Such a number takes at most 24
        // characters, so two fit the line.
        std::snprintf(line, sizeof line, "%.17g %.17g\n", start, stop);
        file << line;
    }
    // Without the flush, a full disk could show up after this check.
    if (!file.flush()) throw std::runtime_error(std::string("can't write ") + timeFile);
}

}  // namespace

Session& Session::current() {
    static Session session;
    return session;
}

void Session::start() { name_ = input.read("Name of the session:").value_or(""); }

void Session::run(const std::string& command) {
    static const std::map<std::string, void (Session::*)()> commands{
        {"READ", &Session::read},
        {"FILTER", &Session::filter},
        {"EXTRACT", &Session::extract},
        {"SAVE", &Session::save},
        {"SHELL", &Session::runShellScript},
        {"QUIT", &Session::quit},
    };
    const auto found = commands.find(command);
    if (found == commands.end()) throw std::runtime_error("there is no command " + command);
    (this->*found->second)();
}

void Session::read() {
    require("data", "event");
    // An absolute name stays as it is.
    const std::filesystem::path folder = textOf("datadir"), name = textOf("eventfile");
    // Time files kept here are applied to the new events by startWith(), so the list has to be
    // settled first.
    if (flagOf("newfilters")) timeFiles_.clear();
    startWith(folder / name);
    plov_log_data_[0] = 1;
    plov_log_filt_[3] = !timeFiles_.empty();
    tell("Read " + events_->name + ".");
    if (!events_->goodTimes) tell("It has no good times: all from TSTART to TSTOP counts as such.");
    if (events_->hasMoreGoodTimes) tellOfFurtherTables();
}

// Works on local copies until the event file and the time files are read, so a failure leaves the
// former events and times as they were. Own times of 100-120 and 150-170 with a time file of
// 110-155 give 110-120 and 150-155.
void Session::startWith(const std::string& eventFile) {
    const EventFile found = findEvents(eventFile);
    std::vector<Interval> good = found.own;
    for (const std::string& name : timeFiles_)
        good = intervals::common(std::move(good), readGoodTimes(name, found).list);
    events_ = found;
    good_ = good;
    isExtracted_ = false;
}

void Session::requireEvents() const {
    if (!events_) throw std::runtime_error("read an event file first");
}

void Session::filter() {
    require("filter", "time");
    require("form", "file");
    const std::string name = textOf("timefile");
    requireEvents();
    // Read before anything changes: a bad file adds no filter.
    const GoodTimes found = readGoodTimes(name, *events_);
    good_ = intervals::common(good_, found.list);
    timeFiles_.push_back(name);
    writeTimeFile(good_);
    isExtracted_ = false;
    plov_log_filt_[3] = 1;
    tell("The events are filtered by the times of " + name + ".");
    if (found.isFirstOfSeveral) tellOfFurtherTables();
}

void Session::extract() {
    require("product", "events");
    isComplete_ = flagOf("copyall");
    requireEvents();
    isExtracted_ = true;
}

void Session::save() {
    require("product", "events");
    // The offset is 1 for a leading "!" and 0 otherwise: "!out.fits" becomes "out.fits". The
    // comparison below needs the bare name, while saveEvents() gets the mark too.
    const std::string given = textOf("outfile"), name = given.substr(given.starts_with('!'));
    if (!isExtracted_) throw std::runtime_error("extract the events first");
    // Time files count as inputs as well, since startWith() reads them again.
    std::vector<std::string> inputs = timeFiles_;
    inputs.push_back(events_->name);
    for (const std::string& each : inputs)
        if (zwutils::namesFile(each, name))
            throw std::runtime_error("output file " + name + " is also an input");
    const auto [kept, all] = saveEvents(*events_, good_, isComplete_, given);
    plov_log_gen_[3] = 1;
    tell("Saved " + std::to_string(kept) + " of " + std::to_string(all) + " events in " + name +
         ".");
    // The saved file becomes the event file; the time files still apply, and another save needs a
    // new extract.
    if (flagOf("usesaved")) startWith(name);
}

void Session::runShellScript() {
    const std::string name = textOf("shellscript");
    const int isShown = flagOf("showscript");
    int status = 0;
    jlv_runcf_(name.c_str(), &isShown, &status, static_cast<int>(name.size()));
    if (status) throw std::runtime_error("the shell script " + name + " failed");
}

void Session::quit() {
    // If saving throws, the session isn't over.
    if (flagOf("savesession")) input.save(name_ + ".xco");
    isOver_ = true;
}

}  // namespace plovark

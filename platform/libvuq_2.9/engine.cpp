/*
 * Runs a program's parameters from opening their file to saving what was learned. open() reads the
 * file and puts the command line over it; each query then takes the stored value or asks for one,
 * checks and converts it, and hands it to keep(), which notes in toSave_ what the file shall
 * learn. Only close() writes those notes back. Several members hold pointers to parameters inside
 * file_, so they are valid only as long as file_ isn't replaced.
 */
#include "engine.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <utility>

#include "error.h"
#include "search.h"
#include "terminal.h"
#include "text/text.h"
#include "value.h"

namespace vuq {
namespace {

/// A file name may carry a selection of its contents, "[EVENTS]", or "@" for a list of files. It
/// may also have brackets of its own.
bool canBeUsed(const std::string& name, const std::string& access) {
    // Only reading and the letter e need a file that exists; a file just to be written passes.
    if (access.find_first_of("re") == std::string::npos) return true;
    const std::string file = name.substr(name.starts_with("@"));
    std::error_code ignored;
    // Tries the whole name first and then cuts it at each bracket from the right:
    // "a[1].fits[EVENTS]" is looked for as it stands, then as "a[1].fits", then as "a". An empty
    // name fails.
    for (size_t end = file.size(); end != file.npos && end > 0; end = file.rfind('[', end - 1))
        if (std::filesystem::exists(file.substr(0, end), ignored)) return true;
    return false;
}

std::string question(const Parameter& parameter) {
    std::string text = parameter.prompt.empty() ? parameter.name : parameter.prompt;
    if (!parameter.minimum.empty() || !parameter.maximum.empty()) {
        // A "|" in the minimum makes it a list of choices, shown alone as "(a|b)"; otherwise the
        // limits appear as a range, "(1:5)".
        const bool isList = parameter.minimum.find('|') != std::string::npos;
        text += " (" + parameter.minimum + (isList ? "" : ":" + parameter.maximum) + ")";
    }
    return text + " [" + parameter.value + "] ";
}

}  // namespace

Engine::Engine(Ask ask) : ask_(std::move(ask)), fileCheck_(canBeUsed) {}

void Engine::open(const std::string& program, const std::vector<std::string>& arguments) {
    occupyStandardStreams();
    // What was learned for a file that is still open is dropped, not written.
    if (isOpen()) close(false);
    const std::string name = std::filesystem::path(program).filename().string();
    const std::string path = provideUserFile(name, searchPath());
    file_ = ParameterFile(readFile(path), path);
    if (file_.parameters().empty())
        throw Error(VUQ_BAD_PARAMETER_FILE, "the parameter file " + path + " is empty");
    // The pointers in these sets belong to the parameters of the file before, so they must go
    // before the new arguments are assigned.
    assigned_.clear();
    covered_.clear();
    lookedUp_.clear();
    hasResults_ = false;
    for (const std::string& argument : arguments) assign(argument);
    // Set last, since isOpen() goes by it: a bad argument above leaves the engine closed.
    path_ = path;
}

void Engine::assign(const std::string& argument) {
    // The first "=" divides, so a value may contain more of them: "filter=PHA=3" sets filter to
    // "PHA=3".
    const size_t equals = argument.find('=');
    if (equals == std::string::npos)
        throw Error(VUQ_BAD_ARGUMENT, "the argument '" + argument + "' is not name=value");
    const std::string name = argument.substr(0, equals);
    Parameter* parameter = file_.find(name);
    if (!parameter) throw Error(VUQ_NO_SUCH_PARAMETER, "there is no parameter '" + name + "'");
    // The value isn't checked here; that happens when the program queries it.
    parameter->value = argument.substr(equals + 1);
    parameter->isUsed = true;
    assigned_.push_back(parameter);
}

void Engine::close(bool save) {
    requireOpen();
    // Emptied before writing, so the engine is closed with nothing left to save even when the
    // update fails.
    const std::string path = std::exchange(path_, "");
    const auto values = std::exchange(toSave_, {});
    if (!save || values.empty()) return;
    try {
        updateFile(path, values);
    } catch (const Error& error) {
        // Losing results that the program set is a failure of the call; losing mere answers only
        // brings a warning.
        if (hasResults_) throw;
        warnOf(error);
    }
}

void Engine::requireOpen() const {
    if (!isOpen()) throw Error(VUQ_NOT_OPEN, "no parameter file is open");
}

Parameter& Engine::find(const std::string& name) {
    requireOpen();
    if (Parameter* parameter = file_.find(name)) return *parameter;
    throw Error(VUQ_NO_SUCH_PARAMETER, "there is no parameter '" + name + "' in " + path_);
}

// A question needs all of these: questions are allowed, the environment doesn't forbid them, the
// mode asks, and the value came neither from the command line nor from a layer put over it.
bool Engine::mustAsk(const Parameter& parameter) const {
    return questionsAllowed_ && !std::getenv("ZOVTAQNOQUERY") && file_.asks(parameter) &&
           std::find(assigned_.begin(), assigned_.end(), &parameter) == assigned_.end() &&
           !covered_.contains(parameter.name);
}

/// An empty answer takes the value that the question offers.
std::string Engine::answerFor(const Parameter& parameter, const std::string& complaint) const {
    const std::optional<std::string> answer = ask_(complaint + question(parameter));
    if (!answer)
        throw Error(VUQ_NO_ANSWER, "no answer for the parameter " + parameter.name +
                                       "; it can be given as " + parameter.name + "=value");
    return answer->empty() ? parameter.value : *answer;
}

// The common path of all typed queries. The value is kept only after both the check and the
// conversion succeed. Without a question the stored text gets one try and its error goes to the
// caller; with one, the error's text heads the next question until an answer fits.
template <typename Convert>
auto Engine::query(const std::string& name, Convert convert) {
    Parameter& parameter = find(name);
    const bool interactive = mustAsk(parameter);
    std::string complaint;
    for (;;) {
        const std::string text = interactive ? answerFor(parameter, complaint) : parameter.value;
        try {
            const std::string value = checkedValue(parameter, text);
            const auto result = convert(parameter, value);
            keep(parameter, value);
            return result;
        } catch (const Error& error) {
            // An undefined value is a valid answer that has no number to return. It is therefore
            // kept like any other, and the error tells the caller instead of leading to another
            // question.
            if (error.status == VUQ_UNDEFINED) keep(parameter, text);
            if (!interactive || error.status == VUQ_UNDEFINED) throw;
            complaint = error.what() + std::string("\n");
        }
    }
}

void Engine::keep(Parameter& parameter, const std::string& value) {
    parameter.value = value;
    parameter.isUsed = true;
    // The new value holds for this run in any case; only the note for the file depends on the mode
    // and on lookedUp_.
    if (file_.learns(parameter) && !lookedUp_.contains(&parameter)) toSave_[parameter.name] = value;
}

bool Engine::queryBool(const std::string& name) {
    return query(name, [](const Parameter& p, const std::string& t) { return toBool(p.name, t); });
}

int Engine::queryInt(const std::string& name) {
    return query(name, [](const Parameter& p, const std::string& t) { return toInt(p.name, t); });
}

long Engine::queryLong(const std::string& name) {
    return query(name, [](const Parameter& p, const std::string& t) { return toLong(p.name, t); });
}

double Engine::queryDouble(const std::string& name) {
    return query(name,
                 [](const Parameter& p, const std::string& t) { return toDouble(p.name, t); });
}

std::string Engine::queryText(const std::string& name) {
    return query(name, [](const Parameter&, const std::string& text) { return text; });
}

std::string Engine::queryFile(const std::string& name) {
    return query(name, [this](const Parameter& parameter, const std::string& file) {
        // What follows the "f" of the type: "fr" asks for "r", while a plain "f" skips the check.
        const std::string access = parameter.type.substr(1);
        if (!access.empty() && !fileCheck_(file, access))
            throw Error(VUQ_NO_ACCESS,
                        "parameter " + parameter.name + ": can't use the file '" + file + "'");
        return file;
    });
}

std::string Engine::currentText(const std::string& name) { return find(name).value; }

const std::vector<Parameter>& Engine::parameters() const {
    requireOpen();
    return file_.parameters();
}

void Engine::set(const std::string& name, const std::string& value) {
    Parameter& parameter = find(name);
    const std::string checked = checkedValue(parameter, value);
    // This has to see the old value, so it comes before keep() replaces it. The mark stays, so
    // that setting a second name isn't saved either.
    if (text::isEqualNoCase(parameter.value, "QUIRN")) lookedUp_.insert(&parameter);
    keep(parameter, checked);
    // Counts only an "h" in the parameter's own mode, not one that it takes over from the
    // parameter "mode".
    hasResults_ |= parameter.mode.find('h') != std::string::npos && file_.learns(parameter);
}

void Engine::layOver(const std::map<std::string, std::string>& values) {
    for (const auto& [name, value] : values) find(name);  // throws before anything changes
    // Takes off the layer before. A value learned meanwhile wins over the covered one, so that
    // this run goes on with what will be saved.
    for (const auto& [name, value] : std::exchange(covered_, {})) {
        Parameter& parameter = find(name);
        const auto learned = toSave_.find(name);
        parameter.value = learned == toSave_.end() ? value : learned->second;
        lookedUp_.erase(&parameter);
    }
    for (const auto& [name, value] : values) {
        Parameter& parameter = find(name);
        // Stored under the file's spelling of the name, which mustAsk() looks for. If two keys
        // differ only in case, try_emplace keeps the value from the file rather than the first one
        // laid over it.
        covered_.try_emplace(parameter.name, parameter.value);
        parameter.value = value;
    }
}

void Engine::setFileCheck(FileCheck check) { fileCheck_ = check ? std::move(check) : canBeUsed; }

}  // namespace vuq

/*
 * Hands the functions of parameters.h on to engine(), the same one that qmb.cpp calls, so both
 * interfaces work on one open parameter file. Errors that end in a status, and warnings, leave
 * through the message hooks instead.
 */
#include "parameters.h"

#include <set>

#include "faces.h"
#include "text/numbers.h"

namespace vuq {

std::vector<Parameter> parameters() { return engine().parameters(); }

std::vector<std::string> names() {
    std::vector<std::string> result;
    for (const Parameter& parameter : engine().parameters()) result.push_back(parameter.name);
    return result;
}

std::string text(const std::string& name) { return engine().currentText(name); }

std::string queryText(const std::string& name) { return engine().queryText(name); }
std::string queryFile(const std::string& name) { return engine().queryFile(name); }
bool queryBool(const std::string& name) { return engine().queryBool(name); }
int queryInt(const std::string& name) { return engine().queryInt(name); }
long queryLong(const std::string& name) { return engine().queryLong(name); }
double queryDouble(const std::string& name) { return engine().queryDouble(name); }

void set(const std::string& name, const std::string& value) { engine().set(name, value); }
// Becomes text first, so numbers and texts reach the engine by the same path.
void set(const std::string& name, double value) { engine().set(name, text::shortest(value)); }

void layOver(const std::map<std::string, std::string>& values) { engine().layOver(values); }

void reportError(const std::exception& error) {
    vuq_msg_get_err_handler()((error.what() + std::string("\n")).c_str());
}

void warnOnce(const std::string& text) {
    static std::set<std::string> written;
    // insert tells whether the text is new. The set lasts as long as the process, so opening
    // another file doesn't bring a warning back.
    if (written.insert(text).second) vuq_msg_warn(1, (text + "\n").c_str());
}

}  // namespace vuq

/*
 * Expands environment variables in paths, one component between slashes at a time, and provides
 * the release date and the closing of the parameters.
 */
#include "startup.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include "failure.h"
#include "text/text.h"
#include "textlines.h"
#include "vuq.h"

namespace simulation {
namespace {

std::string variableFor(const std::string& component, const std::string& path) {
    const std::string name = component.substr(1);
    const char* value = std::getenv(name.c_str());
    if (!value) throw std::runtime_error("the variable " + name + " of " + path + " isn't set");
    return value;
}

void requireShort(const std::string& text) {
    if (text.size() > mostCharacters)
        throw std::runtime_error(
            formatted("a text has more than %zu characters: %s", mostCharacters, text.c_str()));
}

}  // namespace

std::string read_revision_date() { return SIMULATOR_RELEASE; }

std::string expand_env_path(const std::string& path) {
    if (text::isNone(path)) return "none";
    std::string expanded;
    // at may equal the size, so that "a/" gets a last, empty component and keeps its slash. A
    // leading slash survives likewise, behind an empty first component.
    for (std::size_t at = 0; at <= path.size();) {
        const std::size_t end = std::min(path.find('/', at), path.size());
        const std::string component = path.substr(at, end - at);
        if (at > 0) expanded += '/';
        expanded +=
            component.find('$') == component.npos ? component : variableFor(component, path);
        at = end + 1;
    }
    // The length is checked after the expansion, since a variable's value can be longer than its
    // name.
    requireShort(expanded);
    return expanded;
}

void closeParameters() { vuq_trad_close(1); }

}  // namespace simulation

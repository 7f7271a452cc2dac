/*
 * Hands out the lines of a script and then what the user types, and records each line given out,
 * commands and answers alike, so that save() can write them as a new script.
 */
#include "input.h"

#include <fstream>
#include <stdexcept>

#include "jyv.h"

namespace plovark {

void Input::startScript(const std::string& name) {
    std::ifstream file(name);
    if (!file) throw std::runtime_error("can't read the script " + name);
    for (std::string line; std::getline(file, line);) script_.push_back(line);
}

std::optional<std::string> Input::read(const std::string& prompt) {
    if (isScript()) {
        given_.push_back(script_.front());
        script_.pop_front();
        return given_.back();
    }
    char line[1000];
    int length = 0, status = 0;
    // A negative status asks again; a positive one ends the input.
    do freadline(prompt.c_str(), static_cast<int>(prompt.size()), line, &length, &status);
    while (status < 0);
    if (status) return std::nullopt;
    // The length sets the end of the text, not a terminator.
    given_.emplace_back(line, length);
    return given_.back();
}

void Input::save(const std::string& name) const {
    std::ofstream file(name);
    for (const std::string& line : given_) file << line << '\n';
    if (!file.flush()) throw std::runtime_error("can't write " + name);
}

}  // namespace plovark

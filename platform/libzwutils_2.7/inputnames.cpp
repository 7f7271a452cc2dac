#include "inputnames.h"

#include <cctype>
#include <fstream>
#include <stdexcept>

#include "fitscalls/fitscalls.h"
#include "outputs.h"
#include "text/text.h"

namespace {

bool isFile(const std::string& path) { return fitscalls::isFile(zwutils::currentPath(path)); }

fitscalls::Name split(const std::string& name) { return fitscalls::split(name, isFile); }

/// Splits at commas and blanks outside brackets, which hold filters.
std::vector<std::string> splitNames(const std::string& text) {
    std::vector<std::string> names;
    std::string name;
    int depth = 0;
    for (const char letter : text + " ") {
        if (letter == '[' || letter == '(') ++depth;
        if (letter == ']' || letter == ')') --depth;
        const bool separates =
            depth <= 0 && (letter == ',' || std::isspace(static_cast<unsigned char>(letter)));
        if (!separates) {
            name += letter;
        } else if (!name.empty()) {
            names.push_back(name);
            name.clear();
        }
    }
    if (!name.empty()) names.push_back(name);
    return names;
}

std::vector<std::string> readNames(const std::string& path) {
    std::ifstream list(path);
    if (!list) throw std::runtime_error("can't read the file list " + path);
    std::vector<std::string> names;
    for (std::string line; std::getline(list, line);) {
        const std::string_view name = text::trimmed(line);
        if (!name.empty()) names.emplace_back(name);
    }
    return names;
}

}  // namespace

std::string zwutils::inputPath(const std::string& name) { return split(name).path; }

std::string zwutils::inputSelection(const std::string& name) { return split(name).selection; }

bool zwutils::isFiltered(const std::string& name) {
    return fitscalls::isFiltered(inputSelection(name));
}

std::string zwutils::outputPath(const std::string& name) {
    std::string path = name;
    for (size_t begin; path.ends_with(']') && (begin = path.rfind('[')) != path.npos;)
        path.resize(begin);
    return path;
}

int zwutils::openInput(const std::string& name, fitsfile** file, int* status) {
    if (*status) return *status;
    try {
        noteInput(name);
        const fitscalls::Name parts = split(name);
        return fitscalls::openNamed({currentPath(parts.path), parts.selection}, READONLY, file,
                                    status);
    } catch (const std::runtime_error& error) {
        fits_write_errmsg(error.what());
        return *status = FILE_NOT_OPENED;
    }
}

std::vector<std::string> zwutils::expandFileList(const std::string& value) {
    if (isFile(value)) return {value};  // blanks and all
    return value.starts_with('@') ? readNames(value.substr(1)) : splitNames(value);
}

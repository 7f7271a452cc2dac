#include "inputnames.h"

#include <fitsio.h>

#include <cctype>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "outputs.h"
#include "text/text.h"

namespace {

struct NameParts {
    char type[FLEN_FILENAME] = "", path[FLEN_FILENAME] = "", output[FLEN_FILENAME] = "",
         extension[FLEN_FILENAME] = "", rows[FLEN_FILENAME] = "", bins[FLEN_FILENAME] = "",
         columns[FLEN_FILENAME] = "";
};

/// What CFITSIO reads in a name.
NameParts split(const std::string& name) {
    NameParts parts;
    int status = 0;
    if (name.size() >= FLEN_FILENAME)
        throw std::runtime_error("the file name is too long: " + name);
    fits_parse_input_url(const_cast<char*>(name.c_str()), parts.type, parts.path, parts.output,
                         parts.extension, parts.rows, parts.bins, parts.columns, &status);
    if (status) throw std::runtime_error("can't understand the file name " + name);
    return parts;
}

bool isFile(const std::string& path) {
    std::error_code ignored;
    return std::filesystem::is_regular_file(currentPath(path), ignored);
}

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

std::string inputPath(const std::string& name) { return isFile(name) ? name : split(name).path; }

bool isFiltered(const std::string& name) {
    if (isFile(name)) return false;
    const NameParts parts = split(name);
    return *parts.output || *parts.rows || *parts.bins || *parts.columns;
}

std::vector<std::string> expandFileList(const std::string& value) {
    if (isFile(value)) return {value};  // blanks and all
    return value.starts_with('@') ? readNames(value.substr(1)) : splitNames(value);
}

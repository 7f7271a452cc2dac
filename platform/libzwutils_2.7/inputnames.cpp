#include "inputnames.h"

#include <fcntl.h>
#include <pwd.h>
#include <unistd.h>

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
    return std::filesystem::is_regular_file(zwutils::currentPath(path), ignored);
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

/// "~NAME/" is the home folder of a user. Where there is none of that name, CFITSIO crashes.
std::string withoutUnknownHome(const std::string& path) {
    if (!path.starts_with('~')) return path;
    const std::string user = path.substr(1, path.find('/') - 1);
    return user.empty() || ::getpwnam(user.c_str()) ? path : "./" + path;
}

}  // namespace

std::string zwutils::inputPath(const std::string& name) {
    for (size_t end = name.size(); end != name.npos && end > 0; end = name.rfind('[', end - 1))
        if (isFile(name.substr(0, end))) return name.substr(0, end);
    return split(name).path;
}

std::string zwutils::inputSelection(const std::string& name) {
    const std::string path = inputPath(name);
    return name.substr(name.find(path) + path.size());
}

bool zwutils::isFiltered(const std::string& name) {
    const NameParts parts = split("file" + inputSelection(name));
    return *parts.output || *parts.rows || *parts.bins || *parts.columns;
}

std::string zwutils::outputPath(const std::string& name) {
    std::string path = name;
    for (size_t begin; path.ends_with(']') && (begin = path.rfind('[')) != path.npos;)
        path.resize(begin);
    return path;
}

int zwutils::openStored(const std::string& name, const std::string& selection, fitsfile** file,
                        int* status) {
    const std::string location = withoutUnknownHome(name);
    std::error_code ignored;
    if (*status == 0 && selection.empty() && std::filesystem::is_regular_file(location, ignored))
        return fits_open_diskfile(file, location.c_str(), READONLY, status);
    // CFITSIO would take these for the beginning of the selection. A link has none.
    const bool needsLink = location.find_first_of("[(+") != location.npos;
    const int descriptor = needsLink ? ::open(location.c_str(), O_RDONLY | O_CLOEXEC) : -1;
    const std::string path =
        descriptor < 0 ? location : "/proc/self/fd/" + std::to_string(descriptor);
    fits_open_file(file, (path + selection).c_str(), READONLY, status);
    if (descriptor >= 0) ::close(descriptor);
    return *status;
}

int zwutils::openInput(const std::string& name, fitsfile** file, int* status) {
    try {
        noteInput(name);
        return openStored(currentPath(inputPath(name)), inputSelection(name), file, status);
    } catch (const std::runtime_error& error) {
        fits_write_errmsg(error.what());
        return *status = FILE_NOT_OPENED;
    }
}

std::vector<std::string> zwutils::expandFileList(const std::string& value) {
    if (isFile(value)) return {value};  // blanks and all
    return value.starts_with('@') ? readNames(value.substr(1)) : splitNames(value);
}

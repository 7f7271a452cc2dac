/*
 * Takes apart the names given for input files, opens them, and turns a parameter's value into a
 * list of names. Brackets, blanks and commas may be syntax or part of a file's own name, so the
 * split depends on which files exist at the time of the call. Paths go through currentPath on the
 * way, which leads to the drafts of this run's finished outputs.
 */
#include "inputnames.h"

#include <cctype>
#include <fstream>
#include <stdexcept>

#include "fitscalls/fitscalls.h"
#include "outputs.h"
#include "text/text.h"

namespace {

// Without currentPath a finished output would seem missing until the run ends, as only its draft
// is on disk.
bool isFile(const std::string& path) { return fitscalls::isFile(zwutils::currentPath(path)); }

fitscalls::Name split(const std::string& name) { return fitscalls::split(name, isFile); }

bool isBlank(char letter) { return std::isspace(static_cast<unsigned char>(letter)); }
bool isComma(char letter) { return letter == ','; }
bool isCommaOrBlank(char letter) { return isComma(letter) || isBlank(letter); }

/// The parts between separators outside brackets, which hold filters. None is empty.
std::vector<std::string> partsOf(const std::string& text, bool (*isSeparator)(char)) {
    std::vector<std::string> parts;
    std::string part;
    const auto take = [&] {
        const std::string_view name = text::trimmed(part);
        if (!name.empty()) parts.emplace_back(name);
        part.clear();
    };
    // Split at commas, "a.fits[x>1,y<2], b.fits" gives two parts: the first comma is met at depth
    // 1 and stays, the second at depth 0 separates.
    int depth = 0;
    for (const char letter : text) {
        if (letter == '[' || letter == '(') ++depth;
        if (letter == ']' || letter == ')') --depth;
        if (depth <= 0 && isSeparator(letter))
            take();
        else
            part += letter;
    }
    // No separator follows the last part, so it is taken here.
    take();
    return parts;
}

/// Whether it is one file's name, blanks and commas in it and all. Behind the file may stand
/// brackets, but no other name.
bool isOneName(const std::string& text) {
    const auto name = fitscalls::splitFile(text, isFile);
    // A selection passes only if nothing outside brackets cuts it: "[1][x > 2]" is one part and
    // equal to the whole, while "[1] b.fits" falls into two.
    return name && (name->selection.empty() ||
                    partsOf(name->selection, isCommaOrBlank).front() == name->selection);
}

std::vector<std::string> readNames(const std::string& path) {
    std::ifstream list(path);
    if (!list) throw std::runtime_error("can't read the file list " + path);
    std::vector<std::string> names;
    for (std::string line; std::getline(list, line);) {
        const std::string_view name = text::trimmed(line);
        // Blanks and commas within a line belong to the name, and a line that starts with "@"
        // isn't opened as a further list.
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
    // Each turn cuts one pair of brackets off the end: "out.fits[1][2]" becomes "out.fits", but
    // "out[1].fits" doesn't end in one and stays.
    for (size_t begin; path.ends_with(']') && (begin = path.rfind('[')) != path.npos;)
        path.resize(begin);
    return path;
}

int zwutils::openInput(const std::string& name, fitsfile** file, int* status) {
    if (*status) return *status;
    try {
        // This throws for an output that isn't finished, so such a file is never opened; the
        // caller gets FILE_NOT_OPENED.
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
    // Comes before the other readings, so that an existing file wins even if its name starts with
    // "@" or has commas in it.
    if (isOneName(value)) return {value};
    if (value.starts_with('@')) return readNames(value.substr(1));
    std::vector<std::string> names;
    for (const std::string& part : partsOf(value, isComma)) {
        // Blanks separate only where the part isn't one file: in "my file.fits,a.fits b.fits" the
        // first part stays whole if that file exists, and the second gives two names.
        const auto found = isOneName(part) ? std::vector{part} : partsOf(part, isBlank);
        names.insert(names.end(), found.begin(), found.end());
    }
    return names;
}

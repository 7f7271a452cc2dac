/*
 * Works out which file on disk an input or output name stands for, and whether an output may be
 * written there. An input name that is an existing file is taken literally, with its brackets,
 * commas and blanks; only otherwise is it parsed as CFITSIO syntax or as a list. checkOutput()
 * compares an output with the files that are open now and with the clobber setting; it only throws
 * or returns, and removes no old file itself.
 */
#include "filenames.h"

#include <filesystem>
#include <fstream>

#include "errors.h"
#include "file.h"

namespace fs = std::filesystem;

namespace qorfits {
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
    // CFITSIO copies the parts into arrays of FLEN_FILENAME characters; the limit leaves room for
    // the closing null.
    if (name.size() >= FLEN_FILENAME) fail("the file name is too long: " + name);
    fits_parse_input_url(const_cast<char*>(name.c_str()), parts.type, parts.path, parts.output,
                         parts.extension, parts.rows, parts.bins, parts.columns, &status);
    check(status, "reading the file name " + name);
    return parts;
}

bool isFile(const std::string& path) {
    std::error_code ignored;
    return fs::is_regular_file(path, ignored);
}

fs::path fullPath(const std::string& path) { return fs::absolute(path).lexically_normal(); }

/// Splits at commas and blanks outside brackets, which hold filters.
void splitNames(const std::string& text, ListStringType& names) {
    std::string name;
    int depth = 0;
    // The added blank ends the last name. In "a.fits[1,2],b.fits c.fits" the first comma lies at
    // depth 1 and is kept, so three names come out.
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
    // Something is left here only when a bracket was never closed: even the added blank then
    // became part of the name.
    if (!name.empty()) names.push_back(name);
}

}  // namespace

std::string inputPath(const std::string& name) { return isFile(name) ? name : split(name).path; }

bool isPlainFile(const std::string& name) {
    if (!isFile(name)) {
        const NameParts parts = split(name);
        if (*parts.output || *parts.rows || *parts.bins || *parts.columns) return false;
    }
    // A file of fewer than six bytes leaves nulls at the end and so doesn't compare equal.
    char start[6] = "";
    std::ifstream(inputPath(name), std::ios::binary).read(start, sizeof start);
    return std::string(start, sizeof start) == "SIMPLE";
}

bool isSameFile(const std::string& one, const std::string& other) {
    std::error_code ignored;
    return fs::equivalent(one, other, ignored);
}

std::string outputPath(const std::string& name) { return name.substr(name.starts_with('!')); }

void checkOutput(const std::string& name, const std::string& input) {
    const std::string path = outputPath(name);
    if (path.empty()) fail("an output file has no name");
    // Also a file that was deleted is still in use: CFITSIO would take the new one for it.
    for (const QorFitsFile* file : openFiles())
        if (isSameFile(path, file->path()) || fullPath(path) == fullPath(file->path()))
            fail("output " + path + " is a file that is still open");
    // Where nothing exists, nothing needs permission. The checks above come first because they
    // hold for deleted files too.
    if (!fs::exists(path)) return;
    if (!isFile(path)) fail("output " + path + " exists and is not a file");
    if (!input.empty() && isSameFile(path, inputPath(input)))
        fail("output " + path + " is the input file itself");
    if (!getClobber() && !name.starts_with('!'))
        fail("output " + path + " exists; set clobber to yes to replace it");
}

void expandFileList(const std::string& value, ListStringType& names) {
    if (isFile(value)) return names.push_back(value);  // blanks and all
    if (!value.starts_with('@')) return splitNames(value, names);
    const std::string path = value.substr(1);
    std::ifstream list(path);
    if (!list) fail("can't read the file list " + path);
    for (std::string line; std::getline(list, line);) {
        const size_t begin = line.find_first_not_of(" \t\r");
        if (begin == std::string::npos) continue;
        // For "  a.fits \r" begin is 2 and the last letter to keep is at 7, which leaves 6
        // characters. Commas and blanks within a line stay part of its name.
        names.push_back(line.substr(begin, line.find_last_not_of(" \t\r") + 1 - begin));
    }
}

}  // namespace qorfits

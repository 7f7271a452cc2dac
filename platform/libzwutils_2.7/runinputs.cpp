#include "runinputs.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <vector>

#include "drafts.h"
#include "inputnames.h"
#include "libvuq_2.9/parameters.h"
#include "outputs.h"
#include "text/text.h"

namespace {

std::set<std::string> filesRead;

std::vector<std::string> filesOf(const std::string& input) {
    // The list itself, or a single name with blanks in it.
    std::vector<std::string> files{input.starts_with('@') ? input.substr(1)
                                                          : zwutils::outputPath(input)};
    const auto add = [&](const std::string& name) {
        files.push_back(zwutils::inputPath(name));
        // CFITSIO finds a packed file without its suffix, too.
        if (!zwutils::isThere(files.back())) files.push_back(files.back() + ".gz");
    };
    try {
        for (const std::string& name : zwutils::expandFileList(input)) add(name);
        // What looks like a list may be one name, as in "my run/raw.fits [EVENTS]". It comes last,
        // as long lists are no names that can be read.
        add(std::string(text::trimmed(input)));
    } catch (const std::runtime_error&) {
        // Whoever reads the value will say what is wrong with it.
    }
    return files;
}

std::vector<vuq::Parameter> parameters() {
    try {
        return vuq::parameters();
    } catch (const vuq::Error&) {
        return {};  // a program without a parameter file
    }
}

/// Nearly all say so in their name; the others are declared as files to write.
bool isForOutput(const vuq::Parameter& parameter) {
    return text::findNoCase(parameter.name, "out") != std::string::npos || parameter.type == "fw";
}

/// An output's own parameter may name it. One whose name the program makes up has none.
void requireOwnParameter(const std::string& output) {
    std::string first;
    bool isOwn = true;
    for (const vuq::Parameter& parameter : parameters()) {
        // The answers of earlier runs may name what they read and this one writes.
        if (!parameter.isUsed) continue;
        const std::string& value = parameter.value;
        if (!zwutils::namesFile(value.substr(value.starts_with('!')), output)) continue;
        if (!first.empty())
            zwutils::refuseOutput(output,
                                  "is named by the parameters " + first + " and " + parameter.name);
        first = parameter.name;
        isOwn = isForOutput(parameter);
    }
    if (!isOwn) zwutils::refuseOutput(output, "is named by the parameter " + first);
}

/// Throws for a blank name. The parameters of files that are as blank tell where it comes from.
void requireName(const std::string& name, bool isOutput) {
    if (!text::trimmed(name).empty()) return;
    std::string blank;
    for (const vuq::Parameter& parameter : parameters())
        if (parameter.isUsed && text::trimmed(parameter.value).empty() &&
            text::findNoCase(parameter.name, "file") != std::string::npos &&
            isForOutput(parameter) == isOutput)
            blank += (blank.empty() ? ": " : ", ") + parameter.name + " is empty";
    throw std::runtime_error(std::string(isOutput ? "an output" : "an input") +
                             " file has no name" + blank);
}

void requireComplete(const std::string& input) {
    for (const auto& [path, draft] : drafts::all())
        if (!draft.isFinished && draft.old != zwutils::OldFile::isInput &&
            zwutils::isSameFile(input, draft.target))
            throw std::runtime_error("the output " + draft.name +
                                     " can't be read before it is complete");
}

}  // namespace

bool zwutils::namesFile(const std::string& value, const std::string& path) {
    return std::ranges::any_of(filesOf(value),
                               [&](const std::string& file) { return isSameFile(file, path); });
}

void zwutils::noteInput(const std::string& name) {
    for (const std::string& file : filesOf(name)) {
        requireComplete(file);
        if (isThere(file) && currentPath(file) == file) filesRead.insert(file);
    }
}

void zwutils::requireNoInput(const std::string& output) {
    requireOwnParameter(output);
    for (const std::string& file : filesRead)
        if (isSameFile(file, output)) refuseOutput(output, "is also an input");
}

void zwutils::forgetInputs() { filesRead.clear(); }

void zwutils::requireInputName(const std::string& name) { requireName(name, false); }
void zwutils::requireOutputName(const std::string& name) { requireName(name, true); }

/*
 * Turns the names that users type into open FITS files, lists of strings and records of numbers.
 * splitName takes the extension off a name, InputExtension opens the file and moves there, and
 * requireOpen makes an exception of a failed opening. Text files are read whole by readLines, and
 * NumberFile then hands out records from those lines.
 */
#include "inputs.h"

#include <cstddef>
#include <filesystem>
#include <fstream>

#include "cfaces/cfaces.h"
#include "filenames/filenames.h"
#include "libjyv/words.h"
#include "libzwutils_2.7/outputs.h"
#include "reports.h"

namespace qvz {

FileAndExtension splitName(const std::string& name, const std::string& complaint) {
    try {
        const quvels::FileName found = quvels::parseFileName(name);
        if (fitscalls::isFiltered(found.selection))
            stop({" ", "This input can't be filtered by its name:", name, "Aborting..."});
        return {found.bare, found.extension};
    } catch (const cfaces::Failure& failure) {
        reportProblem(complaint.empty() ? failure.what() : complaint, failure.status);
        return {name, {}};
    }
}

InputExtension::InputExtension(const FileAndExtension& name) : InputFile(name.file) {
    // HDUs count from 1 and extensions from 0, hence the + 1 below: extension 0 is HDU 1, and a
    // name without an extension leads to HDU 2.
    int chosen = 1;
    if (isOpen()) fits_get_hdu_num(handle, &chosen);
    // Where the name couldn't be split, as that of standard input, it has chosen the extension.
    if (isOpen() && chosen == 1)
        fits_movabs_hdu(handle, name.extension.value_or(1) + 1, nullptr, &status);
}

void requireOpen(const InputExtension& file, std::size_t number) {
    if (!file.isOpen())
        throw cfaces::Failure(file.status,
                              number == 1 ? "unable to open first file in infile"
                                          : "Unable to open file number " + std::to_string(number));
    if (file.status) reportError("Error moving to extnum", file.status);
}

std::vector<std::string> fromPaddedArray(const char* texts, int count, int length) {
    std::vector<std::string> found;
    for (int i = 0; i < count; ++i)
        found.push_back(cfaces::fromPadded(texts + std::ptrdiff_t{i} * length, length));
    return found;
}

std::optional<std::vector<std::string>> readLines(const std::string& name) {
    std::error_code ignored;
    std::ifstream file(name);
    // A stream may open on a directory, so that case is ruled out by itself. The error code keeps
    // the test from throwing.
    if (!file || std::filesystem::is_directory(name, ignored)) return std::nullopt;
    try {
        zwutils::noteInput(name);
    } catch (const std::runtime_error&) {
        return std::nullopt;  // an output that isn't complete
    }
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);) {
        // Files with Windows line ends leave a carriage return, which would otherwise stay in the
        // last word.
        if (line.ends_with('\r')) line.pop_back();
        lines.emplace_back(jyv::trimmedEnd(line));
    }
    return lines;
}

NumberFile::NumberFile(const std::string& name) {
    auto lines = readLines(name);
    isOpen_ = lines.has_value();
    if (isOpen_) lines_ = std::move(*lines);
}

std::optional<std::vector<double>> NumberFile::nextRecord(std::size_t count) {
    std::vector<double> values;
    while (values.size() < count && next_ < lines_.size()) {
        const std::string& line = lines_[next_++];
        // The rest of the line is dropped once the record is full: for three values, the lines "1
        // 2" and "3 4" give 1, 2, 3, and the next record begins after the 4.
        for (std::size_t place = 0; values.size() < count;) {
            const std::string word = jyv::nextWord(line, place);
            if (word.empty()) break;
            const auto number = jyv::toNumber(word);
            if (!number) {
                // Moves behind the last line, so later calls find nothing either.
                next_ = lines_.size();
                return std::nullopt;
            }
            values.push_back(*number);
        }
    }
    // A last record with too few values is not handed out.
    return values.size() == count ? std::optional(values) : std::nullopt;
}

}  // namespace qvz

/// Input files by the names that users give them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "libzwutils_2.7/inputfile.h"

namespace qvz {

struct FileAndExtension {
    std::string file;
    std::optional<int> extension;  ///< 0 for the primary one
};
/// One that can't be read is reported, and taken for a plain name. One with a filter, which would
/// be passed over, ends the program.
FileAndExtension splitName(const std::string& name, const std::string& complaint);

/// A file at the extension that its name tells, or at the first one. status is that of the step
/// that failed.
struct InputExtension : zwutils::InputFile {
    explicit InputExtension(const FileAndExtension& name);
    bool isOpen() const { return handle != nullptr; }
};

/// Throws a cfaces::Failure for an input that isn't open; its number counts from 1. An extension
/// that is missing is only reported.
void requireOpen(const InputExtension& file, std::size_t number);

/// Whether the user has set a parameter of this value.
inline bool isGiven(const std::string& value) { return !value.empty() && value != "INDEF"; }

/// Texts of one length that follow each other.
std::vector<std::string> fromPaddedArray(const char* texts, int count, int length);

/// A text file's numbers, separated by blanks or commas. The values of a record may stand on
/// several lines; the next record begins on a new one.
class NumberFile {
public:
    /// A file that can't be opened has no records.
    explicit NumberFile(const std::string& name);
    bool isOpen() const { return isOpen_; }
    /// Nothing at the end, and from the first thing on that isn't a number.
    std::optional<std::vector<double>> nextRecord(std::size_t count);

private:
    bool isOpen_ = false;
    std::vector<std::string> lines_;
    std::size_t next_ = 0;
};

/// A text file's lines, without the blanks at their ends. Nothing when it can't be read.
std::optional<std::vector<std::string>> readLines(const std::string& name);

}  // namespace qvz

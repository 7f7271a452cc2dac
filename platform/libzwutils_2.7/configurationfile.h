/// The text files of the calibration database, as calibrationsearch.h describes them, for programs
/// that read them themselves.
#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace calibration {

struct Line {
    int number;  ///< from 1; comments and blank lines count
    std::vector<std::string> words;
};

/// What findLine throws for a line with too few words.
class ShortLine : public std::runtime_error {
public:
    ShortLine(const std::string& path, const Line& found, std::size_t wordCount);
    const Line line;
};

/// The first line for the instrument, if there is one. Those behind it aren't read, so that a
/// faulty one doesn't stop the searches for others. Throws std::runtime_error.
std::optional<Line> findLine(const std::string& path, std::size_t wordCount,
                             const std::string& telescope, const std::string& instrument);

/// The folder that a device stands for: the value of the environment variable so called or, without
/// one, the folder of that name in the root folder. It needn't exist.
std::string devicePath(const std::string& device);

}  // namespace calibration
#pragma GCC visibility pop

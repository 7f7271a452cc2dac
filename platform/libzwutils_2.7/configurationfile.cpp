#include "configurationfile.h"

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <sstream>

#include "text/text.h"

using calibration::Line, calibration::ShortLine;

ShortLine::ShortLine(const std::string& path, const Line& found, std::size_t wordCount)
    : std::runtime_error(path + " line " + std::to_string(found.number) + " has " +
                         std::to_string(found.words.size()) + " words instead of " +
                         std::to_string(wordCount)),
      line(found) {}

std::optional<Line> calibration::findLine(const std::string& path, std::size_t wordCount,
                                          const std::string& telescope,
                                          const std::string& instrument) {
    std::ifstream file(path);
    if (!file) throw std::runtime_error("can't read " + path);
    int number = 0;
    for (std::string text; std::getline(file, text);) {
        ++number;
        std::istringstream stream(text);
        const Line line{number, {std::istream_iterator<std::string>(stream), {}}};
        if (line.words.empty() || text.front() == '#') continue;
        if (line.words.size() < wordCount) throw ShortLine(path, line, wordCount);
        if (text::isEqualNoCase(line.words[0], telescope) &&
            text::isEqualNoCase(line.words[1], instrument))
            return line;
    }
    return {};
}

std::string calibration::devicePath(const std::string& device) {
    const char* value = std::getenv(device.c_str());
    std::string path = value ? value : "";
    path.erase(path.find_last_not_of(' ') + 1);
    return path.empty() ? "/" + device : path;
}

#include "jqmfile.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <stdexcept>

#include "libjyv/words.h"
#include "text/text.h"

namespace vkb {
namespace {

constexpr std::string_view separators = " \t\r,";

std::string_view nextWord(std::string_view& line) {
    line.remove_prefix(std::min(line.find_first_not_of(separators), line.size()));
    const std::string_view word = line.substr(0, line.find_first_of(separators));
    line.remove_prefix(word.size());
    return word;
}

std::optional<float> valueOf(std::string_view word) {
    float value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    if (error == std::errc() && end == word.data() + word.size()) return value;
    if (text::isEqualNoCase(word, "NO")) return jyv::noValue;
    // The rarer forms, such as "+1" and "1D5".
    if (const std::optional<double> rarer = jyv::toNumber(word)) return static_cast<float>(*rarer);
    return {};
}

[[noreturn]] void fail(std::size_t line, const std::string& what) {
    throw std::runtime_error("line " + std::to_string(line) + " " + what);
}

void addRow(JqmFile& file, std::string_view line, std::size_t number) {
    const std::size_t before = file.values.size();
    for (std::string_view word; !(word = nextWord(line)).empty();) {
        const std::optional<float> value = valueOf(word);
        if (!value) fail(number, "has \"" + std::string(word) + "\" among its numbers");
        file.values.push_back(*value);
    }
    const std::size_t count = file.values.size() - before;
    if (file.columns == 0) file.columns = count;
    if (count != file.columns)
        fail(number, "has " + std::to_string(count) + " values, those before it " +
                         std::to_string(file.columns));
}

}  // namespace

JqmFile parseJqm(std::string_view text) {
    JqmFile file;
    for (std::size_t number = 1; !text.empty(); ++number) {
        const std::string_view whole = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(whole.size() + 1, text.size()));
        const std::string_view line = text::trimmed(whole.substr(0, whole.find('!')));
        std::string_view rest = line;
        const std::string_view first = nextWord(rest);
        if (first.empty()) continue;
        if (valueOf(first))
            addRow(file, line, number);
        else
            file.commands.emplace_back(line);
    }
    return file;
}

}  // namespace vkb

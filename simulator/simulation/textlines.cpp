/*
 * Reads files as lines, picks and splits them, and takes numbers from their start. readDataLines
 * keeps the lines from readLines that pass isData. leadingNumber, leadingInteger and isNumber all
 * rest on parsed. split returns views, so its text must outlive the parts.
 */
#include "textlines.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <fstream>

#include "failure.h"
#include "text/text.h"

namespace simulation {
namespace {

template <typename Number>
struct Parsed {
    Number number{};
    bool isWhole = false;  ///< nothing follows
};

template <typename Number>
Parsed<Number> parsed(std::string_view text) {
    // A text of blanks gives npos, which has to be limited because remove_prefix may not go past
    // the end.
    text.remove_prefix(std::min(text.find_first_not_of(text::blanks), text.size()));
    // from_chars takes a minus sign but no plus.
    if (text.starts_with('+')) text.remove_prefix(1);
    // A copy, since from_chars knows only "e" for exponents and the view can't be changed.
    std::string digits(text);
    std::ranges::replace_if(
        digits, [](char letter) { return letter == 'D' || letter == 'd'; }, 'e');
    const char* end = digits.data() + digits.size();
    Parsed<Number> result;
    // An empty text also ends where it starts, without a number in it. A number out of range isn't
    // stored and stays 0.
    result.isWhole = std::from_chars(digits.data(), end, result.number).ptr == end && !text.empty();
    return result;
}

bool isData(std::string_view line) {
    line = text::trimmed(line);
    // The test for an empty line must come before front(), which needs a character.
    return line.find_first_of("!#@") != 0 && !line.empty() &&
           !std::isalpha(static_cast<unsigned char>(line.front()));
}

}  // namespace

std::vector<std::string> readLines(const std::string& path) {
    std::ifstream file(path);
    if (!file) throw Failure(-1, "ERROR: can't read " + path + "\n");
    std::vector<std::string> lines;
    for (std::string line; std::getline(file, line);) {
        if (line.ends_with('\r')) line.pop_back();
        // Counted after the carriage return is gone, so a DOS line may have as many characters as
        // another.
        if (line.size() > mostCharacters)
            throw Failure(-1, formatted("ERROR: line %zu of %s has more than %zu characters\n",
                                        lines.size() + 1, path.c_str(), mostCharacters));
        lines.push_back(line);
    }
    // getline also stops at a read error, which would otherwise pass for the end of the file.
    if (file.bad()) throw Failure(-1, "ERROR: can't read " + path + "\n");
    return lines;
}

std::vector<std::string> readDataLines(const std::string& path, bool debug) {
    std::vector<std::string> lines = readLines(path);
    std::erase_if(lines, [](const std::string& line) { return !isData(line); });
    if (debug) std::printf("Found %zu valid lines in file %s\n", lines.size(), path.c_str());
    return lines;
}

bool startsWithNoCase(std::string_view text, std::string_view start) {
    // substr stops at the end of a shorter text, which then compares as unequal.
    return text::isEqualNoCase(text.substr(0, start.size()), start);
}

std::string withoutBlanks(std::string_view text) {
    std::string rest(text);
    std::erase(rest, ' ');
    return rest;
}

std::vector<std::string_view> split(std::string_view text, std::string_view separators) {
    std::vector<std::string_view> parts;
    // Skips whole runs of separators, so no part is empty: "1,,2" split at commas gives "1" and
    // "2".
    for (std::size_t at = 0; (at = text.find_first_not_of(separators, at)) != text.npos;) {
        const std::size_t end = std::min(text.find_first_of(separators, at), text.size());
        parts.push_back(text.substr(at, end - at));
        at = end;
    }
    return parts;
}

double leadingNumber(std::string_view text) {
    const double number = parsed<double>(text).number;
    // from_chars accepts "inf" and "nan" as numbers.
    return std::isfinite(number) ? number : 0;
}

int leadingInteger(std::string_view text) { return parsed<int>(text).number; }

bool isNumber(std::string_view text) { return parsed<double>(text).isWhole; }

}  // namespace simulation

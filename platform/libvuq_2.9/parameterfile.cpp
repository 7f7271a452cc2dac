/*
 * Reads a parameter file of comma-separated lines and writes it back with only the values changed.
 * Each line is split into fields that remember where they stood; the parameter goes to
 * parameters_, while lines_ keeps the text on either side of its value. text() joins the two again
 * in the same order, so comments, spacing and the other fields survive as they were. The mode
 * letters, partly inherited from a parameter named "mode", decide whether a parameter is asked for
 * and learned.
 */
#include "parameterfile.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "error.h"
#include "text/text.h"

namespace vuq {
namespace {

constexpr std::string_view blanks = " \t\r";

struct Field {
    std::string text;   // without its quotes
    size_t begin, end;  // where it stands in the line, quotes included
};

/// Reads a quoted text from the quote at position on; a doubled quote stands for itself. Leaves
/// position behind the closing quote.
std::string readQuoted(const std::string& line, size_t& position) {
    const char quote = line[position++];
    std::string text;
    for (; position < line.size(); ++position) {
        if (line[position] == quote) {
            // Looks one letter further: the text "a""b" reads as a"b, while a quote followed by
            // anything else ends it.
            ++position;
            if (position == line.size() || line[position] != quote) return text;
        }
        text += line[position];
    }
    throw Error(VUQ_BAD_PARAMETER_FILE, "a quote isn't closed");
}

Field readField(const std::string& line, size_t begin) {
    // When only blanks are left, begin becomes the line's length and the field is empty.
    begin = std::min(line.find_first_not_of(blanks, begin), line.size());
    size_t end = begin;
    std::string text;
    if (begin < line.size() && (line[begin] == '"' || line[begin] == '\'')) {
        text = readQuoted(line, end);
        const size_t next = line.find_first_not_of(blanks, end);
        // After the closing quote only blanks may come before the next comma.
        if (next != std::string::npos && line[next] != ',')
            throw Error(VUQ_BAD_PARAMETER_FILE, "text follows a closing quote");
    } else {
        // A bare field runs to the comma and loses its trailing blanks, including the "\r" of a
        // Windows line end.
        end = std::min(line.find(',', begin), line.size());
        while (end > begin && blanks.find(line[end - 1]) != std::string_view::npos) --end;
        text = line.substr(begin, end - begin);
    }
    return {text, begin, end};
}

std::vector<Field> splitFields(const std::string& line) {
    std::vector<Field> fields;
    // A comma at the end of the line still opens one more, empty field: "a,b," has three. The
    // search for it starts behind the field, so commas inside quotes don't divide.
    for (size_t begin = 0; begin != std::string::npos;) {
        fields.push_back(readField(line, begin));
        const size_t comma = line.find(',', fields.back().end);
        begin = comma == std::string::npos ? comma : comma + 1;
    }
    return fields;
}

// Blank lines count as comments, so they are kept too.
bool isComment(const std::string& line) {
    const size_t first = line.find_first_not_of(blanks);
    return first == std::string::npos || line[first] == '#';
}

void checkLetters(const std::string& letters, std::string_view allowed, const std::string& what) {
    if (letters.empty() || letters.find_first_not_of(allowed) != std::string::npos)
        throw Error(VUQ_BAD_PARAMETER_FILE, "'" + letters + "' is no parameter " + what);
}

Parameter toParameter(const std::vector<Field>& fields) {
    if (fields.size() < 4)
        throw Error(VUQ_BAD_PARAMETER_FILE, "a parameter needs a name, type, mode and value");
    // Minimum, maximum and prompt may be left out and are then empty; fields after the seventh are
    // not looked at, but stay in the line's text.
    const auto text = [&](size_t i) { return i < fields.size() ? fields[i].text : std::string(); };
    Parameter parameter{text(0), text(1), text(2), text(3), text(4), text(5), text(6)};
    if (parameter.name.empty()) throw Error(VUQ_BAD_PARAMETER_FILE, "a parameter has no name");
    // File types may add access letters, as in "frw". The others have exactly one letter; a longer
    // type is passed on as empty, which checkLetters() refuses.
    if (parameter.type.starts_with("f"))
        checkLetters(parameter.type, "frwe", "type");
    else
        checkLetters(parameter.type.size() == 1 ? parameter.type : "", "sirb", "type");
    checkLetters(parameter.mode, "ahql", "mode");
    return parameter;
}

/// Numbers and switches stand bare; a text may hold commas, so it is always quoted.
std::string written(const Parameter& parameter) {
    if (parameter.type != "s" && parameter.type[0] != 'f') return parameter.value;
    std::string text = "\"";
    // Doubles quotes inside the value, as readQuoted() expects: a"b is written as "a""b".
    for (const char letter : parameter.value) text.append(letter == '"' ? 2 : 1, letter);
    return text + "\"";
}

}  // namespace

ParameterFile::ParameterFile(const std::string& text, const std::string& origin) {
    std::istringstream stream(text);
    std::string line;
    for (int number = 1; std::getline(stream, line); ++number) {
        try {
            addLine(line);
        } catch (const Error& error) {
            // Adds the file and the line to the message but keeps the status.
            throw Error(error.status,
                        origin + ", line " + std::to_string(number) + ": " + error.what());
        }
    }
}

void ParameterFile::addLine(const std::string& line) {
    if (isComment(line)) {
        lines_.push_back({line, "", false});
        return;
    }
    const std::vector<Field> fields = splitFields(line);
    const Parameter parameter = toParameter(fields);
    // find() ignores case, so names that differ only in case are refused as duplicates.
    if (find(parameter.name))
        throw Error(VUQ_BAD_PARAMETER_FILE, "a second parameter " + parameter.name);
    // Growing the vector can move the parameters, so pointers from find() may be held only once
    // the whole file has been read.
    parameters_.push_back(parameter);
    // For a line a,s,h,"x",,,"Name" this keeps a,s,h, and ,,,"Name". The value's quotes are in
    // neither part, because written() sets them anew.
    lines_.push_back({line.substr(0, fields[3].begin), line.substr(fields[3].end), true});
}

const Parameter* ParameterFile::find(std::string_view name) const {
    const auto found =
        std::find_if(parameters_.begin(), parameters_.end(),
                     [&](const Parameter& p) { return text::isEqualNoCase(p.name, name); });
    return found == parameters_.end() ? nullptr : &*found;
}

Parameter* ParameterFile::find(std::string_view name) {
    return const_cast<Parameter*>(std::as_const(*this).find(name));
}

std::string ParameterFile::text() const {
    std::string result;
    // Moves on only at lines that have a parameter, which relies on addLine() adding to both lists
    // together.
    auto parameter = parameters_.begin();
    for (const Line& line : lines_) {
        result += line.before;
        if (line.hasParameter) result += written(*parameter++) + line.after;
        result += '\n';
    }
    return result;
}

// With "a" the letters of the parameter "mode" are added, or "ql" when the file has none: "a"
// becomes "aql", which asks and learns. The parameter's own letters remain, so "ah" never asks.
std::string ParameterFile::modeOf(const Parameter& parameter) const {
    if (parameter.mode.find('a') == std::string::npos) return parameter.mode;
    const Parameter* mode = find("mode");
    return parameter.mode + (mode ? mode->value : "ql");
}

bool ParameterFile::asks(const Parameter& parameter) const {
    // Only "h" rules a question out; a "q" isn't needed for one.
    return modeOf(parameter).find('h') == std::string::npos;
}

bool ParameterFile::learns(const Parameter& parameter) const {
    return modeOf(parameter).find('l') != std::string::npos;
}

}  // namespace vuq

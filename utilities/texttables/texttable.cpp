/*
 * Parses a text table in one pass over the stream. A Reader first stores the header up to END,
 * then fixes the number of columns and rows, then lets the header lines describe the columns, and
 * last reads the numbers. This order matters: a line such as TTYPE1 may stand before the one that
 * tells how many columns there are. Afterwards each column has exactly the promised number of
 * values. Whatever doesn't fit throws, so no half-read table gets out.
 */
#include "texttable.h"

#include <algorithm>
#include <charconv>
#include <sstream>

#include "text/text.h"

namespace texttables {
namespace {

// In characters without the line's end; it also bounds the number of columns.
constexpr std::size_t longestLine = 1499;

std::string without(std::string text, std::string_view characters) {
    std::erase_if(text, [&](char c) { return characters.find(c) != characters.npos; });
    return text;
}

// Good for one text: read() moves the table out and leaves the stream consumed.
class Reader {
public:
    Reader(std::istream& text, bool hasAngles) : text_(text), hasAngles_(hasAngles) {}

    TextTable read() {
        readHeader();
        sizeTable();
        for (const HeaderLine& line : table_.header) describeColumn(line);
        readRows();
        // A member isn't moved on return by itself; without std::move the whole table would be
        // copied.
        return std::move(table_);
    }

private:
    [[noreturn]] void fail(const std::string& what) const {
        throw std::runtime_error("line " + std::to_string(number_) + " " + what);
    }

    /// The next line that isn't empty.
    bool nextLine() {
        while (std::getline(text_, line_)) {
            // Empty lines count too, so that messages give the line's number in the file.
            ++number_;
            if (line_.size() > longestLine) fail("is too long");
            if (!text::trimmed(line_).empty()) return true;
        }
        return false;
    }

    void readHeader() {
        while (true) {
            if (!nextLine()) throw std::runtime_error("the header has no END");
            if (text::isEqualNoCase(without(line_, text::blanks), "END")) return;
            // Without an equals sign the search for the slash starts at npos and finds nothing, so
            // the one test below covers both signs.
            const std::size_t equals = line_.find('='), slash = line_.find('/', equals);
            if (slash == line_.npos) fail("isn't of the form KEY = value / comment");
            // Blanks and quotes go from the whole value, so "' E E F '" becomes "EEF". The comment
            // runs to the next slash, or to the line's end, where substr cuts the too large
            // length.
            table_.header.push_back(
                {without(line_.substr(0, equals), text::blanks),
                 without(line_.substr(equals + 1, slash - equals - 1), "' \t\r\""),
                 line_.substr(slash + 1, line_.find('/', slash + 1) - slash - 1)});
        }
    }

    // The first line with the key, in either case, or null. The pointer is into the header, which
    // must not grow while it is used.
    const std::string* find(const char* key) const {
        const auto line = std::ranges::find_if(
            table_.header, [&](const auto& each) { return text::isEqualNoCase(each.key, key); });
        return line == table_.header.end() ? nullptr : &line->value;
    }

    std::size_t toCount(const std::string& text) const {
        std::size_t count = 0;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), count);
        // The whole text must be digits: "2.0" stops at the point and "-1" at once. Zero and
        // numbers too large for the type are refused as well.
        if (error != std::errc() || end != text.data() + text.size() || count == 0)
            throw std::runtime_error("'" + text + "' is no number of columns or rows");
        return count;
    }

    double toNumber(const std::string& text) const {
        std::istringstream stream(text);
        double number = 0;
        // Blanks may follow the number but nothing else, so "5keV" fails, as does an empty value.
        if (!(stream >> number) || !(stream >> std::ws).eof())
            throw std::runtime_error("'" + text + "' in the header is no number");
        return number;
    }

    void sizeTable() {
        const std::string *width = find("NAXIS1"), *rows = find("NAXIS2"), *name = find("EXTNAME");
        if (!width || !rows || !name) throw NoDimensions("no NAXIS1, NAXIS2 or EXTNAME");
        const std::string* const fields = find("TFIELDS");
        // TFIELDS wins where it is given, since NAXIS1 may then be the row's bytes; without it
        // NAXIS1 is taken as the number of columns.
        const std::size_t columns = toCount(fields ? *fields : *width);
        // A column needs a number and a blank in each line.
        if (columns > longestLine) throw std::runtime_error("too many columns");
        table_.columns.resize(columns);
        // Needs no upper limit, because nothing is allocated for it: the values grow with the
        // lines really read.
        table_.rows = toCount(*rows);
        table_.extension = *name;
    }

    /// The column that a key such as TTYPE3 is for, where 1 is the column at first. Nothing for
    /// other keys.
    Column* columnOf(const std::string& key, std::string_view prefix, std::size_t first) {
        if (!text::isEqualNoCase(key.substr(0, prefix.size()), prefix)) return nullptr;
        const std::string index = key.substr(prefix.size());
        // Keys such as "ENGINE" just share the letters and are for no column.
        if (index.empty() || index.find_first_not_of("0123456789") != index.npos) return nullptr;
        // Four digits are enough for the 1499 columns there can be; longer ones become 0, which is
        // refused below, and std::stoul can't overflow.
        const std::size_t column = index.size() > 4 ? 0 : std::stoul(index);
        if (column == 0 || first + column > table_.columns.size())
            throw std::runtime_error("there is no column for " + key);
        // ENG2 with first = 1 gives columns[2], the third column; TTYPE2 with first = 0 gives
        // columns[1].
        return &table_.columns[first + column - 1];
    }

    // A repeated key overwrites what the earlier line set. An empty TUNITn keeps "unitless".
    void describeColumn(const HeaderLine& line) {
        const auto& [key, value, comment] = line;
        if (Column* column = columnOf(key, "TTYPE", 0)) column->type = value;
        if (Column* column = columnOf(key, "TFORM", 0)) column->format = value;
        if (Column* column = columnOf(key, "TUNIT", 0); column && !value.empty())
            column->unit = value;
        if (Column* column = columnOf(key, "ENG", 1)) column->energy = toNumber(value);
        // Leaves before OFFn is looked at, so neither its number nor its value can fail for tables
        // without angles.
        if (!hasAngles_) return;
        if (Column* column = columnOf(key, "OFF", 1)) column->offAxis = toNumber(value);
    }

    void readRows() {
        std::size_t rows = 0;
        for (; nextLine(); ++rows) {
            // Tested before the line is split, so a surplus line is reported as such, whatever it
            // holds.
            if (rows == table_.rows) fail("is one more than NAXIS2 promises");
            std::istringstream numbers(line_);
            for (Column& column : table_.columns) {
                double value = 0;
                if (!(numbers >> value)) fail("has too few numbers");
                column.values.push_back(value);
            }
        }
        if (rows < table_.rows)
            throw std::runtime_error("there are " + std::to_string(rows) +
                                     " lines of numbers, not " + std::to_string(table_.rows) +
                                     " (NAXIS2)");
    }

    std::istream& text_;
    const bool hasAngles_;
    std::string line_;
    int number_ = 0;
    TextTable table_;
};

}  // namespace

TextTable readTextTable(std::istream& text, bool hasAngles) {
    return Reader(text, hasAngles).read();
}

}  // namespace texttables

/*
 * Turns one extension of the range calibration file into a single filter expression.
 * readExpression opens the file and moves to the extension, readRows copies its table into
 * RangeRow values, and expressionOf joins these into text. Each problem ends in a Failure that
 * names the file, so a caller gets a whole expression or none.
 */
#include "expressions.h"

#include "highfits/checkedfile.h"
#include "highfits/tablereader.h"
#include "reports/reports.h"

using highfits::TableReader;
using reports::Failure;
using reports::tell;

namespace zqsplitsc {
namespace {

// Longer texts are refused and not cut, since a cut condition could still be valid but select
// something else.
constexpr std::size_t longestCell = 49, longestExpression = 4095;

// The file must already stand at the table. Columns are looked up before the first row is read, so
// a missing one fails early.
std::vector<RangeRow> readRows(fitsfile* file, const char* name) {
    TableReader table(file);
    const auto find = [&](const char* column, TableReader::Kind kind) {
        const int found = table.find(column, TableReader::Case::matters, kind);
        if (found < 0)
            throw Failure()
                .line("'%s' column does not exist\n", column)
                .line("in '%s' file. \n", name);
        return found;
    };
    using enum TableReader::Kind;
    const int column = find("PARNAME", text), range = find("RANGE", text),
              join = find("SYNTAX_PAR", text);
    const int group = find("GROUP", number), joinGroups = find("SYNTAX_GROUP", text);
    const auto cell = [&](int place, long row) {
        const std::string value = table.text(place, row);
        if (value.size() > longestCell)
            throw Failure()
                .line("a text has more than %d letters: '%s'\n", int(longestCell), value.c_str())
                .line("in '%s' file. \n", name);
        return value;
    };
    std::vector<RangeRow> rows;
    // Rows arrive in blocks, and row counts within the block; a block of 0 rows ends the loop.
    while (const long count = table.readNext())
        for (long row = 0; row < count; ++row)
            rows.push_back({cell(column, row), cell(range, row), cell(join, row),
                            table.whole(group, row), cell(joinGroups, row)});
    return rows;
}

}  // namespace

// Each join comes from the row before, so those of the very last row go unused. Rows A>1 and B==0
// of group 1, joined by && within it and || behind it, and C<5 of group 2 give (A>1&&B==0)||(C<5).
// Groups are told apart by neighbours alone: a number that returns later opens new parentheses. No
// rows give "()".
std::string expressionOf(const std::vector<RangeRow>& rows) {
    std::string expression = "(";
    const RangeRow* last = nullptr;
    for (const RangeRow& row : rows) {
        if (last)
            expression +=
                last->group == row.group ? last->joinInGroup : ")" + last->joinGroups + "(";
        expression += row.column + row.condition;
        last = &row;
    }
    return expression + ")";
}

std::string readExpression(const std::string& rangeFile, int combination) {
    const char* name = rangeFile.c_str();
    const std::string extension = "CHU" + std::to_string(combination);
    tell(2, "Info: Open '%s' file and move in HDU '%s'.\n", name, extension.c_str());
    highfits::ReportedFile file(name);
    if (!file) throw Failure().line("Unable to open\n").line("eccolo '%s' file.\n", name);
    if (!file.moveTo(extension.c_str()))
        throw Failure()
            .line("Unable to move in HDU '%s' .\n", extension.c_str())
            .line("on '%s' file.\n", name);
    const std::string expression = expressionOf(readRows(file, name));
    if (expression.size() > longestExpression)
        throw Failure()
            .line("the conditions of '%s' have more than %d letters\n", extension.c_str(),
                  int(longestExpression))
            .line("in '%s' file. \n", name);
    highfits::closeFile(file, name);
    return expression;
}

}  // namespace zqsplitsc

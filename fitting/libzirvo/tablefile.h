/// FITS files with one table, as the engine writes them.
#pragma once

#include <string>
#include <utility>
#include <variant>
#include <vector>

namespace zirvo {

struct TableColumn {
    std::string name, format, unit;
    std::vector<double> values;
};

using KeywordValue = std::variant<std::string, double, int, bool>;

struct Table {
    std::string extension;
    std::vector<TableColumn> columns;
    std::vector<std::pair<std::string, KeywordValue>> keywords;
};

/// Without a leading "!".
std::string plainName(const std::string& name);
/// Throws YellowAlert for a file that is in use, or that exists unless the name begins with "!".
void requireWritable(const std::string& name);
/// The file takes its place when it is complete. Throws YellowAlert.
void writeTable(const std::string& name, const Table& table);

}  // namespace zirvo

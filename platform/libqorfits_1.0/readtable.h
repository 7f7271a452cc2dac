/// A table's rows and columns without a loop of one's own.
#pragma once

#include <concepts>
#include <string>
#include <type_traits>
#include <vector>

#include "qorfits.h"

namespace qorfits {

/// Reads the rows of the current table one by one, all bound variables, and does the task after
/// each. The task may write the row, too, and go to others.
template <typename Task>
void forEachRow(FilePtr table, Task task) {
    for (long long row = 1; readRowAt(table, row); ++row) task();
}

/// A whole column with one value a row, as numbers, bool or std::string. All that is bound to the
/// table receives its rows, too. Afterwards the cursor is on the first one.
template <typename T>
std::vector<T> readColumn(FilePtr table, const std::string& column, const NullMark& null = {}) {
    std::conditional_t<std::same_as<T, bool>, char, T> value{};
    Router row(table);
    row.connectScalar(readOnly, column, value, null);
    std::vector<T> values;
    values.reserve(numRows(table));
    forEachRow(table, [&] { values.push_back(value); });
    firstRow(table);
    return values;
}

}  // namespace qorfits

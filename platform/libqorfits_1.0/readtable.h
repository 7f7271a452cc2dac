/// A table's rows and columns without a loop of one's own.
#pragma once

#include <concepts>
#include <limits>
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

/// A whole column with one value a row, as numbers, bool or std::string. Null is NaN among
/// floating-point numbers; among whole ones it is the value that stands for it. All that is bound
/// to the table receives its rows, too. Afterwards the cursor is on the first one.
template <typename T>
std::vector<T> readColumn(FilePtr table, const std::string& column) {
    std::conditional_t<std::same_as<T, bool>, char, T> value{};
    char isNull = 0;
    Router row(table);
    row.connectScalar(readOnly, column, value, std::floating_point<T> ? &isNull : nullptr);
    std::vector<T> values;
    values.reserve(numRows(table));
    forEachRow(table, [&] {
        if constexpr (std::floating_point<T>)
            if (isNull) value = std::numeric_limits<T>::quiet_NaN();
        values.push_back(value);
    });
    firstRow(table);
    return values;
}

}  // namespace qorfits

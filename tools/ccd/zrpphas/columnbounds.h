#pragma once

#include <string>

namespace zrpphaslib {

/// The null value and the legal range of the output columns.
struct ColumnBounds {
    short tnull = -32768;
    short tlmin = -32767;
    short tlmax = 32767;
};

/// Reads up to three integers, separated by commas, in the order of the members; those that the
/// text lacks keep their defaults. An empty item counts as 0. Throws for a value beyond 16 bits and
/// for what is no number.
ColumnBounds parseColumnBounds(const std::string& text);

}  // namespace zrpphaslib

#pragma once

#include <iomanip>
#include <sstream>

namespace wkzevtidlib {

/// A value in a column of the given width, for the log. It is put together only when it is written.
template <typename Value>
struct Field {
    Value value;
    int width, digits = 6;
};
template <typename Value>
Field(Value, int) -> Field<Value>;
template <typename Value>
Field(Value, int, int) -> Field<Value>;

template <typename Value>
std::ostream& operator<<(std::ostream& stream, const Field<Value>& field) {
    std::ostringstream text;
    text << std::setw(field.width) << std::setprecision(field.digits) << field.value;
    return stream << text.str();
}

}  // namespace wkzevtidlib

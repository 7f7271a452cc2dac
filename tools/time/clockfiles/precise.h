#pragma once

#include <ostream>

namespace clockfiles {

/// A number written with all digits that mean something in a mission time.
struct Precise {
    double value;
};

inline std::ostream& operator<<(std::ostream& out, Precise number) {
    const auto digits = out.precision(15);
    out << number.value;
    out.precision(digits);
    return out;
}

}  // namespace clockfiles

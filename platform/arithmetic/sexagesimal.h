/// Values split into sixtieths, such as hours or degrees with their minutes and seconds.
#pragma once

namespace sexagesimal {

/// Magnitudes: a sign is the caller's.
struct Parts {
    unsigned whole, minutes;
    double seconds;
};

/// The value in its whole unit.
double joined(const Parts& parts);

/// Seconds come out within rounding of the exact rest and never reach 60.
Parts split(double minutes);

}  // namespace sexagesimal

#pragma once

#include <array>
#include <optional>

#include "qorqmv.h"

namespace qmvsecid {

/// By which events are graded, in s.
struct GradeIntervals {
    double primary = -1, lowMid = -1, midHigh = -1;
};

/// Grades each event by its neighbours on its pixel. The first and the last one of a pixel keep
/// their grade.
class Regrader {
public:
    explicit Regrader(const GradeIntervals& intervals) : intervals_(intervals) {}

    struct Change {
        long long row;
        int before, after;  ///< the grades may be equal
    };
    /// Takes the good events in the order of time, each with its grade. Returns the new grade of
    /// the one before it on its pixel.
    std::optional<Change> add(long long row, double time, int pixel, int grade);

private:
    struct Neighbour {
        long long row;
        double time;
        int grade;
    };
    struct Pixel {
        std::optional<Neighbour> previous, middle;
    };

    GradeIntervals intervals_;
    std::array<Pixel, qorqmv::pixelCount> pixels_;
};

}  // namespace qmvsecid

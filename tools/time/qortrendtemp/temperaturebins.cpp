/*
 * Drops points whose frequency is far from the median, and averages sorted points in bins of
 * temperature.
 */
#include "temperaturebins.h"

#include <algorithm>
#include <cmath>

namespace qortrendtemp {

size_t leaveOutStrays(std::vector<Point>& points) {
    constexpr double tolerance = 1e-3;  // a quartz keeps its frequency to some millionths
    std::vector<double> frequencies;
    for (const Point& point : points) frequencies.push_back(point.frequency);
    // For an even number this is the upper of the two middle values. The list must not be empty,
    // as the element is dereferenced below.
    const auto middle = frequencies.begin() + std::ssize(frequencies) / 2;
    std::ranges::nth_element(frequencies, middle);
    const auto isStray = [median = *middle](const Point& point) {
        return std::abs(point.frequency - median) > tolerance * median;
    };
    const size_t strays = std::ranges::count_if(points, isStray);
    // With 8 points, 2 strays are removed, but 3 leave the list as it is.
    if (4 * strays > points.size()) return 0;
    std::erase_if(points, isStray);
    return strays;
}

std::vector<Bin> averageInBins(const std::vector<Point>& points, double width) {
    std::vector<Bin> bins;
    for (size_t i = 0; i < points.size();) {
        Bin bin{i, 0, {}};
        // A bin begins at its first point, not on a fixed grid: with width 0.5, 10.0 and 10.4
        // share a bin and 10.5 opens the next. Taking the first point untested keeps the count
        // above 0 and the loop moving.
        for (; i < points.size() &&
               (i == bin.first || points[i].temperature - points[bin.first].temperature < width);
             ++i) {
            bin.mean.temperature += points[i].temperature;
            bin.mean.frequency += points[i].frequency;
        }
        bin.count = i - bin.first;
        bin.mean.temperature /= static_cast<double>(bin.count);
        bin.mean.frequency /= static_cast<double>(bin.count);
        bins.push_back(bin);
    }
    return bins;
}

}  // namespace qortrendtemp

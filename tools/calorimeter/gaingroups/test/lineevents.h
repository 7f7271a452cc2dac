#pragma once

#include <cmath>
#include <vector>

/// Pulse heights of a Gaussian line, spread as evenly as so many events can be and in no order that
/// follows the pulse height, so that any large part of them has the line's mean and width.
inline std::vector<double> gaussianLine(int count, double centre, double sigma) {
    std::vector<double> heights;
    for (int i = 0; i < count; ++i) {
        const double place = std::fmod((i + 0.5) * 0.6180339887498949, 1.0);
        double low = -6, high = 6;
        while (high - low > 1e-9) {
            const double middle = (low + high) / 2;
            (std::erfc(-middle / std::sqrt(2.0)) / 2 < place ? low : high) = middle;
        }
        heights.push_back(centre + sigma * low);
    }
    return heights;
}

#pragma once

#include <array>
#include <string>
#include <vector>

namespace zhvtimes {

constexpr int pixels = 32;

/// How the times of the events turned out, pixel by pixel.
class TimeStatistics {
public:
    /// Returns the pixel's last time where it is later than this one.
    const double* addTime(int pixel, double time);
    void addQuality(int pixel, int quality);

    std::vector<std::string> inversions() const;
    std::vector<std::string> qualities() const;

    static constexpr int qualityCodes = 10;

private:
    struct Pixel {
        double time = 0, timeBefore = 0;
        int inversions = -1;  ///< -1 until its first event
        std::array<int, qualityCodes> qualities{};
    };
    std::array<Pixel, pixels> pixels_;
};

}  // namespace zhvtimes

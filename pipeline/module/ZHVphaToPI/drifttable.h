#pragma once

#include <fitsio.h>

#include <array>
#include <string>
#include <vector>

namespace zhvpi {

/// The factors for the drift of the gain, pixel by pixel, while it is read in time order.
class DriftTable {
public:
    /// Without a file all factors are 1.
    DriftTable() = default;
    explicit DriftTable(const std::string& file);

    double factor(int pixel, double time);

private:
    static constexpr int pixels = 32;
    struct Row {
        double start, stop;
        std::array<double, pixels> factors;
        bool holds(double time) const { return start <= time && time <= stop; }
    };
    void findRow(double time);

    bool isUsed_ = false;
    std::vector<Row> rows_;
    std::size_t current_ = 0;
};

}  // namespace zhvpi

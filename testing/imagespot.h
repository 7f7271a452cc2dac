#pragma once

#include <cstddef>
#include <vector>

/// What an image adds up to, and where the middle of that is, in pixels counted from 1.
struct ImageSpot {
    explicit ImageSpot(const std::vector<std::vector<double>>& rows) {
        for (std::size_t row = 0; row < rows.size(); ++row)
            for (std::size_t column = 0; column < rows[row].size(); ++column) {
                const double value = rows[row][column];
                sum += value;
                x += value * static_cast<double>(column + 1);
                y += value * static_cast<double>(row + 1);
            }
        x /= sum;
        y /= sum;
    }
    double sum = 0, x = 0, y = 0;
};

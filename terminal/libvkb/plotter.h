/// Draws curves in panels. What is NaN isn't drawn.
#pragma once

#include <optional>
#include <string>
#include <vector>

#pragma GCC visibility push(default)
namespace vkb {

enum class Style { line, steps, points };

struct Curve {
    std::vector<float> x, y;
    std::vector<float> xError, yError;  ///< to both sides; empty: none
    Style style = Style::line;
    int colour = 1;  ///< the plot package's index
};

struct Range {
    float low, high;
};

struct Axis {
    std::string label = {};
    bool isLog = false;  ///< leaves out what isn't positive
    std::optional<Range> range =
        {};  ///< that of the curves, and a little more, where none is given
};

struct Panel {
    std::string title;
    Axis x, y;
    std::vector<Curve> curves;
};

/// Draws the panels below each other on a new page of the device, as in "plot.png/png". They share
/// the first one's x axis. Throws std::runtime_error when that fails.
void draw(const std::vector<Panel>& panels, const std::string& device);

}  // namespace vkb
#pragma GCC visibility pop

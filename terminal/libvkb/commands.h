#pragma once

#include <string>
#include <vector>

#include "plotter.h"

namespace vkb {

/// Columns to be plotted against the first one. None may be missing; NaN stands for no value.
struct Columns {
    std::vector<std::vector<float>> values;
    std::vector<bool> hasErrors;  ///< the next column holds them
};

/// How the columns are plotted. Commands change it.
class Settings {
public:
    explicit Settings(Columns columns) : columns_(std::move(columns)) {}

    /// Carries out a command. Throws std::runtime_error where it isn't one or lacks something.
    void apply(const std::string& line);
    std::vector<Panel> panels() const;

private:
    void setErrors(const std::string& line, std::size_t place);

    Columns columns_;
    Panel look_{"", {}, {}, {Curve()}};  // what all panels have, and the style of all curves
    bool hasOwnPanels_ = false;
};

}  // namespace vkb

/// How a model parameter is described: "kT keV 1.5 0.01 0 0 9 10".
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#pragma GCC visibility push(default)
namespace zirvo {

/// A value and what a fit may do with it.
struct ParameterSetting {
    double value = 0;
    double step = 0.01;  ///< not above 0: the fit leaves the parameter alone
    /// The hard and soft lowest values, the soft and hard highest. Fits stay within the soft ones.
    std::array<double, 4> limits{-1e20, -1e20, 1e20, 1e20};
};

/// Changes the numbers that a text such as "1.5,0.01,0,0,9,10" has; others stay, also between two
/// commas. Nothing when it isn't such a text, or the value isn't within the hard limits or these
/// not in order.
std::optional<ParameterSetting> changedSetting(ParameterSetting setting, std::string_view text);

struct ParameterDescription {
    std::string name, unit;
    ParameterSetting setting;
};

/// The unit may be missing, or quoted: " " is none.
std::optional<ParameterDescription> parseDescription(const std::string& text);

}  // namespace zirvo
#pragma GCC visibility pop

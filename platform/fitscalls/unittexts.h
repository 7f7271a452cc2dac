/// What texts say of units.
#pragma once

#include <optional>
#include <string_view>

namespace fitscalls {

/// False for a text that tells no unit: an empty one, "none", "N/A" or "-".
bool tellsUnit(std::string_view text);
/// What values in one unit are multiplied by to be in the other; nothing for units of different
/// kinds. A unit that is empty or can't be read counts as the wanted one. Counts, photons and
/// channels don't matter: "cm**2 count/photon" is an area.
std::optional<double> unitFactor(std::string_view given, std::string_view wanted);

struct UnitComparison {
    bool isReadable;
    std::optional<double> factor;  ///< as unitFactor returns it
};
UnitComparison compareUnits(std::string_view given, std::string_view wanted);

/// The unit alone of a text such as "s (TT)", "s since 2014.0", "BJD - 2457000, days", "MJD-40000"
/// or "[s]"; empty where it tells none.
std::string_view withoutRemarks(std::string_view unit);

}  // namespace fitscalls

/// What plots have along their x axis: channels, energies or wavelengths.
#pragma once

#include <map>
#include <string>

#pragma GCC visibility push(default)
namespace zirvo {

struct NoCaseOrder {
    bool operator()(const std::string& a, const std::string& b) const;
};
using UnitTable = std::map<std::string, double, NoCaseOrder>;

extern const UnitTable energyUnits;      ///< how many of them 1 keV has
extern const UnitTable wavelengthUnits;  ///< the length of a photon of 1 keV

/// Null unless the table has a unit that begins so, and none that stands between.
const UnitTable::value_type* findUnit(const UnitTable& table, const std::string& beginning);

struct PlotAxis {
    enum class Kind { channel, energy, wavelength };
    Kind kind = Kind::channel;
    std::string unit = "channel";
    double factor = 1;

    /// A photon's place.
    double place(double keV) const { return kind == Kind::energy ? keV * factor : factor / keV; }
};

}  // namespace zirvo
#pragma GCC visibility pop

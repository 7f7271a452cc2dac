/*
 * Converts between keV and the units that a plot's x axis can have, and finds a unit by the first
 * letters of its name, whatever their case.
 */
#include "plotaxis.h"

#include <algorithm>
#include <cctype>

#include "text/text.h"

namespace zirvo {
namespace {

constexpr double hertzPerKeV = 2.417989242084918e17;
// Divided by an energy it gives the wavelength: 12.398 angstrom at 1 keV, 6.199 at 2 keV.
constexpr double metres = 1.2398419843320026e-9;  // times keV

bool isLess(unsigned char a, unsigned char b) { return std::tolower(a) < std::tolower(b); }

}  // namespace

bool NoCaseOrder::operator()(const std::string& a, const std::string& b) const {
    return std::ranges::lexicographical_compare(a, b, isLess);
}

const UnitTable energyUnits = {
    {"eV", 1e3}, {"keV", 1}, {"MeV", 1e-3}, {"GeV", 1e-6}, {"Hz", hertzPerKeV}};
const UnitTable wavelengthUnits = {{"angstrom", metres * 1e10},
                                   {"cm", metres * 100},
                                   {"micron", metres * 1e6},
                                   {"nm", metres * 1e9}};

const UnitTable::value_type* findUnit(const UnitTable& table, const std::string& beginning) {
    // A beginning sorts before the longer words that share it, so if this entry doesn't match,
    // none does.
    const auto found = table.lower_bound(beginning);
    const bool isIt = found != table.end() &&
                      text::isEqualNoCase(found->first.substr(0, beginning.size()), beginning);
    return isIt ? &*found : nullptr;
}

}  // namespace zirvo

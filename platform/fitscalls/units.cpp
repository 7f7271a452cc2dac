#include <algorithm>
#include <cctype>
#include <cstring>
#include <numbers>
#include <sstream>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"
#include "details.h"
#include "text/text.h"

namespace fitscalls {
namespace {

struct Unit {
    std::string_view kind;
    double size;  ///< in the smallest one of its kind, so that factors are exact
    std::initializer_list<std::string_view> names;  ///< as plainName has them
};

constexpr double arcsecondsPerRadian = 180 * 3600 / std::numbers::pi;

const Unit units[] = {
    {"energy", 1, {"ev", "electronvolt", "electronvolts"}},
    {"energy", 1e3, {"kev", "kiloelectronvolt", "kiloelectronvolts"}},
    {"energy", 1e6, {"mev", "megaelectronvolt", "megaelectronvolts"}},
    {"time", 1, {"us", "usec", "usecs", "microsecond", "microseconds"}},
    {"time", 1e3, {"ms", "msec", "msecs", "millisecond", "milliseconds"}},
    {"time", 1e6, {"s", "sec", "secs", "second", "seconds"}},
    {"time", 60e6, {"min", "mins", "minute", "minutes"}},
    {"time", 3600e6, {"h", "hr", "hrs", "hour", "hours"}},
    {"time", 86400e6, {"d", "day", "days"}},
    {"angle", 1, {"arcsec", "arcsecs", "arcsecond", "arcseconds", "asec"}},
    {"angle", 60, {"arcmin", "arcmins", "arcminute", "arcminutes", "amin"}},
    {"angle", 3600, {"deg", "degs", "degree", "degrees"}},
    {"angle", arcsecondsPerRadian, {"rad", "rads", "radian", "radians"}},
    {"length", 1, {"um", "micron", "microns", "micrometer", "micrometers", "micrometre"}},
    {"length", 1e3, {"mm", "millimeter", "millimeters", "millimetre", "millimetres"}},
    {"length", 1e4, {"cm", "centimeter", "centimeters", "centimetre", "centimetres"}},
    {"length", 1e6, {"m", "meter", "meters", "metre", "metres"}},
    {"length", 1e9, {"km", "kilometer", "kilometers", "kilometre", "kilometres"}},
    {"area", 1, {"mm2", "mmmm", "sqmm"}},
    {"area", 1e2, {"cm2", "cmcm", "sqcm", "cmsq"}},
    {"area", 1e6, {"m2", "sqm"}},
    {"speed", 1, {"m/s", "m/sec", "ms-1"}},
    {"speed", 1e3, {"km/s", "km/sec", "kms-1", "kmsec-1"}},
};

/// A column of several numbers may tell the unit of each, as in "deg, deg, deg". Here it stands
/// once.
std::string singleUnit(std::string unit) {
    std::ranges::replace(unit, ',', ' ');
    std::istringstream words(unit);
    std::string first, word;
    words >> first;
    bool isRepeated = false;
    while (words >> word) {
        if (word != first) return unit;
        isRepeated = true;
    }
    return isRepeated ? first : unit;
}

/// In small letters, without a remark, as in "s (TT)", blanks and what powers and products may be
/// written with, as in "cm**2", "cm^{2}", "km.s-1".
std::string plainName(std::string_view unit) {
    std::string name;
    for (const unsigned char letter : singleUnit(std::string(unit.substr(0, unit.find(" (")))))
        if (!std::isspace(letter) && !std::strchr("*^+(){}.", letter))
            name += static_cast<char>(std::tolower(letter));
    // Areas for photons are areas.
    for (const std::string_view ending :
         {"count/photon", "counts/photon", "ct/ph", "cts/ph", "ct/photon", "cts/photon"})
        if (name.ends_with(ending)) return name.substr(0, name.size() - ending.size());
    return name;
}

const Unit* findUnit(const std::string& name) {
    const auto* found = std::ranges::find_if(units, [&](const Unit& unit) {
        return std::ranges::find(unit.names, name) != unit.names.end();
    });
    return found == std::end(units) ? nullptr : found;
}

[[noreturn]] void refuseUnit(fitsfile* table, const std::string& column, const std::string& wanted,
                             const std::string& given) {
    throw std::runtime_error(cfitsiostate::fileName(table) + (": " + column) + " must be in " +
                             wanted + ", not " + given);
}

}  // namespace

std::optional<double> unitFactor(std::string_view given, std::string_view wanted) {
    const std::string one = plainName(given), other = plainName(wanted);
    if (one.empty() || one == other) return 1;
    const Unit *from = findUnit(one), *to = findUnit(other);
    if (!from || !to || from->kind != to->kind) return std::nullopt;
    return from->size / to->size;
}

std::string columnUnit(fitsfile* table, int column, std::string_view wanted) {
    const auto own = readKey<std::string>(table, "TUNIT" + std::to_string(column));
    if (own && !text::trimmed(*own).empty()) return *own;
    const Unit* unit = findUnit(plainName(wanted));
    if (!unit || unit->kind != "time") return "";
    return readKey<std::string>(table, "TIMEUNIT").value_or("");
}

void convertColumns(fitsfile* table, std::initializer_list<const char*> names, const char* unit) {
    for (const char* name : names) {
        const int column = findColumn(table, name);
        if (column == 0) continue;
        const std::string given = columnUnit(table, column, unit), number = std::to_string(column);
        const auto factor = unitFactor(given, unit);
        if (!factor) refuseUnit(table, name, unit, given);
        const double scale = readKey<double>(table, "TSCAL" + number).value_or(1),
                     zero = readKey<double>(table, "TZERO" + number).value_or(0);
        int status = 0;
        fits_set_tscale(table, column, scale * *factor, zero * *factor, &status);
    }
}

void requireUnit(fitsfile* table, std::initializer_list<const char*> names, const char* unit) {
    for (const char* name : names)
        if (const int column = findColumn(table, name)) {
            const std::string given = columnUnit(table, column, unit);
            if (unitFactor(given, unit) != 1) refuseUnit(table, name, unit, given);
        }
}

}  // namespace fitscalls

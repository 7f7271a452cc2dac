#include "unittexts.h"

#include <wcsunits.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <charconv>
#include <cmath>
#include <cstring>
#include <functional>
#include <initializer_list>
#include <numbers>
#include <sstream>
#include <string>
#include <vector>

#include "text/text.h"

namespace fitscalls {
namespace {

struct Unit {
    std::string_view kind;
    double size;  ///< in the smallest one of its kind, so that factors are exact
    const char* standard;
    std::initializer_list<std::string_view> names;  ///< others, as withoutSigns has them
};

constexpr double arcsecondsPerRadian = 180 * 3600 / std::numbers::pi;
constexpr double electronvoltsPerErg = 1e-7 / 1.602176634e-19;

/// In any case of letters, where the standard takes S for siemens and H for henry. Where only the
/// case tells two units apart, as in "ms" and "Ms", the first one has the texts in one case.
const Unit units[] = {
    {"energy", 1, "eV", {"electronvolt", "electronvolts"}},
    {"energy", 1e3, "keV", {"kiloelectronvolt", "kiloelectronvolts"}},
    {"energy", 1e6, "MeV", {"megaelectronvolt", "megaelectronvolts"}},
    {"energy", 1e-3, "meV", {}},
    {"energy", 1e9, "GeV", {"gigaelectronvolt", "gigaelectronvolts"}},
    {"energy", electronvoltsPerErg, "erg", {"ergs"}},
    {"time", 1, "ns", {"nsec", "nsecs", "nanosecond", "nanoseconds"}},
    {"time", 1e3, "us", {"usec", "usecs", "microsecond", "microseconds"}},
    {"time", 1e6, "ms", {"msec", "msecs", "millisecond", "milliseconds"}},
    {"time", 1e9, "s", {"sec", "secs", "second", "seconds"}},
    {"time", 60e9, "min", {"mins", "minute", "minutes"}},
    {"time", 1e12, "ks", {"ksec", "ksecs", "kilosecond", "kiloseconds"}},
    {"time", 1e15, "Ms", {"Msec", "Msecs", "megasecond", "megaseconds"}},
    {"time", 3600e9, "h", {"hr", "hrs", "hour", "hours"}},
    {"time", 86400e9, "d", {"day", "days", "mjd", "jd", "tjd", "hjd", "bjd"}},
    {"angle", 1, "arcsec", {"arcsecs", "arcsecond", "arcseconds", "asec", "\""}},
    {"angle", 60, "arcmin", {"arcmins", "arcminute", "arcminutes", "amin", "'"}},
    {"angle", 3600, "deg", {"degs", "degree", "degrees"}},
    {"angle", arcsecondsPerRadian, "rad", {"rads", "radian", "radians"}},
    {"length", 1e-4, "Angstrom", {"angstroms", "ang", "a"}},
    {"length", 1, "um", {"micron", "microns", "micrometer", "micrometers", "micrometre"}},
    {"length", 1e3, "mm", {"millimeter", "millimeters", "millimetre", "millimetres"}},
    {"length", 1e4, "cm", {"centimeter", "centimeters", "centimetre", "centimetres"}},
    {"length", 1e6, "m", {"meter", "meters", "metre", "metres"}},
    {"length", 1e9, "km", {"kilometer", "kilometers", "kilometre", "kilometres"}},
    {"length", 1e12, "Mm", {"megameter", "megameters", "megametre", "megametres"}},
    {"speed", 1, "m/s", {"ms-1"}},  // the standard's 1/ms
    {"speed", 1e3, "km/s", {"kms-1"}},
    {"area", 1, "mm2", {"mmmm", "sqmm"}},
    {"area", 1e2, "cm2", {"cmcm", "sqcm", "cmsq"}},
    {"area", 1e6, "m2", {"sqm"}},
    {"area", 1e18, "Mm2", {}},
    {"number", 1, "count", {"counts", "cts", "atom", "atoms"}},
    {"number", 1, "photon", {"photons"}},
    {"number", 1, "chan", {"channel", "channels"}},
    {"number", 1, "adu", {}},
};

/// Remarks behind a unit, as in "s(TT)" and "deg J2000".
constexpr std::string_view systems[] = {"TT",  "TDT", "TDB",  "TAI",     "UTC",  "UT1",     "UT",
                                        "TCG", "TCB", "GPS",  "MET",     "ET",   "J2000.0", "J2000",
                                        "FK5", "FK4", "ICRS", "B1950.0", "B1950"};

/// Without blanks and what powers and products may be written with, as in "cm**2", "cm^{2}",
/// "sec.".
std::string withoutSigns(std::string_view unit) {
    std::string name;
    for (const char letter : unit)
        if (!std::isspace(static_cast<unsigned char>(letter)) && !std::strchr("*^+(){}.", letter))
            name += letter;
    return name;
}

const Unit* findUnit(std::string_view given) {
    const std::string name = withoutSigns(given);
    const auto find = [&](const auto& isSame) -> const Unit* {
        for (const Unit& unit : units)
            if (isSame(unit.standard, name) ||
                std::ranges::any_of(unit.names, [&](auto other) { return isSame(other, name); }))
                return &unit;
        return nullptr;
    };
    const Unit* exact = find(std::equal_to<std::string_view>());
    return exact ? exact : find(text::isEqualNoCase);
}

/// A column of several numbers may tell the unit of each, as in "deg, deg, deg" or "deg deg",
/// and a date its unit twice, as in "MJD days".
std::vector<std::string> listed(std::string_view unit) {
    std::vector<std::string> parts(1);
    for (const char letter : unit)
        if (letter == ',' || letter == ';')
            parts.emplace_back();
        else
            parts.back() += letter;
    std::istringstream words(parts.front());
    std::string first, word;
    words >> first;
    while (words >> word)
        if (word != first && (!findUnit(word) || findUnit(word) != findUnit(first))) return parts;
    parts.front() = first;
    return parts;
}

std::string_view upTo(std::string_view text, std::string_view end) {
    return text.substr(0, text::findNoCase(text, end));
}

/// Without the name of a time system or a sky frame at its end.
std::string_view withoutSystem(std::string_view unit) {
    constexpr std::string_view before = " ,;_-([", behind = " )]";
    const std::string_view text = unit.substr(0, unit.find_last_not_of(behind) + 1);
    for (const std::string_view name : systems) {
        if (text.size() < name.size()) continue;
        const std::string_view rest = text.substr(0, text.size() - name.size());
        if (!text::isEqualNoCase(text.substr(rest.size()), name)) continue;
        const std::string_view own = rest.substr(0, rest.find_last_not_of(before) + 1);
        if (own.size() < rest.size() || own.empty()) return own;
        // As in "sTDB", but neither "DET" nor "watt".
        if (text.ends_with(name) && std::islower(static_cast<unsigned char>(own.back())) &&
            findUnit(own))
            return own;
    }
    return unit;
}

/// The same product, with the standard names of the units that we know.
std::string inStandardNames(std::string_view unit) {
    const auto isLetter = [](unsigned char c) { return std::isalpha(c) != 0; };
    std::string standard;
    for (auto at = unit.begin(); at != unit.end();) {
        const auto end = std::find_if_not(at, unit.end(), isLetter);
        const std::string_view name(at, end);
        const Unit* known = findUnit(name);
        // "1E18" is 10**18 there.
        const bool isPower = standard.ends_with('1') && text::isEqualNoCase(name, "E");
        standard += isPower ? "0**" : known ? known->standard : name;
        at = std::find_if(end, unit.end(), isLetter);
        standard.append(end, at);
    }
    std::ranges::replace(standard, '{', '(');
    std::ranges::replace(standard, '}', ')');
    return standard;
}

/// What a unit measures, with its size in the standard's own units.
struct Measure {
    std::array<double, WCSUNITS_NTYPE> powers{};
    int function = 0;  ///< a logarithm, for one
    double size = 1;
};

/// The library never returns from some texts with other letters.
bool isAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char letter) { return letter >= ' ' && letter <= '~'; });
}

std::optional<Measure> parse(std::string_view unit) {
    if (!isAscii(unit)) return std::nullopt;
    // Longer than keywords are, and than the library's own texts.
    constexpr std::size_t longest = 68, room = 256;
    const std::string standard = inStandardNames(unit);
    if (standard.size() > longest) return std::nullopt;
    std::array<char, room> text{};
    std::ranges::copy(standard, text.begin());
    constexpr int parserError = 9;
    if (wcsutrn(0, text.data()) == parserError) return std::nullopt;
    Measure measure;
    if (wcsulexe(text.data(), &measure.function, &measure.size, measure.powers.data(), nullptr))
        return std::nullopt;
    // Areas for photons are areas, and energies for channels energies.
    measure.powers[WCSUNITS_COUNT] = measure.powers[WCSUNITS_BIN] = 0;
    return measure;
}

UnitComparison compareNames(std::string_view given, std::string_view wanted) {
    if (given.empty() || withoutSigns(given) == withoutSigns(wanted)) return {true, 1};
    const Unit *from = findUnit(given), *to = findUnit(wanted);
    if (from && to && from->kind == to->kind) return {true, from->size / to->size};
    const auto one = parse(given), other = parse(wanted);
    if (!one || !other) return {text::isEqualNoCase(withoutSigns(given), withoutSigns(wanted)), 1};
    const bool isSameKind = one->powers == other->powers && one->function == other->function;
    return {true, isSameKind ? std::optional(one->size / other->size) : std::nullopt};
}

/// Takes the number off that a unit begins with, as in "0.01 keV" or "1E18/cm**2", and returns it.
/// Powers, as in "10**3 s", are left to the library.
double takeNumber(std::string_view& unit) {
    double number = 1;
    const char* const end = unit.data() + unit.size();
    if (unit.empty() || !(std::isdigit(static_cast<unsigned char>(unit[0])) || unit[0] == '.'))
        return 1;
    const auto [last, error] = std::from_chars(unit.data(), end, number);
    const std::string_view rest = text::trimmed({last, end});
    const bool isUnit = rest.starts_with('/') ||
                        (!rest.empty() && std::isalpha(static_cast<unsigned char>(rest[0])));
    if (error != std::errc() || !isUnit) return 1;
    unit = rest;
    return number;
}

UnitComparison compareOne(std::string_view given, std::string_view wanted) {
    const double number = takeNumber(given), divisor = takeNumber(wanted);
    UnitComparison names = compareNames(given, wanted);
    if (!names.isReadable || !names.factor) return names;
    const double factor = *names.factor * number / divisor;
    if (!std::isfinite(factor) || factor <= 0) return {false, 1};
    return {true, factor};
}

}  // namespace

bool tellsUnit(std::string_view text) {
    text = text::trimmed(text);
    return !text.empty() && text != "-" && !text::isNone(text) && !text::isEqualNoCase(text, "N/A");
}

std::string_view withoutRemarks(std::string_view unit) {
    for (const std::string_view remark : {" (", " [", " since ", " - "}) unit = upTo(unit, remark);
    // The date may be in brackets behind the unit, as in "days(MJD)". Alone, it is the unit.
    if (const auto bracket = unit.find_first_of("([", 1);
        bracket != unit.npos && text::findNoCase(unit.substr(bracket + 1), "JD") <= 1)
        unit = unit.substr(0, bracket);
    if (const auto date = text::findNoCase(unit, "JD-"); date != unit.npos)
        unit = unit.substr(0, date + 2);
    unit = text::trimmed(unit);
    for (const std::string_view pair : {"()", "[]"})
        if (unit.starts_with(pair[0]) && unit.find_first_of(pair, 1) == unit.size() - 1)
            unit = text::trimmed(unit.substr(1, unit.size() - 2));
    unit = withoutSystem(unit);
    return tellsUnit(unit) ? unit : "";
}

UnitComparison compareUnits(std::string_view given, std::string_view wanted) {
    wanted = withoutRemarks(wanted);  // it may be another column's
    std::optional<UnitComparison> all;
    for (const std::string& part : listed(withoutRemarks(given))) {
        const UnitComparison one = compareOne(withoutRemarks(part), wanted);
        if (!one.isReadable || !one.factor) return one;
        if (all && all->factor != one.factor) return {true, std::nullopt};
        all = one;
    }
    return *all;
}

std::optional<double> unitFactor(std::string_view given, std::string_view wanted) {
    return compareUnits(given, wanted).factor;
}

}  // namespace fitscalls

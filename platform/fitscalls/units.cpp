/*
 * Works out what a table column's numbers are multiplied by to be in a wanted unit, then applies
 * or checks that factor. The unit comes from the column's TUNIT or, for times without a readable
 * one, from TIMEUNIT. One of another kind ends in an exception; an unreadable one brings a warning
 * and counts as the wanted unit.
 */
#include <cmath>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"
#include "details.h"
#include "libvuq_2.9/parameters.h"
#include "unittexts.h"

namespace fitscalls {
namespace {

void warnOfUnit(const std::string& place, std::string_view given, std::string_view taken) {
    vuq::warnOnce(place + " has a unit that can't be read, " + std::string(given) +
                  "; its numbers are taken to be in " + std::string(taken));
}

[[noreturn]] void refuseUnit(const std::string& place, std::string_view wanted,
                             std::string_view given) {
    throw std::runtime_error(place + " must be in " + std::string(wanted) + ", not " +
                             std::string(given));
}

std::string placeOf(fitsfile* table, const std::string& column) {
    return cfitsiostate::fileName(table) + (": " + column);
}

std::string ownUnit(fitsfile* table, const char* name) {
    const std::string number = std::to_string(findColumn(table, name));
    return readKey<std::string>(table, "TUNIT" + number).value_or("");
}

/// Whether a text tells a unit that can be read.
bool isUnderstood(std::string_view text, std::string_view wanted) {
    // An empty text compares as readable, so without the first test a column with no unit would
    // never get to TIMEUNIT.
    return !withoutRemarks(text).empty() && compareUnits(text, wanted).isReadable;
}

}  // namespace

double requireFactor(const std::string& place, std::string_view given, std::string_view wanted) {
    const auto [isReadable, factor] = compareUnits(given, wanted);
    // Unreadable units have the factor 1 and pass; keV for s is readable but has none, and throws.
    if (!isReadable) warnOfUnit(place, given, wanted);
    if (!factor) refuseUnit(place, wanted, given);
    return *factor;
}

std::string columnUnit(fitsfile* table, const char* name, std::string_view wanted) {
    const std::string own = ownUnit(table, name);
    const bool isTime = compareUnits(wanted, "s").factor.has_value();
    // A readable unit of the wrong kind stays too, so that requireFactor refuses it.
    if (!isTime || isUnderstood(own, wanted)) return own;
    const auto common = readKey<std::string>(table, "TIMEUNIT").value_or("");
    return withoutRemarks(own).empty() || isUnderstood(common, wanted) ? common : own;
}

double columnFactor(fitsfile* table, const char* name, const char* unit) {
    const std::string place = placeOf(table, name), own = ownUnit(table, name),
                      taken = columnUnit(table, name, unit);
    // An unreadable unit gave way to TIMEUNIT; had it been kept, requireFactor would warn.
    if (taken != own && !withoutRemarks(own).empty()) warnOfUnit(place, own, taken);
    return requireFactor(place, taken, unit);
}

void convertColumns(fitsfile* table, std::initializer_list<const char*> names, const char* unit) {
    for (const char* name : names) {
        const int column = findColumn(table, name);
        if (column == 0) continue;
        const double factor = columnFactor(table, name, unit);
        const std::string number = std::to_string(column);
        const double scale = readKey<double>(table, "TSCAL" + number).value_or(1),
                     zero = readKey<double>(table, "TZERO" + number).value_or(0);
        int status = 0;
        // Values are TZERO + TSCAL * stored, so both take the factor: from ms to s, 1 and 5000
        // become 0.001 and 5. The keywords stay as they are, so a second call doesn't multiply
        // twice.
        fits_set_tscale(table, column, scale * factor, zero * factor, &status);
    }
}

void requireUnit(fitsfile* table, std::initializer_list<const char*> names, const char* unit) {
    constexpr double rounding = 1e-9;
    for (const char* name : names)
        if (findColumn(table, name) && std::abs(columnFactor(table, name, unit) - 1) > rounding)
            refuseUnit(placeOf(table, name), unit, columnUnit(table, name, unit));
}

}  // namespace fitscalls

/*
 * Turns the text parameters that describe an orbit file into an open file. The form decides how
 * many column names are needed, the names are split to that number, and both go to openGenOrbFile.
 * Bad input ends in fail with a message, so callers get an orbit that isn't null.
 */
#include "orbitchoice.h"

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/itemlist.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace satellitevelocity {
namespace {

std::vector<std::string> parseNames(const std::string& value, size_t count) {
    // A single name is taken whole, even with a comma in it.
    if (count == 1) return {value};
    int status = 0;
    // "VX,VY" for three components gives two names, so number 3 is reported. Surplus names are cut
    // off by resize below.
    std::vector<std::string> names = zwutils::itemsOf(value, ',', status);
    if (names.size() < count)
        fail("Column name number " + std::to_string(names.size() + 1) + " cannot be found");
    names.resize(count);
    for (size_t i = 0; i < count; ++i)
        logInfo(3) << "Orbit column name " << i + 1 << " parsed: " << names[i] << std::endl;
    return names;
}

}  // namespace

OrbitColumns parseOrbitColumns(const std::string& form, const std::string& names) {
    const struct {
        const char* name;
        int code;
        size_t count;
    } forms[] = {{"COMPONENTS", ORBIT_VELOCITY_COMPONENTS, 3},
                 {"VECTOR", ORBIT_VELOCITY_VECTOR, 1},
                 {"KEPLERIAN", ORBIT_KEPLERIAN, 6}};
    for (const auto& [name, code, count] : forms)
        if (text::isEqualNoCase(form, name)) return {code, parseNames(names, count)};
    fail("Invalid value of orbform: " + form);
}

OrbitPtr openOrbit(const std::string& name, const std::string& extension,
                   const OrbitColumns& columns) {
    // These pointers refer to the strings in columns, which outlive the call.
    std::vector<const char*> names;
    for (const std::string& column : columns.names) names.push_back(column.c_str());
    OrbitPtr orbit(openGenOrbFile(name.c_str(), extension.c_str(), names.data(), columns.form, 1),
                   &closeGenOrbFile);
    if (!orbit) fail("Orbit file " + name + " could not be opened.");
    return orbit;
}

OrbitPtr openRequiredOrbit(const std::string& name, const std::string& extension,
                           const std::string& form, const std::string& columns) {
    if (text::isNone(name))
        fail("Orbital aberration correction requested but no orbit file specified.");
    return openOrbit(name, extension, parseOrbitColumns(form, columns));
}

}  // namespace satellitevelocity

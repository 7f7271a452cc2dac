#include "definitionfile.h"

#include "report.h"
#include "vuq.h"
#include "zwutils.h"

namespace {

std::string queryDatabase(const std::string& telescope, const std::string& instrument) {
    const char* const any = "-";
    logInfo(2) << "Querying QUIRN for the TelDef file of " << telescope << " " << instrument
               << std::endl;
    std::string name(1025, '\0');
    char* names[] = {name.data()};
    int returned = 0, found = 0, status = 0;
    ZWgtcalf(telescope.c_str(), instrument.c_str(), any, any, "TELDEF", any, any, any, any, any, 1,
             static_cast<int>(name.size()), names, nullptr, nullptr, &returned, &found, &status);
    if (status != 0)
        fail("Could not get TelDef file from QUIRN; ZWgtcalf status = " + std::to_string(status));
    if (returned == 0) fail("No TelDef file found.");
    return name.c_str();
}

}  // namespace

std::string resolveDefinition(const std::string& value, const std::string& telescope,
                              const std::string& instrument) {
    if (!isNamed(value, "QUIRN")) return value;
    const std::string name = queryDatabase(telescope, instrument);
    logInfo(2) << "TelDef file = " << name << std::endl;
    if (vuq_trad_set_string("teldeffile", name.c_str()) != 0)
        fail("Unable to set teldeffile parameter to actual filename.");
    return name;
}

DefinitionPtr readDefinition(const std::string& name) {
    TELDEF2* teldef = nullptr;
    readTelDef2(name.c_str(), &teldef);
    return {teldef, &destroyTelDef2};
}

int findSystem(const TELDEF2& teldef, const std::string& name) {
    if (isNamed(name, "LOWEST")) return 0;
    if (isNamed(name, "HIGHEST")) return static_cast<int>(teldef.systems.size()) - 1;
    return getCoordSystemNumberFromName(&teldef, name.c_str());
}

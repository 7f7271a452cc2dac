/*
 * Gets from a tool's parameters to a loaded telescope definition and its systems.
 * resolveDefinition yields the file name, readDefinition loads that file into an owning pointer,
 * and findSystem and validNames then work on the result.
 */
#include "definitionfile.h"

#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "parametervalues/calibrationparameter.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace coordchain {

std::string resolveDefinition(const std::string& value, const std::string& telescope,
                              const std::string& instrument) {
    if (!text::isEqualNoCase(value, "QUIRN")) return value;
    logInfo(2) << "Querying QUIRN for the TelDef file of " << telescope << " " << instrument
               << std::endl;
    const std::string name = parametervalues::queryCalibrationFile({.fileType = "TelDef",
                                                                    .instrument = instrument,
                                                                    .codeName = "TELDEF",
                                                                    .telescope = telescope});
    logInfo(2) << "TelDef file = " << name << std::endl;
    // Stores the name that was found in the parameter, in place of QUIRN.
    vuq::set("teldeffile", name);
    return name;
}

DefinitionPtr readDefinition(const std::string& name) {
    // Starts as null, so that a read that sets nothing gives an empty pointer, for which the
    // deleter isn't called.
    TELDEF2* teldef = nullptr;
    readTelDef2(name.c_str(), &teldef);
    return {teldef, &destroyTelDef2};
}

int findSystem(const TELDEF2& teldef, const std::string& name) {
    // Both words are tested before the systems' names and win over a system called the same. With
    // 5 systems, HIGHEST is 4.
    if (text::isEqualNoCase(name, "LOWEST")) return 0;
    if (text::isEqualNoCase(name, "HIGHEST")) return static_cast<int>(teldef.systems.size()) - 1;
    return getCoordSystemNumberFromName(&teldef, name.c_str());
}

std::string validNames(const TELDEF2& teldef) {
    std::string text = "Valid coordinate system names for " + teldef.mission + " " +
                       teldef.instrument + ": LOWEST HIGHEST";
    for (const COORDDEF& system : teldef.systems) text += " " + system.name;
    return text;
}

}  // namespace coordchain

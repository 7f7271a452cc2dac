/*
 * Finds, reads and checks telescope definitions for the tools of this namespace. A parameter's
 * value is first resolved to a file name, which can then be read into an owning pointer, and a
 * separate check compares instrument names and only warns.
 */
#include "definitions.h"

#include "libqorlog_1.0/report.h"
#include "parametervalues/calibrationparameter.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logWarning;

namespace opticalbench {

std::string resolveDefinition(const std::string& parameter, const std::string& value,
                              const std::string& instrument) {
    return parametervalues::resolveParameter(
        parameter, value, {.fileType = "TelDef", .instrument = instrument, .codeName = "TELDEF"});
}

CoordinateDefinition readCoordinateDefinition(const std::string& file,
                                              const std::string& shownName) {
    TELDEF2* definition = nullptr;
    if (readTelDef2(file.c_str(), &definition) != 0)
        fail("Cannot read JVD TelDef file " + shownName + ".");
    // The reader hands over a raw pointer; from here the result owns it and destroys it through
    // destroyTelDef2, even if a later step throws.
    CoordinateDefinition result(definition);
    if (qorlog::get_debug()) printTelDef2(definition, stderr);
    return result;
}

void warnOfOtherInstrument(const std::string& instrument, const std::string& expected,
                           const std::string& place) {
    if (text::isEqualNoCase(instrument, expected)) return;
    logWarning(1) << "INSTRUME = '" << instrument << "' in " << place
                  << ", but this file was expected to have data from " << expected << "."
                  << std::endl;
}

}  // namespace opticalbench

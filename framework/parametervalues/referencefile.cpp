#include "referencefile.h"

#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "text/text.h"
#include "zwutils.h"

std::string findReferenceFile(const std::string& value, const std::string& name) {
    if (!text::isEqualNoCase(value, "REFDATA")) return value;
    const char* const folder = std::getenv("ZEMP_DATA");
    if (!folder) fail("Use of REFDATA requires ZEMP_DATA environment variable");
    return std::string(folder) + "/" + name;
}

std::string queryCalibrationFile(const std::string& kind, const std::string& telescope,
                                 const std::string& instrument, const std::string& codeName) {
    const char* const any = "-";
    std::string name(1025, '\0');
    char* names[] = {name.data()};
    int returned = 0, found = 0, status = 0;
    ZWgtcalf(telescope.c_str(), instrument.c_str(), any, any, codeName.c_str(), any, any, any, any,
             any, 1, static_cast<int>(name.size()), names, nullptr, nullptr, &returned, &found,
             &status);
    if (status != 0)
        fail("Could not get " + kind +
             " file from QUIRN; ZWgtcalf status = " + std::to_string(status));
    if (returned == 0) fail("No " + kind + " file found.");
    return name.c_str();
}

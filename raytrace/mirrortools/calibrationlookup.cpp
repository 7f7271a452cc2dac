#include "calibrationlookup.h"

#include <array>
#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "text/text.h"
#include "vuq.h"
#include "zwutils.h"

namespace {

using Place = std::source_location;

struct Start {
    std::string date, time;
};

void checkEnvironment(const Place& caller) {
    const std::string names[] = {"QUIRN", "QUIRNCONFIG", "QUIRNALIAS"};
    for (const std::string& name : names)
        if (!std::getenv(name.c_str()))
            fail("$" + name + " environment variable not defined", caller);
    for (const std::string& name : names)
        logInfo(3, caller) << "$" << name << "=" << std::getenv(name.c_str()) << std::endl;
}

Start startFrom(const std::string& datetime, const Place& caller) {
    if (text::isEqualNoCase(datetime, "now")) return {"now", "now"};
    if (datetime.empty() || datetime == "-") return {"-", "-"};
    if (datetime.size() == 10) return {datetime, "-"};
    if (datetime.size() > 10 && datetime.find('T') != datetime.npos)
        return {datetime.substr(0, 10), datetime.substr(11, 8)};
    fail("The datetime parameter (" + datetime +
             ") for the QUIRN search must be in a valid format (either 'now', '-', '', "
             "'yyyy-mm-dd', or 'yyyy-mm-ddThh::mm:ss')",
         caller);
}

}  // namespace

std::string resolve(const std::string& filename, const std::string& filetype,
                    const std::string& instrument, const std::string& detnam,
                    const std::string& codename, const std::string& datetime,
                    const std::string& expression, const std::string& telescope) {
    if (!text::isEqualNoCase(filename, "QUIRN")) return filename;
    const Place here = Place::current();
    logInfo(2) << "Searching QUIRN for " << filetype << " file" << std::endl;
    checkEnvironment(here);
    const Start start = startFrom(datetime, here);
    for (const std::string& line :
         {std::string("Querying QUIRN with these parameters: "), "   TELESCOPE:  " + telescope,
          "   INSTRUMENT: " + instrument, "   DETNAM:     " + detnam,
          std::string("   FILTER:     -"), "   CODENAME:   " + codename,
          "   START DATE: " + start.date, "   START TIME: " + start.time,
          std::string("   STOP DATE:  -"), std::string("   STOP TIME:  -"),
          "   EXPRESSION: " + expression})
        logInfo(2, here) << line << std::endl;

    std::array<char, 256> name{};
    std::array<char, 20> online{};
    char *names[] = {name.data()}, *onlines[] = {online.data()};
    long extension = 0;
    int returned = 0, found = 0, status = 0;
    ZWgtcalf(telescope.c_str(), instrument.c_str(), detnam.c_str(), "-", codename.c_str(),
             start.date.c_str(), start.time.c_str(), "-", "-", expression.c_str(), 1, name.size(),
             names, &extension, onlines, &returned, &found, &status);
    if (status != 0)
        fail("Could not get " + filetype +
             " file from QUIRN; ZWgtcalf status: " + std::to_string(status));
    if (found == 0) fail("No " + filetype + " file found in QUIRN");
    const std::string file = std::string(name.data()) + "[" + std::to_string(extension) + "]";
    logInfo(2) << "QUIRN " << filetype << " file: " << file << std::endl;
    return file;
}

std::string resolveLogged(const std::string& parameter, const std::string& value,
                          const CalibrationQuery& query) {
    const std::string file = resolve(value, query.fileType, query.instrument, query.detector,
                                     query.codeName, query.date, query.expression, query.telescope);
    vuq_trad_set_string(parameter.c_str(), file.c_str());
    return file;
}

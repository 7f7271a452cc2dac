/*
 * Turns the value of a file parameter into a file name, and asks the calibration database only
 * when the value is QUIRN. For such a query the environment is checked first, then the date is
 * brought into one form, the query is logged and the search runs. The first match is taken and
 * written back to the parameter; a failure on the way throws before that, so the parameter keeps
 * its old value.
 */
#include "calibrationlookup.h"

#include <cstdlib>

#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace mirrortools {
namespace {

using calibration::Query;
using Place = std::source_location;

void checkEnvironment(const Place& caller) {
    const std::string names[] = {"QUIRN", "QUIRNCONFIG", "QUIRNALIAS"};
    // All three are checked before the first is logged, so the loop below never streams a null
    // pointer.
    for (const std::string& name : names)
        if (!std::getenv(name.c_str()))
            fail("$" + name + " environment variable not defined", caller);
    for (const std::string& name : names)
        logInfo(3, caller) << "$" << name << "=" << std::getenv(name.c_str()) << std::endl;
}

/// "now", "-", a day, or a day and time in whole seconds.
std::string checkedDate(const std::string& date, const Place& caller) {
    // The lower-case form matters, because logQuery compares with "now" exactly.
    if (text::isEqualNoCase(date, "now")) return "now";
    if (date.empty() || date == "-") return "-";
    // Day, T and whole seconds take 19 characters, so a time such as 04:05:06.789 loses its
    // fraction.
    if (date.size() == 10 || date.find('T') == 10) return date.substr(0, 19);
    fail("The datetime parameter (" + date +
             ") for the QUIRN search must be in a valid format (either 'now', '-', '', "
             "'yyyy-mm-dd', or 'yyyy-mm-ddThh::mm:ss')",
         caller);
}

void logQuery(const Query& query, const Place& caller) {
    const std::string day = query.date.substr(0, 10),
                      time = query.date.size() > 10 ? query.date.substr(11) : "-";
    for (const std::string& line :
         {std::string("Querying QUIRN with these parameters: "),
          "   TELESCOPE:  " + query.telescope, "   INSTRUMENT: " + query.instrument,
          "   DETNAM:     " + query.detector, "   FILTER:     " + query.filter,
          "   CODENAME:   " + query.codeName, "   START DATE: " + day,
          "   START TIME: " + (day == "now" ? day : time), std::string("   STOP DATE:  -"),
          std::string("   STOP TIME:  -"), "   EXPRESSION: " + query.expression})
        logInfo(2, caller) << line << std::endl;
}

std::string resolve(const std::string& filename, Query query) {
    if (!text::isEqualNoCase(filename, "QUIRN")) return filename;
    // Handed to the helpers so that their messages carry this function's place, not their own.
    const Place here = Place::current();
    logInfo(2) << "Searching QUIRN for " << query.fileType << " file" << std::endl;
    checkEnvironment(here);
    query.date = checkedDate(query.date, here);
    logQuery(query, here);

    std::vector<calibration::File> files;
    try {
        files = calibration::find(query);
    } catch (const std::runtime_error& failure) {
        fail("Could not get " + query.fileType + " file from QUIRN; ZWgtcalf status: 1 (" +
             failure.what() + ")");
    }
    if (files.empty()) fail("No " + query.fileType + " file found in QUIRN");
    const std::string file = files.front().name();
    logInfo(2) << "QUIRN " << query.fileType << " file: " << file << std::endl;
    return file;
}

}  // namespace

std::string resolveLogged(const std::string& parameter, const std::string& value,
                          const Query& query) {
    // The qualified name keeps argument-dependent lookup from bringing in a resolve from the
    // query's own namespace.
    const std::string file = mirrortools::resolve(value, query);
    vuq::set(parameter, file);
    return file;
}

}  // namespace mirrortools

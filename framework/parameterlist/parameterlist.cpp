/*
 * Logs all parameters as one line between two marker lines, and refuses a log file that another
 * parameter also names. Both functions go through the names and texts of the parameter library, so
 * the parameters must be loaded first.
 */
#include "parameterlist.h"

#include <array>
#include <filesystem>
#include <stdexcept>

#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "qorlog.h"
#include "zwutils.h"

namespace {

std::string parameterList() {
    std::array<char, ZW_MAXNAME> tool{};
    get_toolname(tool.data());
    std::string list = tool.data();
    try {
        for (const std::string& name : vuq::names())
            list += " '" + name + "=" + zwutils::withFinalNames(vuq::text(name)) + "'";
    } catch (const vuq::Error& error) {  // the list ends the log of failed runs, so it can't fail
        list += std::string(": ") + error.what();
    }
    return list;
}

}  // namespace

void parameterlist::logParameterList() {
    // The printf forms of the log would cut a long list.
    for (const std::string& line :
         {std::string("START PARAMETER LIST:"), parameterList(), std::string("END PARAMETER LIST")})
        qorlog::macro_info(2, "writeParametersToLog").prefix() << line << std::endl;
}

void parameterlist::checkLogFile(const std::string& logFile) {
    // The comparison gives 1 or 0 as the start: "!run.log" becomes "run.log", and "run.log" stays
    // whole.
    const std::string path = logFile.substr(logFile.starts_with('!'));
    std::error_code ignored;
    // A path that doesn't exist yet, or can't be examined, passes without an exception.
    if (!std::filesystem::is_regular_file(path, ignored)) return;
    for (const std::string& name : vuq::names())
        if (name != "logfile" && zwutils::namesFile(vuq::text(name), path))
            throw std::runtime_error("the log file " + path + " is also the parameter " + name);
}

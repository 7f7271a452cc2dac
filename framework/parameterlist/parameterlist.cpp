#include "parameterlist.h"

#include <array>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <vector>

#include "libzwutils_2.7/outputs.h"
#include "qorlog.h"
#include "vuq.h"
#include "zwutils.h"

namespace {

std::string currentValue(const char* name) {
    char* text = nullptr;
    if (vuq_trad_get_string(name, &text) != 0 || !text) return "";
    const std::string value = text;
    std::free(text);
    return value;
}

std::vector<std::string> parameterNames() {
    std::vector<std::string> result;
    char** names = nullptr;
    if (vuq_trad_get_par_names(&names) != 0 || !names) return result;
    for (char** name = names; *name; ++name) result.push_back(*name);
    vuq_util_free_string_array(names);
    return result;
}

std::string parameterList() {
    std::array<char, ZW_MAXNAME> tool{};
    get_toolname(tool.data());
    std::string list = tool.data();
    for (const std::string& name : parameterNames())
        list += " '" + name + "=" + currentValue(name.c_str()) + "'";
    return list;
}

}  // namespace

void logParameterList() {
    // The printf forms of the log would cut a long list.
    for (const std::string& line :
         {std::string("START PARAMETER LIST:"), parameterList(), std::string("END PARAMETER LIST")})
        qorlog::macro_info(2, "writeParametersToLog").prefix() << line << std::endl;
}

void checkLogFile(const std::string& logFile) {
    const std::string path = logFile.substr(logFile.starts_with('!'));
    std::error_code ignored;
    if (!std::filesystem::is_regular_file(path, ignored)) return;
    for (const std::string& name : parameterNames())
        if (name != "logfile" && namesFile(currentValue(name.c_str()), path))
            throw std::runtime_error("the log file " + path + " is also the parameter " + name);
}

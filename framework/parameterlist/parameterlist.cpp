#include "parameterlist.h"

#include <array>
#include <cstdlib>
#include <string>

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

std::string parameterList() {
    std::array<char, ZW_MAXNAME> tool{};
    get_toolname(tool.data());
    std::string list = tool.data();

    char** names = nullptr;
    if (vuq_trad_get_par_names(&names) != 0 || !names) return list;
    for (char** name = names; *name; ++name)
        list += std::string(" '") + *name + "=" + currentValue(*name) + "'";
    vuq_util_free_string_array(names);
    return list;
}

}  // namespace

void logParameterList() {
    // The printf forms of the log would cut a long list.
    for (const std::string& line :
         {std::string("START PARAMETER LIST:"), parameterList(), std::string("END PARAMETER LIST")})
        qorlog::macro_info(2, "writeParametersToLog").prefix() << line << std::endl;
}

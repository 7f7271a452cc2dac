#include <cstdarg>
#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

#include "vuq.h"
#include "zwutils.h"

namespace {
using Lines = std::vector<std::string>;

Lines notes;

std::string heading() {
    char tool[ZW_MAXNAME], time[FLEN_VALUE];
    get_toolnamev(tool);
    int isLocal = 0, status = 0;
    fits_get_system_time(time, &isLocal, &status);
    return std::string("Parameters of ") + tool + " at " + time + (isLocal ? ":" : " UT:");
}

/// One line a parameter, in the order of the parameter file.
int addParameters(Lines& lines) {
    char** all = nullptr;
    if (const int status = vuq_trad_get_par_names(&all)) return status;
    const std::unique_ptr<char*, void (*)(char**)> names(all, vuq_util_free_string_array);
    for (char** name = all; *name; ++name) {
        char* value = nullptr;
        if (const int status = vuq_trad_get_string(*name, &value)) return status;
        lines.push_back(std::string("  ") + *name + " = " + value);
        std::free(value);
    }
    return 0;
}
}  // namespace

int ZWpar_stamp(fitsfile* file, int hdu, int* status) {
    int isWanted = 0, current = 0;
    get_history(&isWanted);
    if (*status || !isWanted) return *status;

    Lines lines{heading()};
    if ((*status = addParameters(lines))) return *status;
    lines.insert(lines.end(), notes.begin(), notes.end());

    fits_get_hdu_num(file, &current);
    if (hdu > 0) fits_movabs_hdu(file, hdu, nullptr, status);
    for (const std::string& line : lines) fits_write_history(file, line.c_str(), status);
    if (hdu > 0) fits_movabs_hdu(file, current, nullptr, status);
    return *status;
}

void ZWpar_note(const char* parameter, const char* format, ...) {
    char text[FLEN_FILENAME];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    notes.push_back(std::string("  ") + parameter + ": " + text);
}

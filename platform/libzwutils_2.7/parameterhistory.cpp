/*
 * Writes a tool's parameters and their values into the history of a FITS file, if the history
 * setting asks for it. ZWpar_note collects further lines, which stamp puts behind the parameters,
 * so a note has to be made before the ZWpar_stamp that should include it.
 */
#include <cstdarg>
#include <string>
#include <vector>

#include "libvuq_2.9/parameters.h"
#include "outputs.h"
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

Lines stamp() {
    Lines lines{heading()};
    // A value may hold the path of a draft, which is gone after the run, so the final name is
    // written.
    for (const std::string& name : vuq::names())
        lines.push_back("  " + name + " = " + zwutils::withFinalNames(vuq::text(name)));
    lines.insert(lines.end(), notes.begin(), notes.end());
    return lines;
}

void write(const Lines& lines, fitsfile* file, int hdu, int* status) {
    int current = 0;
    fits_get_hdu_num(file, &current);
    // An hdu of 0 or less means the current one. Otherwise the file moves there and then back, so
    // that the caller can go on where it was.
    if (hdu > 0) fits_movabs_hdu(file, hdu, nullptr, status);
    for (const std::string& line : lines) fits_write_history(file, line.c_str(), status);
    if (hdu > 0) fits_movabs_hdu(file, current, nullptr, status);
}
}  // namespace

int ZWpar_stamp(fitsfile* file, int hdu, int* status) {
    int isWanted = 0;
    get_history(&isWanted);
    if (*status || !isWanted) return *status;
    try {
        // All lines are ready before the first is written, so a parameter that can't be read
        // leaves the file unchanged.
        write(stamp(), file, hdu, status);
    } catch (const vuq::Error& error) {
        vuq::reportError(error);
        *status = error.status;
    }
    return *status;
}

void ZWpar_note(const char* parameter, const char* format, ...) {
    char text[FLEN_FILENAME];
    va_list arguments;
    va_start(arguments, format);
    // Cuts a longer text to fit the buffer.
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // Notes are kept as long as the process runs, so each later stamp repeats them.
    notes.push_back(std::string("  ") + parameter + ": " + text);
}

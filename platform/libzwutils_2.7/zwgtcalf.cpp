/*
 * Offers the calibration search as a C call: the arguments become a query, and the matches are
 * copied into the caller's buffers in the order the search gives them. Failures inside become a
 * reported error and a status, since no exception may reach a C caller.
 */
#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "calibrationsearch.h"
#include "cfaces/cfaces.h"
#include "libvuq_2.9/parameters.h"
#include "zwutils.h"

namespace {
// Callers provide online buffers of this size, so it can't grow without changing them too.
constexpr std::size_t onlineSize = 20;

// A null argument counts as "-", which stands for any value.
std::string textOf(const char* text) { return text ? text : "-"; }

/// The two arguments as one text; "now", "-" and an empty time add nothing.
std::string joined(const std::string& date, const std::string& time) {
    // "2020-01-02" with "10:00:00" becomes "2020-01-02T10:00:00". A date that begins with "-" or
    // is "now" stays alone, as does one whose time has no colon, such as "-".
    const bool hasTime = date.find('-') != 0 && date != "now" && time.find(':') != time.npos;
    return hasTime ? date + "T" + time : date;
}
}  // namespace

int ZWgtcalf(const char* telescope, const char* instrument, const char* detector,
             const char* filter, const char* codeName, const char* startDate, const char* startTime,
             const char*, const char*, const char* expression, int maxFiles, int fileLength,
             char** files, long* extensions, char** online, int* returned, int* found,
             int* status) {
    if (*status) return *status;
    *returned = *found = 0;
    try {
        const std::vector<calibration::File> matches =
            calibration::find({.instrument = textOf(instrument),
                               .codeName = textOf(codeName),
                               .date = joined(textOf(startDate), textOf(startTime)),
                               .expression = textOf(expression),
                               .telescope = textOf(telescope),
                               .detector = textOf(detector),
                               .filter = textOf(filter)});
        // The caller's arrays limit what is copied; *found still tells the full number, so a
        // caller can see that some were left out.
        const int count = std::min(maxFiles, static_cast<int>(matches.size()));
        for (int i = 0; i < count; ++i) {
            const auto& [path, extension] = matches[i];
            // Equal is too long as well, because the ending zero needs a byte: a path of 10
            // characters takes a fileLength of 11. Failing here avoids handing out a cut name. The
            // counts are still 0 then, though earlier buffers may be filled.
            if (path.size() >= static_cast<std::size_t>(fileLength))
                throw std::runtime_error("no room for the file name " + path);
            cfaces::toTerminated(path, files[i], fileLength);
            if (extensions) extensions[i] = extension;
            if (online)
                cfaces::toTerminated(std::filesystem::exists(path) ? "ONLINE" : "OFFLINE",
                                     online[i], onlineSize);
        }
        *returned = count;
        *found = static_cast<int>(matches.size());
    } catch (const std::exception& failure) {
        // Also reached when the search itself throws; *returned and *found keep the 0 set before
        // the try.
        vuq::reportError(failure);
        *status = 1;
    }
    return *status;
}

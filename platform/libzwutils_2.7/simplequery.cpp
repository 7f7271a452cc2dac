/*
 * Turns the headers of an observation file into a calibration query and finds the best file for
 * it. queryFor opens the file, gathers the keywords through findValue and throws when the file
 * can't be opened or doesn't say what it was observed with. simple_quirn_query passes that query
 * to findBest, and reports exceptions as errors with a status of 1.
 */
#include <stdexcept>
#include <string>

#include "calibrationsearch.h"
#include "cfaces/cfaces.h"
#include "inputfile.h"
#include "libvuq_2.9/parameters.h"
#include "zwutils.h"

namespace {
/// A keyword's value in the first header that has it, or else the given text.
std::string findValue(fitsfile* file, const char* keyword, const std::string& otherwise) {
    const fitscalls::Quiet quiet;
    int status = 0;
    // moveTo fails after the last header, which ends the search with the given text.
    for (int hdu = 1; fitscalls::moveTo(file, hdu, &status); ++hdu)
        if (const auto value = fitscalls::readKey<std::string>(file, keyword)) return *value;
    return otherwise;
}

}  // namespace

calibration::Query calibration::queryFor(const std::string& infile, const std::string& codeName) {
    const zwutils::InputFile file(infile);
    if (file.status) throw std::runtime_error("can't open " + infile);
    const Query query{.instrument = findValue(file.handle, "INSTRUME", ""),
                      .codeName = codeName,
                      .date = findValue(file.handle, "DATE-OBS", "now"),
                      .telescope = findValue(file.handle, "TELESCOP", "")};
    if (query.telescope.empty() || query.instrument.empty())
        throw std::runtime_error(infile + " doesn't tell TELESCOP and INSTRUME");
    return query;
}

int simple_quirn_query(const ZWquirn_query* what, char* path, int length) {
    // Stays empty after a failure, as the name is copied last.
    path[0] = '\0';
    try {
        const auto query = calibration::queryFor(what->infile, what->codename);
        const std::string found = calibration::findBest(query).path;
        // One place is for the final null: a length of 200 takes names of up to 199 characters.
        if (found.size() >= static_cast<std::size_t>(length))
            throw std::runtime_error("no room for the file name " + found);
        cfaces::toTerminated(found, path, length);
        return 0;
    } catch (const std::exception& failure) {
        vuq::reportError(failure);
        return 1;
    }
}

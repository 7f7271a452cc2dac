#include <stdexcept>
#include <string>

#include "calibrationsearch.h"
#include "cfaces/cfaces.h"
#include "inputfile.h"
#include "vuq.h"
#include "zwutils.h"

namespace {
/// A keyword's value in the first header that has it, or else the given text.
std::string findValue(fitsfile* file, const char* keyword, const std::string& otherwise) {
    char value[FLEN_VALUE] = "";
    int count = 0, ignored = 0;
    fits_get_num_hdus(file, &count, &ignored);
    fits_write_errmark();
    int status = KEY_NO_EXIST;
    for (int hdu = 1; hdu <= count && status; ++hdu) {
        status = 0;
        fits_movabs_hdu(file, hdu, nullptr, &status);
        fits_read_key_str(file, keyword, value, nullptr, &status);
    }
    fits_clear_errmark();
    return status ? otherwise : value;
}

std::string findFile(const std::string& codeName, const std::string& infile) {
    const InputFile file(infile.c_str());
    if (file.status) throw std::runtime_error("can't open " + infile);
    calibration::Query query;
    query.telescope = findValue(file.handle, "TELESCOP", "");
    query.instrument = findValue(file.handle, "INSTRUME", "");
    query.codeName = codeName;
    query.date = findValue(file.handle, "DATE-OBS", "now");
    if (query.telescope.empty() || query.instrument.empty())
        throw std::runtime_error(infile + " doesn't tell TELESCOP and INSTRUME");
    const auto matches = calibration::find(query);
    if (matches.empty())
        throw std::runtime_error("the calibration database has nothing for " +
                                 calibration::describe(query));
    return matches.front().path;
}
}  // namespace

int simple_quirn_query(const ZWquirn_query* query, char* path, int length) {
    path[0] = '\0';
    try {
        const std::string found = findFile(query->codename, query->infile);
        if (found.size() >= static_cast<std::size_t>(length))
            throw std::runtime_error("no room for the file name " + found);
        cfaces::toTerminated(found, path, length);
        return 0;
    } catch (const std::exception& failure) {
        vuq_msg_get_err_handler()((std::string(failure.what()) + "\n").c_str());
        return 1;
    }
}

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
    path[0] = '\0';
    try {
        const auto query = calibration::queryFor(what->infile, what->codename);
        const std::string found = calibration::findBest(query).path;
        if (found.size() >= static_cast<std::size_t>(length))
            throw std::runtime_error("no room for the file name " + found);
        cfaces::toTerminated(found, path, length);
        return 0;
    } catch (const std::exception& failure) {
        vuq::reportError(failure);
        return 1;
    }
}

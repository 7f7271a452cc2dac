/// Appends an HDU of a FITS file to another file.

#include <unistd.h>

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"
#include "hducopy/hducopy.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

namespace {

constexpr int progress = 5;  // the chatter level of what is being done

/// The number of the last HDU, where the file then is.
int moveToLast(fitsfile* file, int* status) {
    int last = 0;
    while (fitscalls::moveTo(file, last + 1, status)) ++last;
    return last;
}

/// CFITSIO would fill in zeros where the end of a file is missing, once it may write there. Returns
/// where the last HDU ends.
std::uintmax_t requireWhole(const std::string& path) {
    hducopy::Input file(path);
    moveToLast(file.handle, &file.status);
    hducopy::requireComplete(file.handle, &file.status);
    hducopy::check(file.status);
    return cfitsiostate::hduEnd(file.handle);
}

/// Returns the status.
int append(fitsfile* hdu, const std::string& path) {
    fitsfile* output = nullptr;
    int status = 0, closing = 0, number = 0;
    if (fitscalls::openNamed({path, ""}, READWRITE, &output, &status)) return status;
    const int last = moveToLast(output, &status);
    fits_get_hdu_num(hdu, &number);
    hducopy::copyHdus(hdu, number, number, output, &status);
    ZWpar_stamp(output, 0, &status);
    if (status == 0) hducopy::renewChecksums(output, last + 1, &status);
    zwutils::closeWritten(output, &closing);
    return status ? status : closing;
}

/// What lies behind the last HDU, such as a line's end, CFITSIO would take for the next one's
/// begin.
void cutBehind(std::uintmax_t end, const std::string& path) {
    if (std::filesystem::file_size(path) > end) std::filesystem::resize_file(path, end);
}

/// False where there can be no copy, or no room for one.
bool appendToCopy(fitsfile* hdu, const std::string& path, std::uintmax_t end,
                  const std::string& copy) {
    std::error_code error;
    const bool isCopied = std::filesystem::copy_file(path, copy, error);
    if (isCopied) cutBehind(end, copy);
    const int status = isCopied ? append(hdu, copy) : WRITE_ERROR;
    if (status == 0) return true;
    std::filesystem::remove(copy, error);
    if (status != WRITE_ERROR) hducopy::check(status);
    return false;
}

/// The HDUs that are there already stay as they are, also after a failure.
void appendInPlace(fitsfile* hdu, const std::string& path, std::uintmax_t end) {
    fits_clear_errmsg();  // of the copy
    cutBehind(end, path);
    const auto size = std::filesystem::file_size(path);
    const int status = append(hdu, path);
    if (status) std::filesystem::resize_file(path, size);
    hducopy::check(status);
}

void appendHdu() {
    set_toolname("plarnek");
    set_toolversion("1.00");
    const std::string infile = hducopy::readFileName("infile");
    const std::string outfile = hducopy::readFileName("outfile");
    const hducopy::Input hdu(infile, hducopy::Input::Start::firstWithData);
    zovtaq_chat(progress, "Opened the input file:\n %s\n", infile.c_str());
    const std::string path = zwutils::inputPath(outfile);
    // It also locks the file, for whichever way.
    zwutils::OutputDraft draft(path, true, zwutils::OldFile::isInput);
    const std::uintmax_t end = requireWhole(path);
    if (::access(path.c_str(), W_OK) != 0)
        throw std::runtime_error("output " + path + " can't be written: " + std::strerror(errno));
    zovtaq_chat(progress, "Opened the output file:\n %s\n", outfile.c_str());
    if (appendToCopy(hdu.handle, path, end, draft.path()))
        draft.finish();
    else
        appendInPlace(hdu.handle, path, end);
    zovtaq_chat(progress, "Appended input HDU to the output file.\n");
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, appendHdu); }

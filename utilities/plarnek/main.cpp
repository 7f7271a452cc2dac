/// Appends an HDU of a FITS file to another file.

#include <fitsio.h>

#include <filesystem>
#include <stdexcept>

#include "fitscalls/fitscalls.h"
#include "hducopy/hducopy.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

namespace {

constexpr int progress = 5;  // the chatter level of what is being done

/// CFITSIO would fill in zeros where the end of a file is missing, once it may write there.
void requireWhole(const std::string& path) {
    const hducopy::Input file(path);
    int status = 0, last = 0;
    fits_get_num_hdus(file.file(), &last, &status);
    fits_movabs_hdu(file.file(), last, nullptr, &status);
    hducopy::requireComplete(file.file(), &status);
    hducopy::check(status);
}

/// A copy to append to.
fitsfile* openCopy(const std::string& path, const std::string& copy) {
    requireWhole(path);
    std::error_code error;
    if (!std::filesystem::copy_file(path, copy, error))
        throw std::runtime_error("output " + path + " can't be written: " + error.message());
    fitsfile* file = nullptr;
    int status = 0;
    fitscalls::openNamed({copy, ""}, READWRITE, &file, &status);
    hducopy::check(status);
    return file;
}

void append(fitsfile* hdu, fitsfile* output, int* status) {
    int last = 0, number = 0;
    fits_get_num_hdus(output, &last, status);
    fits_movabs_hdu(output, last, nullptr, status);
    fits_get_hdu_num(hdu, &number);
    hducopy::copyHdus(hdu, number, number, output, status);
    if (*status == 0) zovtaq_chat(progress, "Appended input HDU to the output file.\n");
    ZWpar_stamp(output, 0, status);
    if (*status == 0) hducopy::renewChecksums(output, last + 1, status);
}

void appendHdu() {
    set_toolname("plarnek");
    set_toolversion("1.00");
    const std::string infile = hducopy::readFileName("infile");
    const std::string outfile = hducopy::readFileName("outfile");
    const hducopy::Input hdu(infile, hducopy::Input::Start::firstWithData);
    zovtaq_chat(progress, "Opened the input file:\n %s\n", infile.c_str());
    const std::string path = zwutils::inputPath(outfile);
    zwutils::OutputDraft draft("!" + path, zwutils::OutputDraft::Inputs::mayBeReplaced);
    fitsfile* const output = openCopy(path, draft.path());
    zovtaq_chat(progress, "Opened the output file:\n %s\n", outfile.c_str());
    int status = 0, closing = 0;
    append(hdu.file(), output, &status);
    zwutils::closeWritten(output, &closing);
    hducopy::check(status ? status : closing);
    draft.finish();
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, appendHdu); }

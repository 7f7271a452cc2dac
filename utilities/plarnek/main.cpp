/// Appends an HDU of a FITS file to another file.

#include <fitsio.h>

#include <filesystem>

#include "hducopy/hducopy.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"
#include "zwinitrun/olderrun.h"
#include "zwio.h"
#include "zwutils.h"

namespace {

constexpr int progress = 5;  // the chatter level of what is being done

void append(fitsfile* hdu, fitsfile* output, int* status) {
    int last = 0;
    fits_get_num_hdus(output, &last, status);
    fits_movabs_hdu(output, last, nullptr, status);
    fits_copy_hdu(hdu, output, 0, status);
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
    fitsfile* output = nullptr;
    int status = 0, closing = 0;
    fits_open_file(&output, outfile.c_str(), READWRITE, &status);
    hducopy::check(status);
    zovtaq_chat(progress, "Opened the output file:\n %s\n", outfile.c_str());
    const std::string path = zwutils::inputPath(outfile);
    const auto length = std::filesystem::file_size(path);
    append(hdu.file(), output, &status);
    zwutils::closeWritten(output, &closing);
    if (status == 0) status = closing;
    // With half of an HDU at its end the file couldn't be read.
    if (status) std::filesystem::resize_file(path, length);
    hducopy::check(status);
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, appendHdu); }

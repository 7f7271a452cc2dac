/*
 * Opens a file that the user named and turns failures of FITS calls into messages with its name.
 * The constructor notes the extension at which the file was opened, and later checks compare the
 * current one with it.
 */
#include "spectralfile.h"

#include "libzwutils_2.7/inputnames.h"
#include "streams.h"

namespace zirvo {

SpectralFile::SpectralFile(const std::string& path) : path_(path) {
    try {
        pathOnDisk_ = zwutils::inputPath(path);
        fitscalls::openNamed({pathOnDisk_, zwutils::inputSelection(path)}, READONLY, &file_.handle,
                             &file_.status);
    } catch (const std::runtime_error& error) {
        throw YellowAlert(error.what());
    }
    char text[FLEN_STATUS];
    fits_get_errstatus(file_.status, text);
    // The library keeps its messages on a stack, where they would otherwise turn up with a later
    // error.
    fits_clear_errmsg();
    if (file_.status) throw YellowAlert("The file " + path + " can't be opened: " + text + ".");
    fits_get_hdu_num(*this, &chosenHdu_);
}

void SpectralFile::require(int status, const std::string& what) const {
    if (status == END_OF_FILE) throw YellowAlert("The file " + path_ + " is cut short.");
    if (status == BAD_DATATYPE)
        throw YellowAlert("The file " + path_ + " has columns in other units than it should.");
    if (status != 0) throw YellowAlert("The file " + path_ + " has no " + what + ".");
}

void SpectralFile::requireExtension(int status, const std::string& what) const {
    int hdu = 0;
    fits_get_hdu_num(*this, &hdu);
    // Number 1 is the primary one, where a file opens without a choice, so then any extension will
    // do. If the name chose 3 and the loader moved to 2, the file is refused even with a status of
    // 0.
    const bool isElsewhere = chosenHdu_ > 1 && hdu != chosenHdu_;
    require(isElsewhere ? BAD_HDU_NUM : status, what);
}

}  // namespace zirvo

/*
 * Ties an open FITS file to the draft of an output, which is finished only after the file has
 * closed without error.
 */
#include "outputfile.h"

#include <utility>

#include "fitscalls/fitscalls.h"

using zwutils::OutputFile;
using zwutils::WriteFailure;

WriteFailure::WriteFailure(const std::string& name, int failed)
    : std::runtime_error("can't write " + name + ": " + fitscalls::statusText(failed)),
      status(failed) {}

OutputFile::OutputFile(const std::string& name, bool mayReplace, OldFile old)
    : draft_(name, mayReplace, old) {
    int status = 0;
    if (fitscalls::createNamed(draft_.path(), &file_, &status))
        throw WriteFailure(draft_.name(), status);
}

OutputFile::~OutputFile() {
    int ignored = 0;
    // Runs before draft_ is destroyed, so the file is closed by the time its draft is deleted.
    if (file_) fits_close_file(file_, &ignored);
}

void OutputFile::finish(int status) {
    int closing = 0;
    // file_ is null from here on, so the destructor doesn't close the file again when this throws.
    closeWritten(std::exchange(file_, nullptr), &closing);
    if (status == 0) status = closing;
    if (status) throw WriteFailure(name(), status);
    draft_.finish();
}

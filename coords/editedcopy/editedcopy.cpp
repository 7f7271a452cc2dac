/*
 * Lets a tool edit a copy and gives it the output's name only at the end. The constructor refuses
 * bad names before it starts the clone, file() then hands out the open copy, and finish closes it
 * either way. Whether the copy is kept hangs on the run's failure mark, which finish sets before
 * it closes an incomplete one. The destructor treats a copy that was never finished as incomplete.
 */
#include "editedcopy.h"

#include <filesystem>
#include <system_error>

#include "libqorfits_1.0/cloneinplace.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;

namespace editedcopy {

namespace fs = std::filesystem;

namespace {

/// Refuses a file of which there is only a compressed copy, too.
void requireInput(const std::string& input) {
    std::error_code ignored;
    if (!fs::is_regular_file(zwutils::inputPath(input), ignored))
        fail("Infile " + input + " cannot be found.");
}

// Where the output is the input, a leading "!" isn't enough: the clobber setting alone counts
// then, not mayReplace.
void requirePermission(const std::string& input, const std::string& output, bool mayReplace) {
    std::error_code ignored;
    if (zwutils::namesFile(input, output)) {
        if (!qorfits::getClobber())
            fail(
                "Will not overwrite infile with outfile because they refer to the same file and "
                "clobber is disabled.");
    } else if (fs::exists(output, ignored) && !mayReplace) {
        fail("Output file " + output + " already exists, and clobber is disabled.");
    }
}

/// Saves what has been written of an open file under another name.
void saveAs(qorfits::FilePtr file, const std::string& name) {
    fitsfile* const fits = qorfits::cfitsio(file);
    char path[FLEN_FILENAME];
    int status = 0;
    // What CFITSIO still holds in memory must be on disk before the file is copied by its path.
    fits_flush_file(fits, &status);
    fits_file_name(fits, path, &status);
    fs::remove(name);  // what a link of that name leads to is somebody else's
    fs::copy_file(path, name);
}

}  // namespace

// starts_with gives 0 or 1, so "!out.fits" is stored as out.fits.
EditedCopy::EditedCopy(const std::string& input, const std::string& output)
    : output_(output.substr(output.starts_with('!'))) {
    requireInput(input);
    requirePermission(input, output_, output.starts_with('!') || qorfits::getClobber());
    // finish(false) replaces this file in debug mode, so a name that may not be replaced has to
    // fail now.
    if (qorlog::get_debug()) zwutils::checkOutput(output_ + ".tmp", true);
    qorfits::cloneInPlace(input, output, &file_);
    logInfo(3) << zwutils::withFinalNames("Copied input file " + input +
                                          " to be edited as the output file " + output_ + ".")
               << std::endl;
}

EditedCopy::~EditedCopy() {
    try {
        finish(false);
    } catch (const std::exception&) {
        // Whoever leaves a copy like this has reported another failure.
    }
}

void EditedCopy::finish(bool isComplete) {
    // A second call, such as the destructor's after the tool's own, ends here.
    if (!file_) return;
    if (isComplete) {
        qorfits::close(file_);
        logInfo(2) << "Output file " << zwutils::withFinalNames(output_) << " is complete."
                   << std::endl;
        return;
    }
    zwutils::setRunFailed();
    if (qorlog::get_debug()) {
        const std::string copy = output_ + ".tmp";
        // This has to come before close, which removes the copy of a failed run.
        saveAs(file_, copy);
        logOut() << "Incomplete temporary output file " << copy << " was written." << std::endl;
    } else {
        logInfo(2) << "Output file " << output_ << " was not created." << std::endl;
    }
    qorfits::close(file_);
}

}  // namespace editedcopy

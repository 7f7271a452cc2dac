#include "editedcopy.h"

#include <filesystem>
#include <system_error>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/outputs.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;

namespace editedcopy {

namespace fs = std::filesystem;

namespace {

/// Refuses a file of which there is only a compressed copy, too.
void requireInput(const std::string& input) {
    int status = 0, exists = 0;
    fits_file_exists(input.c_str(), &exists, &status);
    if (status != 0) fail("Could not determine if " + input + " exists.");
    if (exists == 0 || exists == 2) fail("Infile " + input + " cannot be found.");
}

void requirePermission(const std::string& input, const std::string& output, bool mayReplace) {
    std::error_code ignored;
    if (namesFile(input, output)) {
        if (!qorfits::getClobber())
            fail(
                "Will not overwrite infile with outfile because they refer to the same file and "
                "clobber is disabled.");
    } else if (fs::exists(output, ignored) && !mayReplace) {
        fail("Output file " + output + " already exists, and clobber is disabled.");
    }
    const OutputDraft probe("!" + output);  // refuses a folder, for one
}

}  // namespace

EditedCopy::EditedCopy(const std::string& input, const std::string& output,
                       const std::vector<std::string>& otherInputs)
    : output_(output.substr(output.starts_with('!'))),
      copy_(output_ + ".tmp"),
      mayReplace_(output.starts_with('!') || qorfits::getClobber()) {
    requireInput(input);
    requirePermission(input, output_, mayReplace_);
    protect(otherInputs);
    qorfits::clone(input, "!" + copy_, &file_, true);
    logInfo(3) << "Copied input file " << input << " to " << copy_
               << " to be edited as the output file." << std::endl;
}

void EditedCopy::protect(const std::vector<std::string>& inputs) const {
    protectFiles(inputs, {output_, copy_});
}

EditedCopy::~EditedCopy() {
    try {
        finish(false);
    } catch (const std::exception&) {
        // Whoever leaves a copy like this has reported another failure.
    }
}

void EditedCopy::finish(bool isComplete) {
    if (!file_) return;
    const bool staysIncomplete = !isComplete && qorlog::get_debug();
    setRunFailed(!isComplete && !staysIncomplete);
    qorfits::close(file_);
    if (isComplete) {
        replaceOutput();
        logInfo(2) << "Output file " << output_ << " is complete." << std::endl;
        return;
    }
    setRunFailed();
    if (staysIncomplete)
        logOut() << "Incomplete temporary output file " << copy_ << " was written." << std::endl;
    else
        logInfo(2) << "Output file " << output_ << " was not created." << std::endl;
}

void EditedCopy::replaceOutput() {
    std::error_code error;
    try {
        // Without permission it throws when another run has made the output meanwhile.
        OutputDraft output((mayReplace_ ? "!" : "") + output_);
        fs::rename(copy_, output.path());
        output.finish();
    } catch (const std::exception&) {
        fs::remove(copy_, error);
        throw;
    }
}

}  // namespace editedcopy

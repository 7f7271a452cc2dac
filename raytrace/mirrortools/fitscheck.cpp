/*
 * Turns CFITSIO status codes and other reasons into errors that name the tool, the action and the
 * file, and refuses names that are no disk files. The tool's name is shared state, so it has to be
 * set before the first check.
 */
#include "fitscheck.h"

#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace mirrortools {
namespace {
std::string toolName = "mirrortools";
}

void nameInFITSErrors(const std::string& tool) { toolName = tool; }

void checkForFITSError(int status, const std::string& action, const std::string& fileName) {
    if (status == 0) return;
    fits_report_error(stdout, status);
    fail(toolName + " error: FITSIO error while " + action + " file " + fileName);
}

void failWhile(const std::string& action, const std::string& fileName, const std::string& reason) {
    fail(toolName + " error: FITSIO error while " + action + " file " + fileName + ": " + reason);
}

void requireDiskFile(const std::string& name) {
    // CFITSIO takes "-" for a standard stream, and what stands before "://" for the kind of
    // access.
    if (name == "-" || name.find("://") != name.npos) fail("input file name is not a disk file");
}

}  // namespace mirrortools

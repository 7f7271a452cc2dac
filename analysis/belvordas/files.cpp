/*
 * Copies and finds FITS extensions, and renames, links and tidies paths. The two extension
 * functions do their work inside statusOf, where a Failure ends it early; renaming and linking
 * test each system call themselves.
 */
#include "files.h"

#include <fitsio.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "highfits/checkedfile.h"
#include "reports/messages.h"
#include "reports/reports.h"
#include "vmqmisc/filenames.h"

using highfits::checkOpened;
using highfits::closeFile;
using highfits::moveToExtension;
using highfits::ReportedFile;
using reports::Failure;
using reports::statusOf;

int CopyHDUExt(const char* inName, const char* outName, const char* extName) {
    // Lives outside the lambda, so that after a failure it still tells whether both files were
    // open.
    bool areOpen = false;
    const int failed = statusOf("CopyHDUExt", [&] {
        ReportedFile in(inName), out(outName, READWRITE);
        checkOpened(in, inName);
        checkOpened(out, outName);
        areOpen = true;
        moveToExtension(in, extName, inName);
        int status = 0;
        if (fits_copy_hdu(in, out, 0, &status))
            throw Failure()
                .line("Unable to copy HDU from '%s' input file to\n", inName)
                .line("to '%s' output file.\n", outName);
        closeFile(in, inName);
        closeFile(out, outName);
    });
    // Adds CFITSIO's own text when a file could not be opened, but not for later failures.
    if (!areOpen) fits_report_error(stdout, FILE_NOT_OPENED);
    return failed;
}

int GetHDUExtNum(const char* name, const char* extName, int* hduNumberOut) {
    return statusOf("GetHDUExtNum", [&] {
        ReportedFile file(name);
        checkOpened(file, name);
        moveToExtension(file, extName, name);
        fits_get_hdu_num(file, hduNumberOut);
        closeFile(file, name);
    });
}

int RenameFile(const char* from, const char* to) {
    if (std::rename(from, to) == 0) return 0;
    // EXDEV means that the paths are on different file systems, where rename can't work, so the
    // file is copied and then deleted. Other errors are final.
    if (errno != EXDEV) {
        std::perror("rename");
        return 1;
    }
    if (CopyFile(from, to)) return 1;
    // Deleted only after the copy succeeded. If deleting fails, both files exist and the result is
    // 1.
    if (unlink(from) == 0) return 0;
    std::perror("unlink");
    return 1;
}

int CreateAbsSymbolicLink(const char* target, const char* link) {
    char path[PATH_MAX];
    // The target must exist, or realpath fails.
    if (!realpath(target, path)) {
        Error("CreateAbsSymbolicLink", "Could not resolve absolute path for '%s'", target);
        return 1;
    }
    if (symlink(path, link) == 0) return 0;
    Error("CreateAbsSymbolicLink", "Could not create symbolic link '%s' to '%s' ", link, path);
    return 1;
}

void RemoveTrailingSlash(char* path) {
    // "data//" becomes "data"; the length test ends the loop for an empty path.
    for (std::size_t length = std::strlen(path); length > 0 && path[length - 1] == '/';)
        path[--length] = '\0';
}

void GetBeLVORDASVersion(char* buffer) { std::strcpy(buffer, "belvordas_14Apr16_v1.6.0"); }

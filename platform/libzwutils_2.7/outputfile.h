#pragma once

#include <stdexcept>
#include <string>

#include "outputs.h"

#pragma GCC visibility push(default)

namespace zwutils {

/// What an OutputFile throws: "can't write NAME: REASON", with CFITSIO's status.
struct WriteFailure : std::runtime_error {
    WriteFailure(const std::string& name, int failed);
    int status;
};

/// A FITS file while it is written: an open draft. Closed and deleted unless it is finished.
///
///     zwutils::OutputFile file(par.outfile);
///     int status = 0;
///     fits_create_img(file, BYTE_IMG, 0, nullptr, &status);
///     ...
///     file.finish(status);
class OutputFile {
public:
    /// Throws as OutputDraft does when the output may not be written, or a WriteFailure.
    explicit OutputFile(const std::string& name, bool mayReplace = isClobberSet(),
                        OldFile old = OldFile::isReplaced);
    ~OutputFile();
    OutputFile(const OutputFile&) = delete;
    OutputFile& operator=(const OutputFile&) = delete;

    operator fitsfile*() const { return file_; }
    /// The output's own name, without "!".
    const std::string& name() const { return draft_.name(); }
    /// Closes the file. Throws a WriteFailure for that status or its own, otherwise the output
    /// takes its place.
    void finish(int status);

private:
    OutputDraft draft_;
    fitsfile* file_ = nullptr;
};

}  // namespace zwutils

#pragma GCC visibility pop

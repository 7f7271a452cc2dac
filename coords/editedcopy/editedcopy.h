#pragma once

#include <string>

#include "qorfits.h"

namespace editedcopy {

/// A copy of a FITS file that a tool edits in place of the file itself. It takes the output's name
/// when the run has succeeded. The output may be the input if the clobber setting allows it.
///
///     editedcopy::EditedCopy copy(par.infile, par.outfile);
///     qorfits::move(copy.file(), par.attext);
///     ...
///     copy.finish(isComplete);  // in finalize
class EditedCopy {
public:
    /// output may begin with "!", which replaces an old file. Throws, before anything is written,
    /// when it may not be written.
    EditedCopy(const std::string& input, const std::string& output);
    ~EditedCopy();
    EditedCopy(const EditedCopy&) = delete;
    EditedCopy& operator=(const EditedCopy&) = delete;

    qorfits::FilePtr file() const { return file_; }
    const std::string& outputName() const { return output_; }

    /// Closes the copy. An incomplete one is removed; in debug mode it stays, with ".tmp" behind
    /// the output's name.
    void finish(bool isComplete);

private:
    std::string output_;
    qorfits::FilePtr file_ = nullptr;
};

}  // namespace editedcopy

#pragma once

#include <string>
#include <vector>

#include "qorfits.h"

namespace editedcopy {

/// A copy of a FITS file that a tool edits in place of the file itself. It has the output's name
/// with ".tmp" behind it; only finish gives it the output's own name, so that an old output stays
/// until then. The output may be the input if the clobber setting allows it.
///
///     editedcopy::EditedCopy copy(par.infile, par.outfile, {par.attfile, par.orbfile});
///     qorfits::move(copy.file(), par.attext);
///     ...
///     copy.finish(isComplete);  // in finalize
class EditedCopy {
public:
    /// output may begin with "!", which replaces an old file. Throws, before anything is written,
    /// when it may not be written or when it or the copy would take the place of another input.
    EditedCopy(const std::string& input, const std::string& output,
               const std::vector<std::string>& otherInputs);
    ~EditedCopy();
    EditedCopy(const EditedCopy&) = delete;
    EditedCopy& operator=(const EditedCopy&) = delete;

    /// Throws when the output would take the place of these inputs, which the tool learned of
    /// later.
    void protect(const std::vector<std::string>& inputs) const;

    qorfits::FilePtr file() const { return file_; }
    const std::string& outputName() const { return output_; }

    /// Closes the copy and, when it is complete, puts it in the output's place. An incomplete one
    /// is removed, but stays under its own name in debug mode.
    void finish(bool isComplete);

private:
    void replaceOutput();

    std::string output_, copy_;
    bool mayReplace_;
    qorfits::FilePtr file_ = nullptr;
};

}  // namespace editedcopy

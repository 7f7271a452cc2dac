/// The effective-area file.
#pragma once

#include <fitsio.h>

#include <optional>
#include <string>

#include "libzwutils_2.7/outputfile.h"
#include "norvteldef.h"

namespace arf {

/// Takes its place when it is closed, unless the run has failed.
class ArfFile {
public:
    /// With an empty map of the detector and a table of so many empty rows, which stays current.
    /// clobber allows to replace an old file.
    ArfFile(const std::string& name, bool clobber, const teldef_coord_record* teldef, long rows);

    fitsfile* handle() const { return *file_; }
    void close();

private:
    std::optional<zwutils::OutputFile> file_;
};

}  // namespace arf

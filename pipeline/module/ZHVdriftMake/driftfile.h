#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#include "drifthistory.h"
#include "libzwutils_2.7/outputfile.h"

namespace zhvdrift {

/// The drift history while it is written: a row for each span of time, with the factors of all
/// pixels.
class DriftFile {
public:
    /// The header takes over what the events' has of the standard keywords. clobber allows to
    /// replace an old file.
    DriftFile(const std::string& name, bool clobber, const std::string& creator, fitsfile* events);

    void write(const DriftRow& row);
    /// Completes the file. The first row is made to begin at that time.
    void finish(double start, const char* module, const std::vector<std::string>& history);

private:
    void createTable();
    void writeKeywords(const std::string& creator, fitsfile* events);
    void copyEpoch(fitsfile* events);

    zwutils::OutputFile file_;
    long rows_ = 0;
};

}  // namespace zhvdrift

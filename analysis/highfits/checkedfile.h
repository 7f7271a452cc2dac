/// Steps with an open file that must succeed: each throws what failed, with the file's name.
#pragma once

#include "reportedfile.h"
#include "reports/reports.h"

namespace highfits {

inline void checkOpened(const ReportedFile& file, const char* name) {
    if (!file) throw reports::Failure().line("Unable to open\n").line("'%s' file.\n", name);
}

// The extension has to be there already; without it the step throws and does not create one.
inline void moveToExtension(ReportedFile& file, const char* extension, const char* name) {
    if (!file.moveTo(extension))
        throw reports::Failure()
            .line("Unable to find '%s' extension in\n", extension)
            .line("'%s' file.\n", name);
}

// ChecksumCalc walks through the HDUs from the first one, so the caller must move again before it
// works on a particular extension.
inline void renewChecksums(ReportedFile& file, const char* name) {
    if (ChecksumCalc(file))
        throw reports::Failure()
            .line("Unable to update CHECKSUM and DATASUM\n")
            .line("in '%s' file. \n ", name);
}

// Buffered data may be written only on closing, so a failure here can mean an incomplete file.
inline void closeFile(ReportedFile& file, const char* name) {
    if (!file.close())
        throw reports::Failure().line("Unable to close\n").line("'%s' file.\n ", name);
}

}  // namespace highfits

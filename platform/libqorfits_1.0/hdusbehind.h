#pragma once

#include <string>

#include "diskfile.h"

namespace qorfits {

/// The HDUs behind a table whose heap grows. CFITSIO would move them for every block of the heap,
/// so they wait in a nameless file beside their own.
class HdusBehind {
public:
    /// Cuts the file off at the offset.
    HdusBehind(std::string path, long long offset);
    /// Appends them again, where the file ends now.
    void putBack();

private:
    std::string path_;
    DiskFile rest_;
};

}  // namespace qorfits

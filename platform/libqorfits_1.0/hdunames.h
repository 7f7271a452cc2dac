#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

namespace qorfits {

/// The names of a file's first HDUs, as far as searches have come. Without them, going through
/// hundreds of extensions by name would read each header hundreds of times.
///
/// These calls may leave the file at any HDU.
class HduNames {
public:
    /// The number of the first extension of the name, in any case, or else of a primary HDU called
    /// so; 0 when there is none. An HDU that can't be read ends the search with its status.
    int find(fitsfile* fits, const std::string& name, int* status);
    bool isCalled(fitsfile* fits, int number, const std::string& name, int* status);

private:
    struct Names {
        char extname[FLEN_VALUE] = "", hduname[FLEN_VALUE] = "";  // an HDU answers to either
    };

    /// False when the file ends before that HDU.
    bool readUpTo(fitsfile* fits, int number, int* status);

    std::vector<Names> names_;
};

}  // namespace qorfits

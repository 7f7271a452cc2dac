#pragma once

#include <fitsio.h>

#include <map>
#include <string>

namespace qorfits {

/// What the changes of HDUs ask for before their file is closed: the tool's parameters in the
/// history, and new checksums where there were any.
class HeaderUpdates {
public:
    enum class Part { keywords, all };
    void note(int hdu, Part changed, bool stamp);
    void carryOut(fitsfile* fits, const std::string& path) const;

private:
    struct Update {
        bool rows = false;  // the data's checksum is stale too
        bool stamp = false;
    };
    static void carryOut(fitsfile* fits, const Update& update, const std::string& where);

    std::map<int, Update> updates_;
};

}  // namespace qorfits

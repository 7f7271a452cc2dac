#pragma once

#include <fitsio.h>

#include <string>

#include "fitscalls/fitscalls.h"
#include "usedfile.h"

namespace zirvo {

/// A spectrum, response or areas that the user named, open for reading.
class SpectralFile {
public:
    explicit SpectralFile(const std::string& path);  ///< throws YellowAlert

    operator fitsfile*() const { return file_.handle; }
    /// For what is read from it to keep.
    UsedFile use() const { return useFile(pathOnDisk_); }
    /// Throws YellowAlert unless the status is 0.
    void require(int status, const std::string& what) const;
    /// The same after a move to an extension; where the name chose one, it must be that.
    void requireExtension(int status, const std::string& what) const;

private:
    std::string path_, pathOnDisk_;  // the first may also name an extension
    fitscalls::File file_;
    int chosenHdu_ = 0;
};

}  // namespace zirvo

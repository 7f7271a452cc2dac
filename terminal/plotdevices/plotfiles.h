#pragma once

#include <optional>
#include <string>

#include "libzwutils_2.7/outputs.h"

namespace plotdevices {

/// The files of a device, kept aside until they are whole. The package makes up the names of
/// further pages and only prints a message when it can't write one, so they get a folder of their
/// own.
class PlotFiles {
public:
    /// Throws std::runtime_error for a file that can't be written.
    explicit PlotFiles(const std::string& device);
    ~PlotFiles();
    PlotFiles(const PlotFiles&) = delete;
    PlotFiles& operator=(const PlotFiles&) = delete;

    /// What to open in place of the device; the same for one without files.
    const std::string& device() const { return device_; }
    /// To be called when the device is closed: the files take their places. Throws
    /// std::runtime_error, and leaves old ones as they are, when one isn't whole.
    void finish();

private:
    std::string device_, output_;
    std::optional<zwutils::OutputDraft> folder_;
    int openFolder_ = -1;
};

}  // namespace plotdevices

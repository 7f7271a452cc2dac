#pragma once

#include <fitsio.h>

#include <stdexcept>
#include <string>

namespace plovark {

/// A CFITSIO handle with what to say when a call on it fails.
class Fits {
public:
    explicit Fits(std::string name) : name_(std::move(name)) {}
    ~Fits() {
        int ignored = 0;
        if (handle) fits_close_file(handle, &ignored);
    }
    Fits(const Fits&) = delete;
    Fits& operator=(const Fits&) = delete;

    /// Throws when a call has failed; step is what it was for, as in "read the events of".
    void check(const std::string& step) const {
        if (!status) return;
        char reason[FLEN_STATUS];
        fits_get_errstatus(status, reason);
        throw std::runtime_error("can't " + step + " " + name_ + ": " + reason);
    }

    const std::string& name() const { return name_; }

    fitsfile* handle = nullptr;
    int status = 0;

private:
    std::string name_;
};

}  // namespace plovark

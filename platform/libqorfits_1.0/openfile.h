#pragma once

#include <exception>
#include <string>

#include "qorfits.h"

namespace qorfits {

/// A file open for reading that closes itself, also when its reader throws.
class OpenFile {
public:
    explicit OpenFile(const std::string& name, const std::string& extension = "") {
        qorfits::open(name, extension, &file_);
    }
    /// Takes over an open file.
    explicit OpenFile(qorfits::FilePtr file) : file_(file) {}
    ~OpenFile() {
        try {
            qorfits::close(file_);
        } catch (const std::exception&) {
            // All that was wanted of the file has been read.
        }
    }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    operator qorfits::FilePtr() const { return file_; }

private:
    qorfits::FilePtr file_ = nullptr;
};

}  // namespace qorfits

#pragma once

#include <string>

namespace qorfits {

/// A file as the system has it, for what CFITSIO would do cell by cell. Failures name the file.
class DiskFile {
public:
    /// A nameless file lies in the folder of the path and is gone with the object.
    enum class Mode { read, update, create, namelessBeside };
    DiskFile(std::string path, Mode mode);
    ~DiskFile();
    DiskFile(const DiskFile&) = delete;
    DiskFile& operator=(const DiskFile&) = delete;

    long long size() const;
    void read(long long offset, void* bytes, long long count) const;
    void write(long long offset, const void* bytes, long long count);
    /// Copies bytes of another file, inside the system where that can.
    void copyFrom(const DiskFile& source, long long from, long long to, long long count);
    void resize(long long size);
    /// Closes it, and throws if anything written was lost.
    void close();

private:
    [[noreturn]] void failed(const std::string& task) const;

    std::string path_;
    int descriptor_;
};

}  // namespace qorfits

/// CFITSIO leaves a changed table slowly, and writes its checksums so: it reads each descriptor of
/// each list column anew, one by one, to give TFORM the length of the longest list.
#pragma once

#include <fitsio.h>

#include <string>

namespace qorfits {

/// Does the same for the table that the handle is on, in large stretches.
void renewListLengths(fitsfile* table, const std::string& where);

/// The handle, to be used while this lives for going to another HDU. Lengths must be right already.
class Departure {
public:
    explicit Departure(fitsfile* fits);
    ~Departure();
    Departure(const Departure&) = delete;
    Departure& operator=(const Departure&) = delete;

    operator fitsfile*() const { return fits_; }

private:
    fitsfile* fits_;
    bool isGuarded_;
};

// Lengths must be right for these, too.
void closeFits(fitsfile* fits, int* status);
/// Writes DATASUM and CHECKSUM of the current HDU.
void writeChecksums(fitsfile* fits, int* status);

}  // namespace qorfits

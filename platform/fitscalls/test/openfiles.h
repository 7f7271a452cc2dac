/// Files for the tests of fitscalls, open as callers have them.
#pragma once

#include <gmock/gmock.h>

#include <filesystem>
#include <memory>
#include <string>

#include "fitscalls/fitscalls.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

// The status of closing is dropped, as a deleter can't return it. unique_ptr doesn't call this for
// null.
struct Closer {
    void operator()(fitsfile* file) const {
        int status = 0;
        fits_close_file(file, &status);
    }
};
using OpenFile = std::unique_ptr<fitsfile, Closer>;

class FitsCalls : public testing::Test {
protected:
    const ScratchFolder folder;
    int status = 0;

    // Tests can then use bare names such as x.fits, which also appear in the messages they
    // compare.
    FitsCalls() { std::filesystem::current_path(folder.path()); }
    // The folder is left here, before the member that owns it is destroyed.
    ~FitsCalls() { std::filesystem::current_path("/"); }

    OpenFile open(const std::string& name, int mode = READONLY) {
        fitsfile* file = nullptr;
        fitscalls::openNamed(name, mode, &file, &status);
        // A failed open gives null and leaves its code in the fixture's status.
        return OpenFile(status ? nullptr : file);
    }
    std::string extension(const OpenFile& file) {
        return fitscalls::readKey<std::string>(file.get(), "EXTNAME").value_or("");
    }
};

inline FitsTable goodTimes(double start) {
    return FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({start, start + 1});
}

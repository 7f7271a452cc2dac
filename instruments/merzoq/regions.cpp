/*
 * Reads region files through CFITSIO and hands out each region with its owner. setupregionstruct
 * passes no image coordinates and turns the first failed status into an exception.
 */
#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "merzoq.h"

using qorlog::fail;

namespace merzoq {

Region readRegion(const std::string& file, WCSdata* image, int& status) {
    SAORegion* read = nullptr;
    const fitscalls::PlainName plain(file);
    // CFITSIO returns at once when the status is already set, so the call below then reads nothing
    // and leaves the pointer null.
    if (fitscalls::createsFile(plain.text())) status = FILE_NOT_CREATED;
    fits_read_rgnfile(plain.text().c_str(), image, &read, &status);
    // A failed read has freed the region.
    if (status) return nullptr;
    Region region(read);
    // CFITSIO can't test a point against no shape at all.
    if (region->nShapes > 0) return region;
    // The region read is freed on return, as its owner goes out of scope.
    status = PARSE_SYNTAX_ERR;
    return nullptr;
}

std::vector<Region> setupregionstruct(const std::vector<std::string>& files) {
    std::vector<Region> regions;
    for (const std::string& file : files) {
        int status = 0;
        regions.push_back(readRegion(file, nullptr, status));
        if (status)
            fail("no region in pixels can be read from " + file + ": CFITSIO status " +
                 std::to_string(status));
    }
    return regions;
}

}  // namespace merzoq

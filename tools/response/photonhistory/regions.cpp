/*
 * Pairs region files with traced directions by their order and tests photons against the region of
 * their direction.
 */
#include "regions.h"

#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logOut;

namespace photonhistory {

std::vector<merzoq::Region> readRegions(const std::vector<std::string>& files,
                                        std::size_t directions) {
    if (files.size() != directions) {
        logOut() << "emap.m_rtnumoffaxis = " << directions << std::endl;
        logOut() << "numregions = " << files.size() << std::endl;
        fail(
            "The number of detector regions does not match the number of off-axis angles.  "
            "Aborting...");
    }
    return merzoq::setupregionstruct(files);
}

bool isInRegion(std::span<const merzoq::Region> regions, std::size_t direction, double x,
                double y) {
    // The test for no regions must come first, as there is then nothing to index. Otherwise
    // direction must be below the number of regions.
    return regions.empty() || fits_in_region(x, y, regions[direction].get());
}

}  // namespace photonhistory

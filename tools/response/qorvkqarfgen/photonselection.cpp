/*
 * Sorts traced photons into those the detector sees and those it loses, and sums up the former.
 * add puts each photon through a chain of tests, and the first one it fails decides which counter
 * rises; accept adds the rest to the sums by energy, off-axis bin, block and pixel group. The
 * exposure image of the current bin is kept between calls, so photons that come ordered by
 * direction need few lookups. The detector and the regions are held by reference and must outlive
 * the selection.
 */
#include "photonselection.h"

#include <cmath>
#include <limits>

#include "photonhistory/regions.h"

namespace qorvkqarfgen {
namespace {

// No direction has this number, so the first photon with a double reflection fetches an exposure
// image.
constexpr std::size_t noBin = std::numeric_limits<std::size_t>::max();

}  // namespace

PhotonSelection::PhotonSelection(const Detector& detector,
                                 const std::vector<merzoq::Region>& regions, Exposures exposures,
                                 const Sizes& sizes)
    : detector_(detector), regions_(regions), exposures_(std::move(exposures)), bin_(noBin) {
    sums_.weights.assign(sizes.energies, std::vector<double>(sizes.directions));
    sums_.qeGroups.resize(detector.efficiencies.qe.count);
    sums_.contaminationGroups.resize(detector.efficiencies.contamination.count);
    sums_.blocks.resize(sizes.blocks);
}

void PhotonSelection::add(const photonhistory::ArrivedPhoton& photon,
                          const photonhistory::TracedPhotons::Origin& origin) {
    PhotonSums::Counts& counts = sums_.counts;
    ++counts.rows;
    if (!merzoq::ChkDblRefl(photon.path)) {
        ++counts.otherPath;
        return;
    }
    // exposure_ points into what exposures_ returned, so that image must stay valid until the bin
    // changes.
    if (origin.direction != bin_) {
        bin_ = origin.direction;
        exposure_ = &exposures_(bin_);
    }
    const photonhistory::DetPosition place = detector_.toDet(photon.x, photon.y);
    const auto pixel = detector_.grid.at(place);
    // The tests below use the pixel, so this one has to come first.
    if (!pixel)
        ++counts.besidePixels;
    else if (detector_.efficiencies.qe.group[pixel->x][pixel->y] < 0)
        ++counts.withoutQe;
    else if (!passesFilter(photon))
        ++counts.besideFilter;
    else if (!isInRegion(*pixel))
        ++counts.besideRegion;
    else
        accept(*pixel, origin);
}

bool PhotonSelection::passesFilter(const photonhistory::ArrivedPhoton& photon) const {
    if (!detector_.hasFilter) return true;
    // Photons fly towards smaller z, so this goes back to where they came through the filter.
    const double height = detector_.efficiencies.filterheight;
    // The slope times the height gives the shift: at height 10, x = 0.5, xdir = -0.16 and zdir =
    // -1 lead back to 0.5 + 1.6 = 2.1.
    const double x = photon.x + height * photon.xdir / photon.zdir;
    const double y = photon.y + height * photon.ydir / photon.zdir;
    return std::hypot(x, y) <= detector_.efficiencies.filterradius;
}

bool PhotonSelection::isInRegion(const Pixel& pixel) const {
    // Like an event, a photon counts where its pixel's centre lies: regions that share out the
    // pixels share out the area too.
    return photonhistory::isInRegion(regions_, bin_, static_cast<double>(pixel.x) + 1,
                                     static_cast<double>(pixel.y) + 1);
}

void PhotonSelection::accept(const Pixel& pixel,
                             const photonhistory::TracedPhotons::Origin& origin) {
    const auto& [x, y] = pixel;
    ++sums_.counts.accepted;
    ++sums_.blocks[origin.block];
    // A pixel exposed for a quarter of the bin's time and half free adds 0.25 * 0.5 = 0.125. The
    // group sums below count whole photons instead.
    sums_.weights[origin.energy][bin_] += (*exposure_)[x][y] * detector_.pixelWeights[x][y];
    ++sums_.qeGroups[detector_.efficiencies.qe.group[x][y]];
    ++sums_.contaminationGroups[detector_.efficiencies.contamination.group[x][y]];
}

}  // namespace qorvkqarfgen

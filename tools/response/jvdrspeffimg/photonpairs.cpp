/*
 * Turns traced photons into exposure for each RAW pixel. momentsOf first brings the time bins to
 * mm; then add takes one photon at a time, books it for the telescope and, if it lies in the
 * region, lets hit try it at the moments of its direction. The results gather in sums_, with one
 * entry for each energy, and in blocks_, which counts photons by direction and energy. Landing
 * places, axis, baffle and pixel edges share one frame, mm along RAW.
 */
#include "photonpairs.h"

#include <algorithm>
#include <iterator>

namespace jvdrspeffimg {
namespace {

/// Where a photon came through an aperture, as seen from the place where it would land, and how far
/// from the middle it may have been.
struct Passage {
    // The photon flies straight, so at some height it was height times slope away from its landing
    // place: with a slope of 0.01, an opening at 100 mm is passed 1 mm aside.
    Passage(const Aperture& aperture, double xslope, double yslope)
        : dx(aperture.height * xslope),
          dy(aperture.height * yslope),
          squaredRadius(aperture.radius * aperture.radius) {}
    bool isOpen(double x, double y) const {
        return (x + dx) * (x + dx) + (y + dy) * (y + dy) <= squaredRadius;
    }
    double dx, dy, squaredRadius;
};

/// The detector's outer edges belong to its pixels.
struct Span {
    explicit Span(const RawAxis& axis)
        : lower(axis.lowermm()), upper(axis.uppermm()), scale(axis.scale), last(axis.size - 1) {}
    bool holds(double place) const { return place >= lower && place <= upper; }
    // Needs a place that holds accepts, since the cast cuts towards zero. With eight pixels of 0.5
    // mm between 0.25 and 4.25 mm, the place 4.25 gives 8 and is brought back to 7, the last
    // pixel.
    long pixelAt(double place) const {
        return std::min(static_cast<long>((place - lower) / scale), last);
    }
    double lower, upper, scale;
    long last;
};

}  // namespace

std::vector<std::vector<Moment>> momentsOf(const std::vector<std::vector<TimeBin>>& groups,
                                           const RawGrid& raw, const Baffle& baffle) {
    const auto& [x, y] = raw;
    const double xcen = (x.lowermm() + x.uppermm()) / 2, ycen = (y.lowermm() + y.uppermm()) / 2;
    // The baffle's distance from the middle of RAW, which is what the bin's angle turns; the shift
    // by deltaraw comes after the turn.
    const double dx = baffle.xcen * x.scale - xcen, dy = baffle.ycen * y.scale - ycen;
    std::vector<std::vector<Moment>> moments(groups.size());
    for (std::size_t group = 0; group < groups.size(); ++group)
        for (const TimeBin& bin : groups[group])
            moments[group].push_back(
                {bin.axisx * x.scale, bin.axisy * y.scale,
                 xcen + bin.cosangle * dx - bin.sinangle * dy + bin.deltarawx * x.scale,
                 ycen + bin.sinangle * dx + bin.cosangle * dy + bin.deltarawy * y.scale,
                 bin.exposure});
    return moments;
}

double exposureOf(const std::vector<Moment>& moments) {
    double exposure = 0;
    for (const Moment& moment : moments) exposure += moment.exposure;
    return exposure;
}

// directions must not be empty, as the first one tells the number of energies. The sums read it
// from the member, which is set before them because it is declared before them.
PhotonPairs::PhotonPairs(const Imager& imager, std::vector<std::vector<Moment>> moments,
                         std::vector<photonhistory::TracedDirection> directions, std::size_t blocks)
    : imager_(imager),
      moments_(std::move(moments)),
      directions_(std::move(directions)),
      sums_(directions_.front().photons.size(),
            {.hits = std::vector<double>(imager.raw.x.size * imager.raw.y.size)}),
      blocks_(blocks) {
    std::ranges::transform(moments_, std::back_inserter(exposures_), exposureOf);
}

bool PhotonPairs::add(const photonhistory::ArrivedPhoton& photon,
                      const photonhistory::TracedPhotons::Origin& origin) {
    if (!merzoq::ChkDblRefl(photon.path)) return false;
    const std::vector<Moment>& moments = moments_[origin.direction];
    // With 100 traced photons the share is 0.01, so a photon whose moments last 40 s adds 0.4 s to
    // fromTelescope.
    const double share = 1 / directions_[origin.direction].photons[origin.energy];
    AtEnergy& sum = sums_[origin.energy];
    // Booked before region and detector are looked at: the hits are later divided by this sum,
    // which has to hold the photons that miss as well.
    sum.fromTelescope += exposures_[origin.direction] * share;
    ++sum.photonCount;
    const photonhistory::DetPosition place = imager_.toRegion(photon.x, photon.y);
    if (!photonhistory::isInRegion(imager_.regions, origin.direction, place.x, place.y))
        return false;
    const long long hitCount = hit(photon, moments, share, sum.hits);
    sum.hitCount += hitCount;
    // A photon counts once, at however many moments it hits.
    if (hitCount > 0 || moments.empty()) ++blocks_[origin.block];
    return true;
}

long long PhotonPairs::hit(const photonhistory::ArrivedPhoton& photon,
                           const std::vector<Moment>& moments, double share,
                           std::vector<double>& hits) const {
    const photonhistory::DetPosition fromAxis = imager_.toDetector(photon.x, photon.y);
    // The ratio doesn't depend on the sign of zdir. Slopes belong to the photon and not to the
    // moment, so both passages are worked out once before the loop.
    const double xslope = photon.xdir / photon.zdir, yslope = photon.ydir / photon.zdir;
    const Passage first(imager_.apertures[0], xslope, yslope);
    const Passage second(imager_.apertures[1], xslope, yslope);
    const Span columns(imager_.raw.x), rows(imager_.raw.y);
    long long hitCount = 0;
    for (const Moment& moment : moments) {
        const double x = moment.axisx + fromAxis.x, y = moment.axisy + fromAxis.y;
        if (!columns.holds(x) || !rows.holds(y)) continue;
        const double baffledx = x - moment.bafflex, baffledy = y - moment.baffley;
        if (!first.isOpen(baffledx, baffledy) || !second.isOpen(baffledx, baffledy)) continue;
        hits[rows.pixelAt(y) * imager_.raw.x.size + columns.pixelAt(x)] += moment.exposure * share;
        ++hitCount;
    }
    return hitCount;
}

}  // namespace jvdrspeffimg

/*
 * Reads a ray-trace history from one open file and matches it with the off-axis bins of an
 * exposure map. The constructor of TracedPhotons turns the input table into consecutive blocks of
 * photon numbers, among which originOf looks a number up without touching the file. ArrivedPhotons
 * moves the same file back to the photon table and steps through it, so it has to be constructed
 * after TracedPhotons. checkDirections compares the joined directions with the map.
 */
#include "photonhistory.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "arithmetic/angles.h"
#include "exposuremap/exposuremap.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"
#include "text/text.h"

using exposuremap::OffAxisPlace;
using qorlog::fail;
using qorlog::logWarning;

namespace photonhistory {
namespace {

constexpr int photonTable = 2, inputTable = 3;  // HDUs

// Rounds a bin's share of the bins to whole directions, but gives even an empty bin one, as each
// bin needs a direction. With 4 bins, a share of 0.6 gives 2.9, cut to 2, and one of 0.1 gives
// 0.9, cut to 0 and raised to 1.
long long directionsOf(double fraction, std::size_t bins) {
    constexpr double rounding = 1e-6;
    // Negating the test refuses NaN too, and the upper limit keeps the cast below in range.
    if (!(fraction >= 0 && fraction <= 1 + rounding))
        fail("the exposure map has a FRACTION of " + std::to_string(fraction) +
             ", which is no share of its time");
    return std::max(1LL, static_cast<long long>(fraction * static_cast<double>(bins) + 0.5));
}

/// In arcmin.
double distance(const TracedDirection& traced, const OffAxisPlace& place) {
    // Only the difference of the azimuths counts, through its sine and cosine, so 359 and 1
    // degrees are 2 apart.
    const double between = angles::radians(traced.azimuth - place.azimuth);
    return std::hypot(traced.theta - place.theta * std::cos(between),
                      place.theta * std::sin(between));
}

}  // namespace

TracedPhotons::TracedPhotons(qorfits::FilePtr history) {
    qorfits::move(history, photonTable);
    qormission::checkEmptyTable(history, qorfits::fileName(history));
    geometricArea = qorfits::getKeyValDbl(history, "GEOMAREA");
    if (!(geometricArea > 0)) fail(qorfits::fileName(history) + ": GEOMAREA must be positive");
    total = qorfits::getKeyValLLong(history, "TOTNPHOT");
    if (qorfits::keywordExists(history, "SRCMDL"))
        sourceModel = qorfits::getKeyValStr(history, "SRCMDL");
    qorfits::move(history, inputTable);
    qormission::checkEmptyTable(history, qorfits::fileName(history));
    readBlocks(history);
    // There is a last block, since readBlocks refuses counts below 1. Its last number is the sum
    // of NUMPHOTONS over the rows read.
    if (blocks_.back().last != total)
        fail("Inconsistency in number of photons in raytracing event file");
}

void TracedPhotons::readBlocks(qorfits::FilePtr history) {
    const long long energyCount = qorfits::getKeyValLLong(history, "NUMENRG");
    sourceCount = qorfits::getKeyValLLong(history, "NOFFAXIS");
    // Dividing the rows instead of multiplying the counts can't overflow, and the tests before it
    // keep the divisor from being 0.
    if (energyCount < 1 || sourceCount < 1 || sourceCount > qorfits::numRows(history) / energyCount)
        fail("Attempt to read past end of raytracing event file; exiting");
    qorfits::convertColumns(history, {"ENERGY"}, "keV");
    qorfits::convertColumns(history, {"INITIALTHETA"}, "arcmin");
    qorfits::convertColumns(history, {"INITIALAZIMDIR"}, "deg");

    double energy = 0, theta = 0, azimuth = 0;
    long long photons = 0, number = 0;
    qorfits::Router row(history);
    row.connectScalar(qorfits::readOnly, "ENERGY", energy);
    row.connectScalar(qorfits::readOnly, "INITIALTHETA", theta);
    row.connectScalar(qorfits::readOnly, "INITIALAZIMDIR", azimuth);
    row.connectScalar(qorfits::readOnly, "NUMPHOTONS", photons, qorfits::ifNull(-1));
    qorfits::firstRow(history);
    for (long long source = 0; source < sourceCount; ++source)
        for (long long i = 0; i < energyCount; ++i, qorfits::nextRow(history)) {
            qorfits::readRow(history);
            // The sum is not finite if either angle isn't, and a null NUMPHOTONS arrives here as
            // -1.
            if (!std::isfinite(theta + azimuth) || photons < 0)
                fail(qorfits::fileName(history) + ": row " +
                     std::to_string(qorfits::currentRow(history)) +
                     " of INPUTPHOTONS has no valid direction or NUMPHOTONS");
            if (source == 0) energies.push_back(energy);
            // Only the previous direction is compared, so one that returns after another gets its
            // own entry. The test for source 0 comes first because directions is still empty then.
            if (i == 0 && (source == 0 || theta != directions.back().theta ||
                           azimuth != directions.back().azimuth))
                directions.push_back({theta, azimuth, std::vector<double>(energyCount)});
            directions.back().photons[i] += static_cast<double>(photons);
            // A row without photons makes a block that ends before it starts: it holds no number,
            // but still counts as a block.
            blocks_.push_back(
                {number + 1,
                 number + photons,
                 {directions.size() - 1, static_cast<std::size_t>(i), blocks_.size()}});
            number += photons;
        }
}

TracedPhotons::Origin TracedPhotons::originOf(long long number) {
    if (number < blocks_[current_].first || number > blocks_[current_].last) {
        const auto block = std::ranges::lower_bound(blocks_, number, {}, &Block::last);
        // The search finds the first block that ends at or after the number. For 0 that is the
        // first block, so numbers below 1 need their own test.
        if (number < 1 || block == blocks_.end())
            fail("ROWINDEX " + std::to_string(number) + " is none of the " + std::to_string(total) +
                 " photons traced");
        current_ = block - blocks_.begin();
    }
    return blocks_[current_].origin;
}

ArrivedPhotons::ArrivedPhotons(qorfits::FilePtr history) : history_(history), row_(history) {
    qorfits::move(history, photonTable);
    if (!qorfits::haveColumn(history, "ROWINDEX"))
        fail(qorfits::fileName(history) +
             " has no column ROWINDEX: trace the photons with resplaneonly=yes");
    qorfits::convertColumns(history, {"FINALXPOS", "FINALYPOS"}, "mm");
    // A null becomes 0, which originOf refuses.
    row_.connectScalar(qorfits::readOnly, "ROWINDEX", photon_.number, qorfits::ifNull(0));
    row_.connectScalar(qorfits::readOnly, "PATHCODE", photon_.path);
    row_.connectScalar(qorfits::readOnly, "FINALXPOS", photon_.x);
    row_.connectScalar(qorfits::readOnly, "FINALYPOS", photon_.y);
    row_.connectScalar(qorfits::readOnly, "FINALXDIR", photon_.xdir);
    row_.connectScalar(qorfits::readOnly, "FINALYDIR", photon_.ydir);
    row_.connectScalar(qorfits::readOnly, "FINALZDIR", photon_.zdir);
}

bool ArrivedPhotons::next() {
    if (started_) qorfits::nextRow(history_);
    started_ = true;
    if (!qorfits::readOK(history_)) return false;
    qorfits::readRow(history_);
    return true;
}

long long directionsFor(const std::vector<double>& fractions) {
    long long directions = 0;
    for (const double fraction : fractions) directions += directionsOf(fraction, fractions.size());
    return directions;
}

std::string whatToTrace(qorfits::FilePtr map) {
    const std::vector<OffAxisPlace> places = exposuremap::readPlaces(map);
    if (places.empty()) return "";
    std::ostringstream angles, azimuths;
    for (const auto& [angle, azimuth, fraction] : places)
        for (long long i = directionsOf(fraction, places.size()); i > 0; --i) {
            // Taken before the angle is written, as both streams need it. An azimuth of 0 becomes
            // 360 because a minus sign can't make 0 negative.
            const bool isFirst = angles.str().empty();
            angles << (isFirst ? "" : " ") << angle;
            // A negative first azimuth pairs all with the angles.
            azimuths << (isFirst ? "-" : " ") << (azimuth == 0 ? 360 : azimuth);
        }
    return "\nTrace the photons with offaxis=\"" + angles.str() + "\" roll=\"" + azimuths.str() +
           "\" resplaneonly=yes";
}

void checkDirections(const TracedPhotons& traced, const std::string& history, std::size_t bins,
                     qorfits::FilePtr map) {
    // The directions repeated for a longer bin are neighbours and were joined, so their number is
    // that of the bins and not the result of directionsFor.
    if (traced.directions.size() != bins)
        fail("the photons in " + history + " come from " +
             std::to_string(traced.directions.size()) + " directions, but " +
             qorfits::fileName(map) + " has " + std::to_string(bins) + " off-axis bins" +
             whatToTrace(map));
    constexpr double tolerance = 1;  // arcmin, in which an area changes by a few percent
    const std::vector<OffAxisPlace> places = exposuremap::readPlaces(map);
    // A map without places leaves nothing to compare. At 2 arcmin off the axis, azimuths 30
    // degrees apart lie 1.04 arcmin apart and cause the warning; at 1 arcmin they lie 0.52 apart
    // and don't.
    for (std::size_t i = 0; i < std::min(bins, places.size()); ++i)
        if (distance(traced.directions[i], places[i]) > tolerance) {
            logWarning(1) << "the photons in " << history << " come from other directions than "
                          << qorfits::fileName(map) << " has, and so does the effective area"
                          << whatToTrace(map) << std::endl;
            return;
        }
}

}  // namespace photonhistory

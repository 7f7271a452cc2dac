/*
 * Finds the share of an even field's photons that each RAW pixel detects. flatEfficiency cuts the
 * grid of energies down to the range from emin to emax, gets the quantum efficiencies there, and
 * weights their mean with the baffle's transmission. Efficiencies and result are indexed by x and
 * then y, but the baffle image by y and then x. checkQeInstrument stands apart and compares
 * nothing but the instrument.
 */
#include "efficiency.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "arithmetic/gridplace.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace jvdrspeffimg {
namespace {

/// The coarse energies of the flat field.
std::vector<double> flatEnergies(const Par& par, const std::vector<double>& coarse) {
    const std::string bound = par.doresponse() ? " energy bound=" : " flatfield energy bound=";
    const std::size_t low = gridplace::placeIn(coarse, par.emin).low;
    const std::size_t high = gridplace::placeIn(coarse, par.emax).low;
    logInfo(3) << "Located lower" << bound << low << std::endl;
    logInfo(3) << "Located upper" << bound << high << std::endl;
    // Both ends belong to the range, hence the 1: places 3 and 5 give three energies, and equal
    // places give one. The lower place mustn't be above the upper one.
    return {coarse.begin() + low, coarse.begin() + high + 1};
}

/// The share of the photons that the baffle lets through to each pixel; rows of pixels.
qorfits::Img2d<double> readBaffle(const Par& par, const RawGrid& raw) {
    const qorfits::OpenFile file(par.onaxisffile);
    qorfits::move(file, 1);
    qorfits::Img2d<double> rows;
    long long xsize = 0, ysize = 0;
    qorfits::readImage(file, rows, xsize, ysize);
    // flatEfficiency indexes the image with the RAW sizes and no further check, so they have to
    // agree exactly.
    if (xsize != raw.x.size || ysize != raw.y.size)
        fail("JVD baffle image size " + std::to_string(xsize) + " X " + std::to_string(ysize) +
             " not the expected RAW image size " + std::to_string(raw.x.size) + " X " +
             std::to_string(raw.y.size));
    // A single NaN would pass through the product into that pixel's result.
    for (const std::vector<double>& row : rows)
        if (!std::ranges::all_of(row, [](double value) { return std::isfinite(value); }))
            fail(par.onaxisffile + ": the baffle image has pixels without a value");
    logInfo(3) << "Read baffle image" << std::endl;
    return rows;
}

}  // namespace

void checkQeInstrument(const Par& par) {
    if (text::isNone(par.qefile)) return;
    const qorfits::OpenFile map(par.qefile, "QE");
    if (!text::isEqualNoCase(qorfits::getKeyValStr(map, "INSTRUME"), par.instrume))
        fail("MISMATCH between QE map INSTRUME keyword and INSTRUME parameter; exiting");
}

EfficiencyMap readEfficiencies(const Par& par, const RawGrid& raw,
                               const std::vector<double>& energies) {
    if (text::isNone(par.qefile))
        return {energies.size(), merzoq::Image<merzoq::LayerEfficiency>(
                                     raw.x.size, std::vector<merzoq::LayerEfficiency>(
                                                     raw.y.size, merzoq::LayerEfficiency{1}))};
    EfficiencyMap map = merzoq::readjvdqedata(par.qefile, raw.x.size, raw.y.size, energies);
    logInfo(3) << "Read QE data" << std::endl;
    return map;
}

merzoq::Image<double> flatEfficiency(const Par& par, const RawGrid& raw,
                                     const std::vector<double>& coarse) {
    const EfficiencyMap qemap = readEfficiencies(par, raw, flatEnergies(par, coarse));
    const qorfits::Img2d<double> baffle = readBaffle(par, raw);
    merzoq::Image<double> result(raw.x.size, std::vector<double>(raw.y.size));
    // Sums the layers and takes the plain mean over the energies, each with equal weight. With a
    // baffle of 0.8 and layer sums of 0.5 and 0.7 at two energies, the pixel gets 0.2 + 0.28 =
    // 0.48.
    for (const auto& pixels : qemap)
        for (long x = 0; x < raw.x.size; ++x)
            for (long y = 0; y < raw.y.size; ++y)
                result[x][y] += baffle[y][x] *
                                std::accumulate(pixels[x][y].begin(), pixels[x][y].end(), 0.0) /
                                static_cast<double>(qemap.size());
    return result;
}

}  // namespace jvdrspeffimg

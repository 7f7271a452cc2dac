/*
 * Reads from an exposure map or an instrument map what the effective area depends on: the time in
 * each off-axis bin, the detector's geometry and, for the calorimeter, its filter and gate valve.
 * Keywords come from the extension that the file stands at, so the move to the right table must
 * precede the readers. Afterwards PixelExposure uses the open file to get the pixels' exposure bin
 * by bin.
 */
#include "exposuremap.h"

#include <limits>

#include "exposuremap/filterwheel.h"
#include "libqorlog_1.0/report.h"
#include "parametervalues/calibrationparameter.h"
#include "photonhistory/photonhistory.h"
#include "qorgen.h"
#include "skyregion.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logWarning;

namespace qorvkqarfgen {
namespace {

void readHistogram(ExposureMap& map) {
    // Where all pixels were on, the table is empty.
    if (!qorfits::HDUExists(map.file, exposuremap::partialPixelsName(0)))
        logWarning(1) << qorfits::fileName(map.file) << " doesn't tell when pixels were off, so "
                      << "they count all the time: make it with outmaptype=EXPOSURE" << std::endl;
    qorfits::move(map.file, "OFFAXISHIST");
    const long long rows = qorfits::numRows(map.file);
    const long long bins = qorfits::getKeyValLLong(map.file, "NUMEXMAP");
    // Keeps the resize below from asking for more bins than the table has rows.
    if (bins < 1 || bins > rows)
        fail("OFFAXISHIST of " + qorfits::fileName(map.file) + " has " + std::to_string(rows) +
             " rows, but NUMEXMAP is " + std::to_string(bins));
    map.tstart = qorfits::getKeyValDbl(map.file, "TSTART");
    map.fractions = exposuremap::readFractions(map.file);
    // Needs the fractions of the whole table, so it must run before they are cut down to the bins
    // in use.
    map.rayDirections = photonhistory::directionsFor(map.fractions);
    map.fractions.resize(bins);
}

void readFocalPlane(ExposureMap& map) {
    const auto read = [&](const char* key) { return qorfits::getKeyValDbl(map.file, key); };
    map.focalPlane = {.optaxisx = read("OPTAXISX"),
                      .optaxisy = read("OPTAXISY"),
                      .detxscl = read("DET_XSCL"),
                      .detyscl = read("DET_YSCL"),
                      .optxflip = read("OPTXFLIP"),
                      .optyflip = read("OPTYFLIP"),
                      .rotation = read("OPT_ROTD")};
}

PixelEdges readEdges(qorfits::FilePtr file, const std::string& axis, const std::string& sizeKey,
                     double gap) {
    const long long size = qorfits::getKeyValLLong(file, sizeKey);
    // The map counts pixels in columns of 16 bits.
    if (size < 1 || size > std::numeric_limits<short>::max())
        fail(qorfits::fileName(file) + ": " + sizeKey + " is " + std::to_string(size));
    return pixelEdges(size, qorfits::getKeyValDbl(file, "CRPIX" + axis),
                      qorfits::getKeyValDbl(file, "CRVAL" + axis),
                      qorfits::getKeyValDbl(file, "CDELT" + axis), gap);
}

// The gap is divided by the detector scales, so readFocalPlane must have run.
void readPixels(ExposureMap& map, bool isCalorimeter) {
    double gap = 0;
    if (isCalorimeter) {
        const double mm = qorfits::getKeyValDbl(map.file, "QMVPXGAP");
        const double width = qorfits::getKeyValDbl(map.file, "QMVPXWID");
        // Squared, as the gap takes its part along both axes: a width of 0.8 and a gap of 0.2
        // leave 0.8 * 0.8 = 0.64 of the area.
        map.pixelAreaShare = width / (mm + width) * width / (mm + width);
        // Photons in the gaps are left out by that share, so that the edges nearly touch here.
        gap = mm * 1e-6;
    }
    map.grid = PixelGrid(readEdges(map.file, "1", "DET_XSIZ", gap / map.focalPlane.detxscl),
                         readEdges(map.file, "2", "DET_YSIZ", gap / map.focalPlane.detyscl),
                         isCalorimeter);
}

void readFilter(Par& par, ExposureMap& map) {
    map.filter = qorfits::getKeyValStr(map.file, "FILTER");
    const exposuremap::Filter* filter = exposuremap::findFilter(map.filter);
    if (!filter)
        logWarning(1) << "FILTER '" << map.filter
                      << "' isn't known; the area is that without a filter" << std::endl;
    else if (!filter->codeName && !text::isNone(par.fwfile) &&
             !text::isEqualNoCase(par.fwfile, "QUIRN"))
        logWarning(1) << "fwfile isn't used, as FILTER of " << par.emapfile << " is '" << map.filter
                      << "'" << std::endl;
    // An unknown filter and one without a codeName both count as open. A name that begins with
    // OPEN is kept, and others become OPEN1.
    if (!filter || !filter->codeName) {
        if (!qorgen::strtoupper(map.filter).starts_with("OPEN")) map.filter = "OPEN1";
        return;
    }
    // Must look at the parameter as the user gave it, since the next statement overwrites fwfile
    // with the resolved name.
    map.hasFilter = !text::isNone(par.fwfile);
    par.fwfile = parametervalues::resolveParameter("fwfile", par.fwfile,
                                                   {.fileType = "filter wheel",
                                                    .instrument = par.instrume,
                                                    .codeName = filter->codeName,
                                                    .telescope = par.telescop});
}

void readGateValve(const Par& par, ExposureMap& map) {
    // A map without the keyword counts as open. A closed valve matters only if there is a file
    // that says what it lets through.
    const bool isKnown = qorfits::keywordExists(map.file, "GATEVALV");
    const std::string state = isKnown ? qorfits::getKeyValStr(map.file, "GATEVALV") : "OPEN";
    map.gateValveClosed =
        !text::isNone(par.gatevalvefile) && qorgen::strtoupper(state).starts_with("CLOSE");
}

}  // namespace

void readExposureMap(Par& par, ExposureMap& map) {
    qorfits::open(par.emapfile, "", &map.file);
    qorfits::move(map.file, 1);
    checkSkyRegion(map.file, par.skyregfile);

    const bool isExposureMap = qorfits::HDUExists(map.file, "OFFAXISHIST");
    // An instrument map leaves fractions empty and rayDirections and tstart at 0, as it has no
    // histogram.
    if (isExposureMap)
        readHistogram(map);
    else
        qorfits::move(map.file, "INSTMAP");
    if (qorfits::getKeyValStr(map.file, "INSTRUME") != par.instrume)
        fail("Mismatch between exposure map file and .par file INSTRUME");
    const bool isCalorimeter = par.instrume == "QMV";
    if (!isCalorimeter && par.instrume != "ZRP")
        fail("Effective areas are for the instruments ZRP and QMV, not " + par.instrume);

    readFocalPlane(map);
    readPixels(map, isCalorimeter);
    // Leaves filter empty for ZRP, by which writeResults in main.cpp knows that there is none to
    // pass on.
    if (!isCalorimeter) return;
    // Stands for an instrument map, which is read no further; readFilter replaces it for an
    // exposure map.
    map.filter = "OPEN1";
    if (!isExposureMap) return;
    readGateValve(par, map);
    readFilter(par, map);
}

// Every pixel starts as fully exposed, which read() relies on. The map is held by reference and
// must outlive this object.
PixelExposure::PixelExposure(const ExposureMap& map)
    : map_(map), shares_(map.grid.columns(), std::vector<double>(map.grid.rows(), 1)) {}

const merzoq::Image<double>& PixelExposure::read(std::size_t bin) {
    // Undoes the last bin's changes, and so must come before partial_ is replaced; otherwise those
    // pixels would keep their old shares.
    for (const auto& [x, y, fraction] : partial_) shares_[x - 1][y - 1] = 1;
    partial_ =
        exposuremap::readPartialPixels(map_.file, bin, map_.grid.columns(), map_.grid.rows());
    // Pixels count from 1 in the table: an entry (3, 5, 0.25) sets shares_[2][4] to 0.25.
    for (const auto& [x, y, fraction] : partial_) shares_[x - 1][y - 1] = fraction;
    return shares_;
}

}  // namespace qorvkqarfgen

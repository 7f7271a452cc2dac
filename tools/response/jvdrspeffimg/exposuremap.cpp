/*
 * Collects what the program needs to know about the exposure: the map's keywords, RAW grid,
 * fractions and good times, and the path of the optical axis in time. readExposureMap has to run
 * first, because readTimeBins works from the open file, the keywords, the grid and the good times
 * that it leaves in the map. The time bins come from the attitude file or, without one, from the
 * good times with the axis at a fixed place. Offsets from a second file are then laid over the
 * same bins, and bins with nulls are dropped.
 */
#include "exposuremap.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "exposuremap/exposuremap.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "merzoq.h"
#include "qorgen.h"
#include "qormission.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace jvdrspeffimg {
namespace {

/// Sizes and scales.
double readPositive(qorfits::FilePtr file, const std::string& key) {
    const double value = qorfits::getKeyValDbl(file, key);
    // Put as a negation so that NaN fails as well.
    if (!(value > 0)) fail(qorfits::fileName(file) + ": " + key + " must be positive");
    return value;
}

void readCRKeywords(qorfits::FilePtr file, CRKeywords& keys) {
    const struct {
        const char* name;
        double& value;
    } numbers[] = {
        {"RA_PNT", keys.rapnt},      {"DEC_PNT", keys.decpnt},    {"RA_NOM", keys.ranom},
        {"DEC_NOM", keys.decnom},    {"PA_NOM", keys.panom},      {"DETXFLIP", keys.detxflip},
        {"DETYFLIP", keys.detyflip}, {"FOC_XOFF", keys.focxoff},  {"FOC_YOFF", keys.focyoff},
        {"FOC_ROTD", keys.focrotd},  {"OPTAXISX", keys.optaxisx}, {"OPTAXISY", keys.optaxisy},
        {"OPTXFLIP", keys.optxflip}, {"OPTYFLIP", keys.optyflip}, {"OPT_ROTD", keys.optrotd}};
    // The entries are const, but the references in them still write through to keys.
    for (const auto& [name, value] : numbers) value = qorfits::getKeyValDbl(file, name);
    const struct {
        const char* name;
        double& value;
    } scales[] = {{"RAW_XSCL", keys.rawxscl},
                  {"RAW_YSCL", keys.rawyscl},
                  {"DET_XSCL", keys.detxscl},
                  {"FOC_XSCL", keys.focxscl},
                  {"FOCALLEN", keys.focallen}};
    // CRKeywords divides by focxscl and focallen, so a zero mustn't get through.
    for (const auto& [name, value] : scales) value = readPositive(file, name);
    const struct {
        const char* name;
        long& value;
    } sizes[] = {{"ACT_XSIZ", keys.actxsiz}, {"ACT_YSIZ", keys.actysiz},
                 {"DET_XSIZ", keys.detxsiz}, {"DET_YSIZ", keys.detysiz},
                 {"FOC_XSIZ", keys.focxsiz}, {"FOC_YSIZ", keys.focysiz}};
    for (const auto& [name, value] : sizes) value = static_cast<long>(readPositive(file, name));
}

// axis is the number at the end of the FITS keywords: "1" reads CRPIX1, CRVAL1 and CDELT1.
RawAxis readAxis(qorfits::FilePtr file, const std::string& axis, double scale) {
    // The image is square.
    return {.size = static_cast<long>(readPositive(file, "RAW_XSIZ")),
            .crpix = qorfits::getKeyValDbl(file, "CRPIX" + axis),
            .crval = qorfits::getKeyValDbl(file, "CRVAL" + axis),
            .cdelt = qorfits::getKeyValDbl(file, "CDELT" + axis),
            .scale = scale};
}

void checkInstrument(const Par& par, qorfits::FilePtr file) {
    // A map that doesn't name its instrument is accepted.
    if (!qorfits::keywordExists(file, "INSTRUME")) return;
    const std::string instrument = qorfits::getKeyValStr(file, "INSTRUME");
    if (!text::isEqualNoCase(instrument, par.instrume))
        fail(par.emapfile + " is the exposure map of " + instrument + ", not of " + par.instrume);
}

// Needs the fractions, whose number is that of the bins. It appends, so goodTimes has to be empty
// before; then goodTimes[i] belongs to fractions[i].
void readGoodTimes(ExposureMap& map) {
    for (std::size_t bin = 0; bin < map.fractions.size(); ++bin)
        map.goodTimes.push_back(exposuremap::readIntervals(map.file, bin));
    logInfo(3) << "Read GTIEXPnnn extensions" << std::endl;
}

// The pointer to a member lets readMotion fill different parts of the same bins from different
// files.
struct MotionColumn {
    const char* name;
    double TimeBin::* member;
};

/// Fills the columns' members of the bins, one for every so many rows. Returns the number of rows.
long long readMotion(const std::string& name, const std::vector<MotionColumn>& columns,
                     int sampling, std::vector<TimeBin>& bins) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file);
    qormission::checkEmptyTable(file, name);
    const long long rows = qorfits::numRows(file);
    // Rows left over at the end are dropped: 10 rows with a sampling of 3 give 3 bins, from rows
    // 1, 4 and 7. sampling mustn't be 0. Bins from an earlier call keep their contents if the
    // number stays the same.
    bins.resize(rows / sampling);
    TimeBin bin;
    qorfits::Router row(file);
    for (const auto& [column, member] : columns) {
        // Times are brought to seconds; the other columns are taken in the unit they have.
        if (member == &TimeBin::time) qorfits::convertColumns(file, {column}, "s");
        row.connectScalar(qorfits::readOnly, column, bin.*member);
    }
    for (std::size_t i = 0; i < bins.size(); ++i) {
        // Loads the bin before the row is read over it, so that members without a column in this
        // call survive. Otherwise the offset file would wipe out the time and the axis from the
        // attitude file.
        bin = bins[i];
        qorfits::gotoRow(file, static_cast<long long>(i) * sampling + 1);
        qorfits::readRow(file);
        bins[i] = bin;
    }
    return rows;
}

/// Fails where the optical axis never meets the detector.
void checkAxis(const Par& par, const RawGrid& raw, const std::vector<TimeBin>& bins) {
    const auto isOnDetector = [&](const TimeBin& bin) {
        return raw.x.holds(bin.axisx) && raw.y.holds(bin.axisy);
    };
    // One bin on the detector is enough, and having no bins at all is no failure here.
    if (bins.empty() || std::ranges::any_of(bins, isOnDetector)) return;
    std::ostringstream text;
    text << (text::isNone(par.dattfile) ? "OPTAXISX and OPTAXISY of " + par.emapfile : par.dattfile)
         << " put the optical axis beside the detector, at RAW pixel " << bins.front().axisx << ", "
         << bins.front().axisy;
    fail(text.str());
}

bool hasNull(const TimeBin& bin) {
    // NaN in any member makes the whole sum NaN.
    return std::isnan(bin.time + bin.axisx + bin.axisy + bin.deltarawx + bin.deltarawy +
                      bin.sinangle + bin.cosangle);
}

/// The RAW pixel of the optical axis, which the keywords give in DET: the middles of both lie on
/// each other as long as nothing moves.
std::pair<double, double> nominalAxis(const ExposureMap& map) {
    // Takes the distance from the middle of DET, flips it and adds it to the middle of RAW, pixel
    // for pixel without scaling. With 60 pixels on both, DET 35.5 and a flip of -1, coordinate()
    // gets 30 - (35.5 - 30.5) = 25.
    const auto toRaw = [](const RawAxis& raw, double det, long detSize, double flip) {
        return raw.coordinate(static_cast<double>(raw.size) / 2 + flip * (det - centreOf(detSize)));
    };
    const CRKeywords& keys = map.crkeys;
    return {toRaw(map.raw.x, keys.optaxisx, keys.detxsiz, keys.detxflip),
            toRaw(map.raw.y, keys.optaxisy, keys.detysiz, keys.detyflip)};
}

std::vector<TimeBin> readMetrology(const Par& par, const ExposureMap& map) {
    std::vector<TimeBin> bins;
    long long rows = 0;
    if (text::isNone(par.dattfile)) {
        const auto [x, y] = nominalAxis(map);
        bins = binsOfGoodTimes(map.goodTimes, x, y);
    } else {
        // The file's times are set against the map's good times, which makes sense if both count
        // from the same date.
        keywordcheck::requireSameEpoch(exposuremap::readEpoch(map.file), par.dattfile);
        rows = readMotion(par.dattfile,
                          {{"TIME", &TimeBin::time},
                           {"RAWX_FLOAT", &TimeBin::axisx},
                           {"RAWY_FLOAT", &TimeBin::axisy}},
                          par.sampling, bins);
        logInfo(3) << "numvonkfiletimes=" << rows << std::endl;
    }
    const std::vector<MotionColumn> offsets{{"DELTARAWX", &TimeBin::deltarawx},
                                            {"DELTARAWY", &TimeBin::deltarawy},
                                            {"SINANGLE", &TimeBin::sinangle},
                                            {"COSANGLE", &TimeBin::cosangle}};
    // Whole row counts are compared, not bins: 10 and 11 rows would both give 3 bins at a sampling
    // of 3 and be paired unnoticed. Without an attitude file rows is still 0, so an offset file
    // with rows fails.
    if (!text::isNone(par.filtoffsetfile) &&
        readMotion(par.filtoffsetfile, offsets, par.sampling, bins) != rows)
        fail("VONK delta attitude file and offset file have different numbers of rows");
    return bins;
}

}  // namespace

void readExposureMap(const Par& par, ExposureMap& map) {
    qorfits::open(par.emapfile, "OFFAXISHIST", &map.file);
    checkInstrument(par, map.file);
    map.fractions = exposuremap::readFractions(map.file);
    // NUMEXMAP also guards the loop over the GTIEXPnnn tables, which takes its length from the
    // fractions.
    if (static_cast<long long>(map.fractions.size()) !=
        qorfits::getKeyValLLong(map.file, "NUMEXMAP"))
        fail("OFFAXISHIST should have NUMEXMAP rows, but does not");
    // Comes before the axes, which take their scales from crkeys.
    readCRKeywords(map.file, map.crkeys);
    map.raw = {readAxis(map.file, "1", map.crkeys.rawxscl),
               readAxis(map.file, "2", map.crkeys.rawyscl)};
    if (par.doresponse()) {
        map.tstart = qorfits::getKeyValDbl(map.file, "TSTART");
        // Otherwise no photon would find a pixel.
        for (const char* key : {"CDELT1", "CDELT2"}) readPositive(map.file, key);
    }
    logInfo(3) << "Read pixel format information" << std::endl;
    // Leaves OFFAXISHIST for the GTIEXPnnn tables, so the keywords above have to be read before.
    // DETNAM below is looked up where this ends.
    readGoodTimes(map);
    if (par.doresponse())
        map.detnam = qorgen::strtoupper(qorfits::getKeyValStr(map.file, "DETNAM"));
}

std::vector<TimeBin> readTimeBins(const Par& par, const ExposureMap& map) {
    std::vector<TimeBin> bins = readMetrology(par, map);
    // Where the cameras saw nothing, the bins around take over the time.
    std::erase_if(bins, hasNull);
    // Bins with a NaN time have to be gone by now, since NaN breaks the order that sorting relies
    // on. Bins of equal time keep their order.
    std::ranges::stable_sort(bins, {}, &TimeBin::time);
    // Checked after nulls are gone and the bins are sorted, so a failure reports the axis of the
    // earliest usable bin.
    checkAxis(par, map.raw, bins);
    return bins;
}

}  // namespace jvdrspeffimg

/*
 * Writes the parts of an exposure map file: the primary header, a histogram of off-axis bins,
 * tables of intervals and partial pixels, and an image. createExposureMap has to come first, as it
 * creates the file that the other functions add to. Keywords go to the current extension, so each
 * function adds or moves to its own before it writes them. Lists pair keyword names with members
 * of KeywordValues, so the same values can reach several headers.
 */
#include "exposuremapfile.h"

#include <algorithm>

#include "exposuremap/exposuremap.h"
#include "libqorlog_1.0/report.h"
#include "qormission.h"
#include "regridding/imageaxes.h"

using exposuremap::OffAxisBin;
using qorlog::logInfo;
using qorlog::logRow;

namespace qorexpmap {
namespace {

using qormission::keyword::copyAllKeywords;

const Keywords pointingKeywords{
    {"RA_PNT", &KeywordValues::m_ra_pnt, "[deg] Mean RA of optical axis"},
    {"DEC_PNT", &KeywordValues::m_dec_pnt, "[deg] Mean Dec of optical axis"},
    {"RA_NOM", &KeywordValues::m_ra_nom, "[deg] Mean RA of pointing"},
    {"DEC_NOM", &KeywordValues::m_dec_nom, "[deg] Mean Dec of pointing"},
    {"PA_NOM", &KeywordValues::m_pa_nom, "[deg] Mean roll of pointing"},
    {"RA_OBJ", &KeywordValues::m_ra_obj, "[deg] RA of target object"},
    {"DEC_OBJ", &KeywordValues::m_dec_obj, "[deg] Dec of target object"}};

// The same members as in pointingKeywords, but ordered and described for an image and without the
// target's position.
const Keywords imagePointingKeywords{
    {"RA_NOM", &KeywordValues::m_ra_nom, "[deg] Avg aspect point R.A."},
    {"DEC_NOM", &KeywordValues::m_dec_nom, "[deg] Avg aspect point Dec"},
    {"PA_NOM", &KeywordValues::m_pa_nom, "[deg] Avg position angle (roll)"},
    {"RA_PNT", &KeywordValues::m_ra_pnt, "[deg] Avg Optical axis R.A."},
    {"DEC_PNT", &KeywordValues::m_dec_pnt, "[deg] Avg Optical axis Dec"}};

void writeGeometry(qorfits::FilePtr file, const Instrument& instrument,
                   const KeywordValues& values) {
    writeKeywords(file, pointingKeywords, values);
    // RAW coordinates are described for detectors other than the calorimeter, which has its pixel
    // widths and filter described instead.
    if (!instrument.isCalorimeter()) {
        qorfits::writeKeyValDbl(file, "RAW_XSIZ", static_cast<double>(values.m_raw_xsiz),
                                "[pixels] RAW address space X size");
        writeKeywords(file, rawScaleKeywords, values);
    }
    writeKeywords(file, gridKeywords, values);
    if (instrument.isCalorimeter()) {
        writeKeywords(file, pixelWidthKeywords, values);
        writeKeywords(file, filterKeywords, values);
    }
    writeAxes(file, values);
}

// Combines a wedge's limits, which follow from its index and the grid, with its actual place,
// computed from the mean pointing during its time. The last value of the place is the share of the
// total exposure: 250 s of 1000 s give 0.25, so frame.exposure must not be 0.
OffAxisBin binOf(long long index, const WedgeExposure& wedge, const HistogramFrame& frame) {
    const Pointing pointing = wedge.meanPointing();
    const WedgeBounds bounds = getWedgeFromIndex(index, frame.grid);
    const OffAxis place = computeThetaPhi(frame.target.ra, pointing.ra_pnt, frame.target.dec,
                                          pointing.dec_pnt, pointing.roll);
    return {.place = {place.theta, place.phi, wedge.seconds() / frame.exposure},
            .thetaLow = bounds.thetaLow,
            .thetaHigh = bounds.thetaHigh,
            .azimuthLow = bounds.phiLow,
            .azimuthHigh = bounds.phiHigh,
            .seconds = wedge.seconds(),
            .ra = pointing.ra,
            .dec = pointing.dec,
            .roll = pointing.roll,
            .axisRa = pointing.ra_pnt,
            .axisDec = pointing.dec_pnt};
}

// number counts from 1 and is stored as such, while the callers derive the table's name from
// number - 1.
void addNumberedTable(qorfits::FilePtr file, const std::string& name, long long number,
                      const KeywordValues& values) {
    qorfits::addEmptyTbl(file, name);
    writeKeywords(file, originKeywords, values);
    qorfits::writeKeyValLLong(file, "GTINUMBR", number, "Number of GTI table");
}

void writeOrigin(qorfits::FilePtr file, const KeywordValues& values) {
    writeKeywords(file, originKeywords, values);
    qorfits::writeKeyValStr(file, "CREATOR", "qorexpmap", "Software that created this file");
}

void writeSkyAxes(qorfits::FilePtr image, const KeywordValues& values) {
    // Works on a copy, so the caller's axes stay as they are. The reference pixel is the centre of
    // the sky image on both axes and stands for the mean pointing.
    KeywordValues sky = values;
    sky.m_ctype1 = "RA---TAN";
    sky.m_ctype2 = "DEC--TAN";
    sky.m_crval1 = values.m_ra_nom;
    sky.m_crval2 = values.m_dec_nom;
    sky.m_crpix1 = sky.m_crpix2 = values.m_sky_center;
    sky.m_cdelt1 = values.m_skyx_inc;
    sky.m_cdelt2 = values.m_skyy_inc;
    writeAxes(image, sky);
    regridding::writeEquinox(image);
}

}  // namespace

void createExposureMap(const std::string& outfile, qorfits::FilePtr source,
                       const Instrument& instrument, const KeywordValues& values, double exposure,
                       qorfits::FilePtr& file) {
    qorfits::create(outfile, "", &file);
    logInfo(2) << "Created output file " << qorfits::fileName(file) << std::endl;
    // Copied before the file's own keywords are written, so that the source's values can't replace
    // them.
    copyAllKeywords(source, file, qormission::keyword::primary);
    writeOrigin(file, values);
    qorfits::writeKeyValDbl(file, "EXPOSURE", exposure, "Total exposure");
    // An image has its own.
    if (!instrument.hasImage()) writeAxes(file, values);
}

void writeHistogram(qorfits::FilePtr file, qorfits::FilePtr source, const Instrument& instrument,
                    const KeywordValues& values, const Wedges& wedges,
                    const HistogramFrame& frame) {
    qorfits::addEmptyTbl(file, "OFFAXISHIST");
    copyAllKeywords(source, file, qormission::keyword::events);
    writeOrigin(file, values);
    writeGeometry(file, instrument, values);
    logKeywords(values,
                {"CTYPE1", "CRVAL1", "CRPIX1", "CDELT1", "CTYPE2", "CRVAL2", "CRPIX2", "CDELT2"});
    std::vector<OffAxisBin> bins;
    // Each wedge gives one bin, so NUMEXMAP below is also the number of bins written.
    for (const auto& [index, wedge] : wedges) bins.push_back(binOf(index, wedge, frame));
    exposuremap::writeBins(file, bins);
    qorfits::writeKeyValLLong(file, "NUMEXMAP", static_cast<long long>(wedges.size()),
                              "Number of exposure maps");
    qorfits::writeKeyValLLong(file, "NUMTHETA", values.m_numtheta, "Number of unique theta bins");
    qorfits::writeKeyValDbl(file, "EXPOSURE", frame.exposure, "Total exposure");
}

void writeIntervals(qorfits::FilePtr file, long long number, const KeywordValues& values,
                    const std::vector<Interval>& intervals) {
    addNumberedTable(file, exposuremap::intervalsName(number - 1), number, values);
    // The first start and the last stop serve as limits, so there must be at least one interval
    // and they must be in order of time.
    qorfits::writeKeyValDbl(file, "TSTART", intervals.front().start, "Starting time of all GTI");
    qorfits::writeKeyValDbl(file, "TSTOP", intervals.back().stop, "Ending time of all GTI");
    exposuremap::writeIntervals(file, intervals);
}

void writePartialPixels(qorfits::FilePtr file, long long number, const KeywordValues& values,
                        const PixelRows<double>& shares) {
    std::vector<exposuremap::PartialPixel> pixels;
    // shares holds a row for each DETY, and the first row sets the width, so it can't be empty and
    // its rows need equal lengths.
    const int width = static_cast<int>(shares.front().size());
    const int height = static_cast<int>(shares.size());
    for (int detx = 1; detx <= width; ++detx)
        for (int dety = 1; dety <= height; ++dety) {
            const double share = shares[dety - 1][detx - 1];
            // Pixels with a full share get no row. A share of 0.4 at DETX 2 and DETY 3 is stored
            // as 2, 3, 0.4 but logged as 1,2, since the log counts from 0. A share of -1 is stored
            // as 0 and not logged.
            if (share >= 1) continue;
            pixels.push_back({detx, dety, std::max(share, 0.0)});
            if (share > 0)
                logRow() << "Wrote partial pixel " << detx - 1 << "," << dety - 1
                         << " fraction=" << share << "\n";
        }
    addNumberedTable(file, exposuremap::partialPixelsName(number - 1), number, values);
    exposuremap::writePartialPixels(file, pixels);
}

void writeImage(qorfits::FilePtr file, const PixelRows<float>& image, StopSystem system,
                const KeywordValues& values, long long mapCount) {
    // The image belongs in the primary array, which is number 1, while the current extension may
    // be a table added before. This is also why createExposureMap writes no axes there if an image
    // will follow.
    qorfits::move(file, 1);
    qorfits::writeImage(file, "", image);
    writeKeywords(file, originKeywords, values);
    // DET and FOC images get plain pixel axes; any other system is treated as sky and gets a
    // projection around the mean pointing.
    if (system == StopSystem::det)
        regridding::writePixelAxes(file, "DET", values.m_det_xsiz, values.m_det_ysiz);
    else if (system == StopSystem::foc)
        regridding::writePixelAxes(file, "FOC", values.m_foc_xsiz, values.m_foc_ysiz);
    else
        writeSkyAxes(file, values);
    writeKeywords(file, imagePointingKeywords, values);
    qorfits::writeKeyValLLong(file, "NUMEXMAP", mapCount, "Number of component maps");
    qorfits::writeKeyValLLong(file, "NUMTHETA", values.m_numtheta, "Number of unique theta bins");
}

}  // namespace qorexpmap

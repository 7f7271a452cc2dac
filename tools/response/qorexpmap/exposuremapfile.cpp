#include "exposuremapfile.h"

#include <algorithm>
#include <cstdio>

#include "libqorlog_1.0/report.h"
#include "outputcolumns/outputcolumns.h"
#include "qormission.h"

using outputcolumns::addColumn;
using outputcolumns::addColumns;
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

const Keywords imagePointingKeywords{
    {"RA_NOM", &KeywordValues::m_ra_nom, "[deg] Avg aspect point R.A."},
    {"DEC_NOM", &KeywordValues::m_dec_nom, "[deg] Avg aspect point Dec"},
    {"PA_NOM", &KeywordValues::m_pa_nom, "[deg] Avg position angle (roll)"},
    {"RA_PNT", &KeywordValues::m_ra_pnt, "[deg] Avg Optical axis R.A."},
    {"DEC_PNT", &KeywordValues::m_dec_pnt, "[deg] Avg Optical axis Dec"}};

/// A row of the histogram: arcmin, degrees and seconds.
struct HistogramRow {
    WedgeBounds bounds;
    OffAxis place;
    double seconds, fraction;
    Pointing pointing;
};

struct HistogramColumn {
    const char *name, *description;
};
constexpr HistogramColumn histogramColumns[] = {
    {"OFFAXISLO", "Lower bound of theta bin"},      {"OFFAXISHI", "Upper bound of theta bin"},
    {"OFFAXISVAL", "Average theta in bin"},         {"AZIMUTHLO", "Lower bound of phi bin"},
    {"AZIMUTHHI", "Upper bound of phi bin"},        {"AZIMUTH", "Average phi in bin"},
    {"TIMEINTERVAL", "Time with pointing in bin"},  {"FRACTION", "Fraction of time in bin"},
    {"RANOMXP", "Average spacecraft RA in bin"},    {"DECNOMXP", "Average spacecraft Dec in bin"},
    {"PA_NOMXP", "Average spacecraft Roll in bin"}, {"RA_PNT", "Average optical axis RA in bin"},
    {"DEC_PNT", "Average optical axis Dec in bin"}};

/// In the order of the columns.
std::array<double*, std::size(histogramColumns)> valuesOf(HistogramRow& row) {
    auto& [bounds, place, seconds, fraction, pointing] = row;
    return {&bounds.thetaLow, &bounds.thetaHigh, &place.theta,     &bounds.phiLow, &bounds.phiHigh,
            &place.phi,       &seconds,          &fraction,        &pointing.ra,   &pointing.dec,
            &pointing.roll,   &pointing.ra_pnt,  &pointing.dec_pnt};
}

void writeGeometry(qorfits::FilePtr file, const Instrument& instrument,
                   const KeywordValues& values) {
    writeKeywords(file, pointingKeywords, values);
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

HistogramRow rowOf(long long index, const WedgeExposure& wedge, const HistogramFrame& frame) {
    const Pointing pointing = wedge.meanPointing();
    return {getWedgeFromIndex(index, frame.grid),
            computeThetaPhi(frame.target.ra, pointing.ra_pnt, frame.target.dec, pointing.dec_pnt,
                            pointing.roll),
            wedge.seconds(), wedge.seconds() / frame.exposure, pointing};
}

void addNumberedTable(qorfits::FilePtr file, const char* name, long long number,
                      const KeywordValues& values) {
    char extension[40];
    std::snprintf(extension, sizeof extension, "%s%03lld", name, number);
    qorfits::addEmptyTbl(file, extension);
    writeKeywords(file, originKeywords, values);
    qorfits::writeKeyValLLong(file, "GTINUMBR", number, "Number of GTI table");
}

void writeOrigin(qorfits::FilePtr file, const KeywordValues& values) {
    writeKeywords(file, originKeywords, values);
    qorfits::writeKeyValStr(file, "CREATOR", "qorexpmap", "Software that created this file");
}

}  // namespace

void createExposureMap(const std::string& outfile, qorfits::FilePtr source,
                       const KeywordValues& values, qorfits::FilePtr& file) {
    qorfits::create(outfile, "", &file);
    logInfo(2) << "Created output file " << qorfits::fileName(file) << std::endl;
    copyAllKeywords(source, file, qormission::keyword::primary);
    writeOrigin(file, values);
    writeAxes(file, values);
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
    for (const auto& [name, description] : histogramColumns)
        addColumn(file, {name, "1D", description});
    qorfits::writeKeyValLLong(file, "NUMEXMAP", static_cast<long long>(wedges.size()),
                              "Number of exposure maps");
    qorfits::writeKeyValLLong(file, "NUMTHETA", values.m_numtheta, "Number of unique theta bins");
    qorfits::writeKeyValDbl(file, "EXPOSURE", frame.exposure, "Total exposure");

    HistogramRow row{};
    qorfits::Router columns(file);
    const auto rowValues = valuesOf(row);
    for (size_t i = 0; i < rowValues.size(); ++i)
        columns.connectScalar(qorfits::writeOnly, histogramColumns[i].name, *rowValues[i]);
    qorfits::firstRow(file);
    for (const auto& [index, wedge] : wedges) {
        row = rowOf(index, wedge, frame);
        qorfits::writeRow(file);
        qorfits::nextRow(file);
    }
}

void writeIntervals(qorfits::FilePtr file, long long number, const KeywordValues& values,
                    const std::vector<Interval>& intervals) {
    addNumberedTable(file, "GTIEXP", number, values);
    qorfits::writeKeyValDbl(file, "TSTART", intervals.front().start, "Starting time of all GTI");
    qorfits::writeKeyValDbl(file, "TSTOP", intervals.back().stop, "Ending time of all GTI");
    addColumns(file, {{"START", "1D", "Lower bound of GTI", "s"},
                      {"STOP", "1D", "Upper bound of GTI", "s"}});

    Interval interval;
    qorfits::Router columns(file);
    columns.connectScalar(qorfits::writeOnly, "START", interval.start);
    columns.connectScalar(qorfits::writeOnly, "STOP", interval.stop);
    qorfits::firstRow(file);
    for (const Interval& each : intervals) {
        interval = each;
        qorfits::writeRow(file);
        qorfits::nextRow(file);
    }
}

void writePartialPixels(qorfits::FilePtr file, long long number, const KeywordValues& values,
                        const PixelRows<double>& shares) {
    addNumberedTable(file, "PARTIALEXP", number, values);
    addColumns(file, {{"DETX", "1I", "DET X coordinate"},
                      {"DETY", "1I", "DET Y coordinate"},
                      {"FRACTION", "1E", "Fractional exposure time"}});

    int detx = 0, dety = 0;
    float fraction = 0;
    qorfits::Router columns(file);
    columns.connectScalar(qorfits::writeOnly, "DETX", detx);
    columns.connectScalar(qorfits::writeOnly, "DETY", dety);
    columns.connectScalar(qorfits::writeOnly, "FRACTION", fraction);
    qorfits::firstRow(file);
    const int width = static_cast<int>(shares.front().size());
    const int height = static_cast<int>(shares.size());
    for (detx = 1; detx <= width; ++detx)
        for (dety = 1; dety <= height; ++dety) {
            const double share = shares[dety - 1][detx - 1];
            if (share >= 1) continue;
            fraction = static_cast<float>(std::max(share, 0.0));
            qorfits::writeRow(file);
            qorfits::nextRow(file);
            if (share > 0)
                logRow() << "Wrote partial pixel " << detx - 1 << "," << dety - 1
                         << " fraction=" << fraction << "\n";
        }
}

void writeImage(qorfits::FilePtr file, const PixelRows<float>& image, const KeywordValues& values,
                long long mapCount) {
    qorfits::move(file, 1);
    qorfits::writeImage(file, "", image);
    KeywordValues sky = values;
    sky.m_ctype1 = "RA---TAN";
    sky.m_ctype2 = "DEC--TAN";
    sky.m_crval1 = values.m_ra_nom;
    sky.m_crval2 = values.m_dec_nom;
    sky.m_crpix1 = sky.m_crpix2 = values.m_sky_center;
    sky.m_cdelt1 = values.m_skyx_inc;
    sky.m_cdelt2 = values.m_skyy_inc;
    writeKeywords(file, originKeywords, sky);
    writeAxes(file, sky);
    writeKeywords(file, imagePointingKeywords, sky);
    qorfits::writeKeyValLLong(file, "NUMEXMAP", mapCount, "Number of component maps");
    qorfits::writeKeyValLLong(file, "NUMTHETA", values.m_numtheta, "Number of unique theta bins");
}

}  // namespace qorexpmap

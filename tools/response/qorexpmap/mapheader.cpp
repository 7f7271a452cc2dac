/*
 * Takes the geometry of an instrument from the header of its map and stores it in the
 * KeywordValues that the caller passes in. readInstrumentMap refuses a map of another instrument,
 * reads the keywords in groups that depend on the kind of instrument, checks the two pixel grids
 * and only then derives centres, scales and increments. The axis keywords are read after that, and
 * everything is logged last. The helpers share no state but the open file and the values, so the
 * order of the calls in readInstrumentMap is what keeps them correct.
 */
#include "mapheader.h"

#include "arithmetic/angles.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qorexpmap {
namespace {

// A map without INSTRUME is accepted; a name that differs by more than case ends the run.
void checkInstrument(qorfits::FilePtr map, const std::string& file, const Instrument& instrument) {
    if (!qorfits::keywordExists(map, "INSTRUME")) return;
    const std::string found = qorfits::getKeyValStr(map, "INSTRUME");
    if (!text::isEqualNoCase(found, instrument.name))
        fail("the instrument map " + file + " is for " + found + ", not for " + instrument.name);
}

// deriveGeometry takes the X size and scale for both axes, which holds only for square grids.
void checkGrids(const std::string& file, const KeywordValues& values) {
    if (values.m_det_xsiz != values.m_det_ysiz) fail("DET not square");
    if (values.m_foc_xsiz != values.m_foc_ysiz) fail("FOC not square");
    const auto size = [](long long pixels) { return static_cast<double>(pixels); };
    // Sizes become doubles so that one loop can test them with the scales. The negated comparison
    // refuses NaN as well as zero and negative values.
    for (const auto& [key, value] : {std::pair{"DET_XSIZ", size(values.m_det_xsiz)},
                                     {"FOC_XSIZ", size(values.m_foc_xsiz)},
                                     {"DET_XSCL", values.m_det_xscl},
                                     {"FOC_XSCL", values.m_foc_xscl},
                                     {"FOCALLEN", values.m_focallen}})
        if (!(value > 0)) fail("the instrument map " + file + " has no positive " + key);
}

void deriveGeometry(KeywordValues& values) {
    // Pixel centres have whole numbers from 1, so a grid of 6 pixels has its centre at (6 + 1) *
    // 0.5 = 3.5, between the third and the fourth.
    values.m_det_center = static_cast<double>(values.m_det_xsiz + 1) * 0.5;
    values.m_foc_center = static_cast<double>(values.m_foc_xsiz + 1) * 0.5;
    // The sky image has the size of the FOC image, hence the same centre.
    values.m_sky_center = values.m_foc_center;
    values.m_det_foc_ratio = values.m_det_xscl / values.m_foc_xscl;
    // Both lengths must be in the same unit. A focal length of 5600 and pixels of 0.8 give 7000
    // pixels per radian, so about 0.0082 degrees per pixel.
    values.m_pix_per_radian = values.m_focallen / values.m_foc_xscl;
    values.m_skyy_inc = angles::degrees(1 / values.m_pix_per_radian);
    // Right ascension grows to the left when north is up, hence the sign.
    values.m_skyx_inc = -values.m_skyy_inc;
}

void logValues(const Instrument& instrument, const KeywordValues& values) {
    logInfo(2) << "Keywords obtained from instrument map:" << std::endl;
    logKeywords(values, {"TELESCOP", "INSTRUME", "DETNAM", "OPTAXISX", "OPTAXISY", "FOCALLEN",
                         "FOC_XSCL", "DET_XSIZ", "FOC_XSIZ", "FOC_XOFF", "FOC_YOFF", "FOC_ROTD",
                         "OPT_ROTD", "OPTXFLIP", "OPTYFLIP"});
    if (instrument.hasImage())
        logKeywords(values, {"DET_XSCL", "DET_YSCL"});
    else
        logKeywords(values, {"RAW_XSCL", "RAW_YSCL"});
    logKeywords(values,
                {"CTYPE1", "CRVAL1", "CRPIX1", "CDELT1", "CTYPE2", "CRVAL2", "CRPIX2", "CDELT2"});
    if (instrument.isCalorimeter()) logKeywords(values, {"QMVPXWID", "QMVPXGAP"});

    logInfo(2) << "Values computed from the keyword values:" << std::endl;
    for (const auto& [label, value] : {std::pair{"DET center (X and Y) = ", values.m_det_center},
                                       {"FOC center (X and Y) = ", values.m_foc_center},
                                       {"SKY center (X and Y) = ", values.m_sky_center},
                                       {"Pixels per radian = ", values.m_pix_per_radian},
                                       {"SKYX increment [deg/pixel] = ", values.m_skyx_inc},
                                       {"SKYY increment [deg/pixel] = ", values.m_skyy_inc}})
        logInfo(2) << label << value << std::endl;
}

}  // namespace

void readInstrumentMap(const std::string& file, const Instrument& instrument,
                       KeywordValues& values) {
    const qorfits::OpenFile map(file);
    // HDUs count from 1 and the primary is the first, so 2 is the first extension.
    qorfits::move(map, 2);
    logInfo(2) << "Opened instrument map " << file << std::endl;
    checkInstrument(map, file, instrument);
    // The names come from the instrument, as the map may lack INSTRUME or spell it in another
    // case.
    values.m_instrume = instrument.name;
    values.m_detnam = instrument.detector;
    readKeywords(map, gridKeywords, values);
    // Without an image, the width of the map itself is the number of raw pixels.
    if (!instrument.hasImage()) values.m_raw_xsiz = qorfits::getKeyValLLong(map, "NAXIS1");
    if (instrument.isCalorimeter())
        readKeywords(map, pixelWidthKeywords, values);
    else
        readKeywords(map, rawScaleKeywords, values);
    if (instrument.hasImage() && qorfits::keywordExists(map, "RAW_XSIZ"))
        values.m_raw_xsiz = qorfits::getKeyValLLong(map, "RAW_XSIZ");
    // This must come before deriveGeometry, which divides by the FOC scale and, through the pixels
    // per radian, by the focal length.
    checkGrids(file, values);
    deriveGeometry(values);
    for (const Keywords& axis : axisKeywords) readKeywords(map, axis, values);
    logValues(instrument, values);
    logInfo(2) << "Closed instrument map" << std::endl;
}

}  // namespace qorexpmap

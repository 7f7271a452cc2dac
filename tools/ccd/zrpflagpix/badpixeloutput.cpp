/*
 * Writes the bad pixel image and reports how many pixels are of each kind. includedCcds reads from
 * the events which CCDs take part. writeBadPixelImage then sends the mask rows of those CCDs
 * through BadPixelImage, which looks up their flags, and writes the result with a legend. The
 * status map is only read here, so its flags must all be set beforehand.
 */
#include "badpixeloutput.h"

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"

using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;

namespace zrpflagpixlib {
namespace {

// The numbers repeat BadPixelImage::Value and must change with it.
constexpr const char* legend =
    "Image Values\n"
    "   0: Good Pixel\n"
    "   1: Calibration source pixel\n"
    "   2: bad pixels set by parameter 'bad_status\n"
    "  -1: Null, out of CCD or area discrimination";

void drawMask(const std::string& maskFile, const CcdSelection& included, const PixelStatusMap& map,
              StatusWord badStatusMask, BadPixelImage& image) {
    const qorfits::OpenFile file(maskFile, "MASK");
    if (qorfits::numRows(file) == 0) fail("ZRP mask file has zero rows");
    MaskPixel pixel;
    // A null coordinate becomes -1, which fails the range check on CCD_ID below or the one on the
    // image cells in draw, so such a row isn't drawn.
    const qorfits::NullMark nowhere = qorfits::ifNull(-1);
    qorfits::Router row(file);
    row.connectScalar(qorfits::readOnly, "CCD_ID", pixel.ccdid, nowhere);
    row.connectScalar(qorfits::readOnly, "DETX", pixel.detx, nowhere);
    row.connectScalar(qorfits::readOnly, "DETY", pixel.dety, nowhere);
    row.connectScalar(qorfits::readOnly, "ACTX", pixel.actx, nowhere);
    row.connectScalar(qorfits::readOnly, "ACTY", pixel.acty, nowhere);
    qorfits::forEachRow(file, [&] {
        // The range check has to come first, because CCD_ID comes from the file and is used as an
        // index.
        if (0 <= pixel.ccdid && pixel.ccdid < ccdCount && included[pixel.ccdid])
            image.draw(pixel, map, badStatusMask);
    });
}

void logCounts(const BadPixelImage& image) {
    const BadPixelImage::Counts& counts = image.counts();
    logInfo(2) << "Pixel Counts -" << std::endl;
    logInfo(2) << "      Good Pixels  : " << counts.good << std::endl;
    logInfo(2) << "      Cal Source   : " << counts.calibrationSource << std::endl;
    logInfo(2) << "      Bad Pixels   : " << counts.bad << std::endl;
    // Null cells include the pixels out of area, which have a line of their own. 100 null cells
    // with 30 such pixels leave 70 that no pixel was drawn on, provided that each pixel has its
    // own cell.
    logInfo(2) << "      Out of Bounds: " << image.nullCells() - counts.outOfArea << std::endl;
    logInfo(2) << "      Out of FOV   : " << counts.outOfArea << std::endl;
}

}  // namespace

CcdSelection includedCcds(qorfits::FilePtr events, const Params& par) {
    const std::string value = qorfits::getKeyValStr(events, "DETNAM");
    // Upper case makes the comparison ignore the case of the keyword; the message below shows the
    // value as it was found.
    const std::string detector = qorgen::strtoupper(value);
    if (detector == "CCD") return {true, true, true, true};
    if (detector == "CCD12") return {true, true, false, false};
    if (detector == "CCD34") return {false, false, true, true};
    logError() << "In file " << par.infile << ", DETNAME keyword not a valid CCD" << std::endl;
    logError() << "Not creating output ZRP image file " << par.outbadimg << std::endl;
    fail("Bad DETNAME: " + value);
}

void writeBadPixelImage(const std::string& maskFile, const CcdSelection& included,
                        const PixelStatusMap& map, StatusWord badStatusMask,
                        qorfits::FilePtr imageFile) {
    BadPixelImage image;
    drawMask(maskFile, included, map, badStatusMask, image);
    qorfits::writeImage(imageFile, "", image.rows());
    // The legend explains the values of the detector image, not the status words that may follow,
    // so it is written before them.
    qorfits::writeKeyComment(imageFile, legend);
    logCounts(image);
    if (!qorlog::get_debug()) return;
    // Names count from 0 like CCD_ID: a DETNAM of CCD12 yields the images CCD0 and CCD1.
    for (int ccd = 0; ccd < ccdCount; ++ccd)
        if (included[ccd])
            qorfits::writeImage(imageFile, "CCD" + std::to_string(ccd), ccdImage(map, ccd));
}

}  // namespace zrpflagpixlib

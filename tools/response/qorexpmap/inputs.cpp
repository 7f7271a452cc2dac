/*
 * Reads the inputs that tell when the instrument observed, where it pointed and which pixels
 * worked, and passes header values on in KeywordValues. Order matters: readGoodTimes stores the
 * epoch that AttitudeTable::open then compares with its own table's, and the caller passes the
 * same epoch to readPixelTimes. AttitudeTable keeps its file open and binds the columns to one row
 * buffer, which forEachRow refills on each pass. checkBadPixelImage and readFlags share
 * usesBadPixels, so the image that is checked early is the one that is read later.
 */
#include "inputs.h"

#include <cmath>
#include <cstdio>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/goodtimes.h"
#include "qormission.h"
#include "text/numbers.h"
#include "text/text.h"

using qorfits::OpenFile;
using qorfits::selectTable;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logWarning;

namespace qorexpmap {
namespace {

// A badimgfile given for the strip imager is ignored, because hasImage() is false for it.
bool usesBadPixels(const Params& par, const Instrument& instrument) {
    return instrument.hasImage() && !text::isNone(par.m_badimgfile);
}

// Leaves the file at its EVENTS extension, so whatever is needed from the good times must have
// been read before.
void readFilter(qorfits::FilePtr file, Params& par, KeywordValues& values) {
    qorfits::move(file, "EVENTS");
    readKeywords(file, filterKeywords, values);
    logInfo(2) << "Keywords obtained from GTI file (EVENTS extension):" << std::endl;
    logInfo(2) << "GATEVALV = " << values.m_gatevalv << std::endl;
    logInfo(2) << "FILTER   = " << values.m_filter << std::endl;
    // A filter named by the parameter wins over the header's; only DEFAULT, in any case, takes
    // FILTER.
    par.m_fwtype_used =
        text::isEqualNoCase(par.m_fwtype, "DEFAULT") ? values.m_filter : par.m_fwtype;
}

}  // namespace

void checkBadPixelImage(const Params& par, const Instrument& instrument) {
    if (!usesBadPixels(par, instrument)) {
        logInfo(2) << "No bad pixel image file" << std::endl;
        return;
    }
    const OpenFile image(par.m_badimgfile);
    logInfo(2) << "Opened bad pixel image file " << par.m_badimgfile << std::endl;
    // NAXIS1 and NAXIS2 are asked for only when there are two axes. With NAXIS=0 or 3 both sizes
    // stay 0, which the test below rejects.
    const long long axes = qorfits::getKeyValLLong(image, "NAXIS");
    const long long xsize = axes == 2 ? qorfits::getKeyValLLong(image, "NAXIS1") : 0;
    const long long ysize = axes == 2 ? qorfits::getKeyValLLong(image, "NAXIS2") : 0;
    logInfo(2) << "Bad pixel image format NAXIS=" << axes << " NAXIS1=" << xsize
               << " NAXIS2=" << ysize << std::endl;
    logInfo(2) << "Closed bad pixel image file" << std::endl;
    if (xsize <= 0 || ysize <= 0)
        fail("badimgfile primary HDU does not contain a correctly sized image.");
}

std::vector<Interval> readGoodTimes(Params& par, const Instrument& instrument,
                                    KeywordValues& values) {
    const OpenFile file(par.m_gtifile);
    qorfits::selectGoodTimes(file);
    logInfo(2) << "Opened GTI file " << par.m_gtifile << std::endl;
    // These values go straight into the shared KeywordValues. They are the header's TSTART and
    // TSTOP, not the ends of the intervals read below.
    values.m_tstart = qorfits::getKeyValDbl(file, "TSTART");
    values.m_tstop = qorfits::getKeyValDbl(file, "TSTOP");
    values.m_epoch = keywordcheck::Epoch(file);
    logInfo(2) << "Keywords obtained from GTI file (GTI extension):" << std::endl;
    logInfo(2) << "TSTART   = " << text::precise(values.m_tstart) << std::endl;
    logInfo(2) << "TSTOP    = " << text::precise(values.m_tstop) << std::endl;
    std::vector<Interval> goodTimes = intervals::withoutOverlaps(missiontimes::readIntervals(file));
    // Counts the table's rows, which may be more than the intervals returned, since overlaps have
    // been removed by then.
    logInfo(2) << "Read " << qorfits::numRows(file) << " GTI rows" << std::endl;
    // Must come last, as it moves the file away from the good times.
    if (instrument.isCalorimeter()) readFilter(file, par, values);
    logInfo(2) << "Closed GTI file" << std::endl;
    return goodTimes;
}

// Needs values.m_epoch from readGoodTimes. Fills in the target and the nominal pointing, so
// nothing may ask for the target before this has run.
void AttitudeTable::open(const Params& par, const Instrument& instrument, KeywordValues& values) {
    const std::string& file = par.m_ehkfile;
    qorfits::open(file, "", &file_);
    // Only the address is kept, for connect(), so the instrument must outlive the table.
    instrument_ = &instrument;
    logInfo(2) << "Opened EHK file " << file << std::endl;
    selectTable(file_, "EHK");
    qormission::checkEmptyTable(file_, file);
    keywordcheck::requireSameEpoch(values.m_epoch, file_);
    // With the units settled here, each later pass gets seconds and degrees, whatever the file
    // uses.
    qorfits::convertColumns(file_, {"TIME"}, "s");
    qorfits::convertColumns(file_, {"RA", "DEC", "ROLL", instrument.axisRa, instrument.axisDec},
                            "deg");
    logInfo(2) << "Keywords obtained from EHK file:" << std::endl;
    // Only the first entry spells out std::pair: the list's type is deduced from it, and the
    // others convert to that type.
    for (const auto& [key, value] : {std::pair{"RA_OBJ", &values.m_ra_obj},
                                     {"DEC_OBJ", &values.m_dec_obj},
                                     {"RA_NOM", &values.m_ra_nom},
                                     {"DEC_NOM", &values.m_dec_nom},
                                     {"PA_NOM", &values.m_pa_nom}}) {
        *value = qorfits::getKeyValDbl(file_, key);
        // The key is padded to 9 characters, then come "= " and the terminating null, 12 in all:
        // "RA_OBJ" becomes "RA_OBJ   = ".
        char label[16];
        std::snprintf(label, sizeof label, "%-9s= ", key);
        logInfo(2) << label << *value << std::endl;
    }
    logInfo(2) << "Reading columns TIME, RA, DEC, ROLL from EHK file" << std::endl;
    logInfo(2) << "Reading columns " << instrument.axisRa << ", " << instrument.axisDec
               << " from EHK file" << std::endl;
    logInfo(2) << "Number of rows in EHK file = " << qorfits::numRows(file_) << std::endl;
}

// Binds the columns to the members of row_, so reading a row overwrites the last one. An action in
// forEachRow that needs a row for longer must copy it.
void AttitudeTable::connect(qorfits::Router& columns) {
    for (const auto& [column, value] : {std::pair{"TIME", &row_.m_time},
                                        {"RA", &row_.m_ra},
                                        {"DEC", &row_.m_dec},
                                        {"ROLL", &row_.m_roll},
                                        {instrument_->axisRa, &row_.m_ra_pnt},
                                        {instrument_->axisDec, &row_.m_dec_pnt}})
        columns.connectScalar(qorfits::readOnly, column, *value);
}

bool AttitudeTable::isComplete() const {
    // The binding names every member of EHKrow, so a member added there stops this from compiling
    // until it is considered here too.
    const auto& [time, ra, dec, roll, axisRa, axisDec] = row_;
    // A sum is as infinite or undefined as any of its terms.
    return std::isfinite(time + ra + dec + roll + axisRa + axisDec);
}

// Names the row just read, since forEachRow calls this before it moves on. Equal times are
// allowed, and rows with nulls take no part in the comparison.
void AttitudeTable::failBackwards() const {
    fail("TIME runs backwards in row " + std::to_string(qorfits::currentRow(file_)) +
         " of the EHK file " + qorfits::fileName(file_));
}

// Only for instruments with hasImage(): the strip imager has no table name to select.
std::vector<PixelTime> readPixelTimes(const Params& par, const Instrument& instrument,
                                      const keywordcheck::Epoch& epoch) {
    const std::string& file = par.m_pixgtifile;
    const OpenFile table(file);
    selectTable(table, instrument.pixelTimes);
    keywordcheck::requireSameEpoch(epoch, table);
    qorfits::convertColumns(table, {"START", "STOP"}, "s");
    logInfo(2) << "Reading pixel GTI data from file " << file
               << "; npix = " << qorfits::numRows(table) << std::endl;
    std::vector<PixelTime> pixelTimes;
    // One buffer for all rows, bound to the columns below; push_back copies it, so the list keeps
    // each row's own values.
    PixelTime pixel;
    qorfits::Router columns(table);
    // The pixel numbers have no NaN to stand for a null, so a null is read as 0. START and STOP
    // need no such substitute, as the comparison below catches their nulls.
    columns.connectScalar(qorfits::readOnly, "DETX", pixel.detx, qorfits::ifNull(0));
    columns.connectScalar(qorfits::readOnly, "DETY", pixel.dety, qorfits::ifNull(0));
    columns.connectScalar(qorfits::readOnly, "START", pixel.off.start);
    columns.connectScalar(qorfits::readOnly, "STOP", pixel.off.stop);
    qorfits::forEachRow(table, [&] {
        // An interval with START equal to STOP passes and has no length.
        if (pixel.off.start <= pixel.off.stop)  // false for nulls
            pixelTimes.push_back(pixel);
        else
            logWarning(2) << "Row " << qorfits::currentRow(table) << " of the pixel GTI file "
                          << file << " has no valid START and STOP\n";
    });
    logInfo(2) << "Closed pixel GTI file" << std::endl;
    return pixelTimes;
}

// The caller owns file and must close it, also when the strip imager's map was opened and has no
// image to offer.
FlagImage readFlags(const Params& par, const std::string& instmap_file,
                    const Instrument& instrument, qorfits::FilePtr& file) {
    const bool fromBadPixels = usesBadPixels(par, instrument);
    if (fromBadPixels) {
        qorfits::open(par.m_badimgfile, "", &file);
        logInfo(2) << "Opened bad pixel image file " << par.m_badimgfile << std::endl;
        logInfo(2) << "  (not using instrument map except for keywords)" << std::endl;
    } else {
        qorfits::open(instmap_file, "INSTMAP", &file);
        logInfo(2) << "Opened instrument map " << instmap_file << std::endl;
        logInfo(2) << "  (not using bad pixel image file)" << std::endl;
    }
    PixelRows<double> image;  // integers have no NaN
    long long xsize = 0, ysize = 0;
    qorfits::readImage(file, image, xsize, ysize);
    logInfo(3) << "X dim=" << xsize << "; Y dim=" << ysize << std::endl;
    // The two sources mark pixels in different ways, so each has its own translation; maskcalsrc
    // matters only for the bad-pixel image.
    return fromBadPixels ? flagsOfBadPixels(image, par.m_maskcalsrc) : flagsOfInstrumentMap(image);
}

}  // namespace qorexpmap

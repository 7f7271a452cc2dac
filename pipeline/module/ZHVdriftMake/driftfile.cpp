/*
 * Writes the drift history as a FITS table in which each row holds a start, a stop and one factor
 * repeated for all 32 pixels. The constructor creates the empty table and its header, write()
 * appends rows, and finish() corrects the first start time before it adds date, history and
 * checksum. rows_ ties these together: it is the number of the row written last. Runs of cfitsio
 * calls share one status and one check, because cfitsio skips a call whose incoming status is
 * already an error.
 */
#include "driftfile.h"

#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "libqwt/fitshelpers.h"
#include "modulework/modulework.h"
#include "zhvFitsHeaderUtil/zhvheader.h"

using modulework::check;
using modulework::formatted;
using zhvdrift::DriftFile;

namespace {

// FITS columns count from 1 and must match the order in createTable(): pixel 0 is column 3, pixel
// 31 is column 34.
constexpr int pixels = 32, startColumn = 1, stopColumn = 2, firstPixelColumn = 3;

}  // namespace

DriftFile::DriftFile(const std::string& name, bool clobber, const std::string& creator,
                     fitsfile* events)
    : file_(name, clobber) {
    createTable();
    writeKeywords(creator, events);
}

void DriftFile::createTable() {
    std::vector<fitscalls::Column> columns{{"START", "1D", "s"}, {"STOP", "1D", "s"}};
    std::vector<std::string> comments{"gain parameters valid start time (s)",
                                      "gain parameters valid stop time (s)"};
    // Both lists grow in step, so that each comment has the index of its column.
    for (int pixel = 0; pixel < pixels; ++pixel) {
        columns.push_back({formatted("PIXEL%02d", pixel), "1D", ""});
        comments.push_back("gain parameters for " + columns.back().name);
    }
    int status = 0;
    fitscalls::appendTable(file_, "ZHV_GAIN_DRIFT", 0, columns, &status);
    check(status, "fits_create_tbl()");
    // These pointers borrow from comments, which must not change until the call below is over.
    std::vector<const char*> texts;
    for (const std::string& comment : comments) texts.push_back(comment.c_str());
    check(zjfits_modify_table_comments(file_, static_cast<int>(texts.size()), texts.data()),
          "zjfits_modify_table_comments()");
}

void DriftFile::writeKeywords(const std::string& creator, fitsfile* events) {
    zhv_std_keys keys;
    zhvSetDefaultKeywordValues(&keys);
    keys.value[ZHV_HDUCLAS1].text = "TEMPORALDATA";
    keys.value[ZHV_HDUCLAS2].text = "HKP";
    // keys borrows the text of creator, which has to outlive the calls that use keys.
    keys.value[ZHV_CREATOR].text = creator.c_str();
    int status = zhvWriteStdKeys(file_, &keys);
    if (status) modulework::fail("ERROR in zhvWriteStdKeys() (status=%d)", status);
    // The names are cleared after zhvWriteStdKeys() has used them and before the same struct goes
    // to the copy.
    for (const zhv_keyword own : {ZHV_DATAMODE, ZHV_CREATOR, ZHV_HDUCLAS1, ZHV_HDUCLAS2, ZHV_MTYPE1,
                                  ZHV_MFORM1, ZHV_MTYPE2, ZHV_MFORM2, ZHV_MTYPE3, ZHV_MFORM3})
        keys.name[own] = nullptr;
    status = zhvCopyStdKeys(events, file_, &keys);
    if (status) modulework::fail("ERROR in zhvCopyStdKeys() (status=%d)", status);
    copyEpoch(events);
}

/// The date that times usually count from makes way for the events' own, however they tell it.
void DriftFile::copyEpoch(fitsfile* events) {
    // If no epoch is found in the events, the loop deletes nothing. Otherwise a part goes just
    // when the events lack that very keyword.
    const bool isTold = fitscalls::readSplitKey(events, "MJDREF").has_value();
    int status = 0;
    for (const char* part : {"MJDREFI", "MJDREFF"})
        if (isTold && !fitscalls::readKey<double>(events, part))
            fits_delete_key(file_, part, &status);
    check(fitscalls::copyTimeKeywords(events, file_, &status), "copying MJDREF");
}

void DriftFile::write(const DriftRow& row) {
    // cfitsio takes pointers to non-const data, hence the copies.
    double start = row.start, stop = row.stop, factor = row.factor;
    int status = 0;
    // Rows count from 1, so the count goes up first. The table starts with 0 rows, and cfitsio
    // extends it when a cell behind its end is written.
    ++rows_;
    fits_write_col_dbl(file_, startColumn, rows_, 1, 1, &start, &status);
    fits_write_col_dbl(file_, stopColumn, rows_, 1, 1, &stop, &status);
    for (int pixel = 0; pixel < pixels; ++pixel)
        fits_write_col_dbl(file_, firstPixelColumn + pixel, rows_, 1, 1, &factor, &status);
    check(status, "fits_write_col_dbl()");
}

void DriftFile::finish(double start, const char* module, const std::vector<std::string>& history) {
    int status = 0;
    // DriftHistory begins its first span at 0, which gives way to the real start here. Without
    // rows this must not run, as it would create one.
    if (rows_ > 0) fits_write_col_dbl(file_, startColumn, 1, 1, 1, &start, &status);
    check(status, "fits_write_col_dbl()");
    check(fits_write_date(file_, &status), "fits_write_date()");
    check(zjfits_write_module_history(file_, module), "zjfits_write_module_history()");
    for (const std::string& line : history) fits_write_history(file_, line.c_str(), &status);
    check(status, "fits_write_history");
    // The checksum covers header and data, so it has to follow every other change to them.
    check(fits_write_chksum(file_, &status), "fits_write_chksum()");
    file_.finish(status);
}

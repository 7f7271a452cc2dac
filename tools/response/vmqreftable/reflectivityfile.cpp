/*
 * Writes tables to a FITS file that starts empty or as a copy of an older one. An error in status_
 * turns the CFITSIO calls after it into no-ops until check throws, so writes can be strung
 * together. Keywords and numbers go to the current HDU, chosen by createTable or moveTo. Old
 * tables should be removed before new ones are made, because a deletion renumbers the HDUs behind
 * it.
 */
#include "reflectivityfile.h"

#include <filesystem>
#include <utility>

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "mirrortools/fitscheck.h"

using qorlog::fail;
using qorlog::logInfo;

namespace vmqreftable {
namespace {

/// The parameters in the history are known only when a header is complete. With room for them, the
/// data needn't be moved then.
constexpr int roomForKeywords = 200;

/// CFITSIO copies a table for ages whose heap is said to begin far behind the file's end.
void requireComplete(fitsfile* old, const std::string& name) {
    int status = 0;
    // The walk ends behind the last HDU, where moveTo gives false with a clean status. If moving
    // fails instead, the status lets the body run once more, so that the error is reported and not
    // taken for the end.
    for (int hdu = 1; fitscalls::moveTo(old, hdu, &status) || status; ++hdu)
        if (status || !fitscalls::isComplete(old))
            fail(name + " is broken: the data of its HDU " + std::to_string(hdu) +
                 " aren't there to their end");
    fits_movabs_hdu(old, 1, nullptr, &status);
}

}  // namespace

ReflectivityFile::ReflectivityFile(const std::string& name) {
    const bool isReplaced = name.starts_with('!');
    const std::string plainName = name.substr(isReplaced);
    mirrortools::requireDiskFile(plainName);
    const std::string path = zwutils::outputPath(plainName);
    // Settled once, since several choices hang on it. "!a.fits" may overwrite, an a.fits that
    // exists is changed, and one that doesn't is created without leave to overwrite.
    const bool isChanged = !isReplaced && std::filesystem::exists(path);
    // What becomes of an old file's tables is decided one by one. No setting allows to replace a
    // new file that another run makes meanwhile.
    file_ = std::make_unique<zwutils::OutputFile>(
        path, isReplaced || isChanged,
        isChanged ? zwutils::OldFile::isChanged : zwutils::OldFile::isReplaced);
    if (isChanged)
        copyFrom(path);
    else
        fits_create_img(file(), SHORT_IMG, 0, nullptr, &status_);
}

void ReflectivityFile::copyFrom(const std::string& oldFile) {
    fitscalls::File old;
    fitscalls::openNamed(oldFile, READONLY, &old.handle, &status_);
    check("opening");
    logInfo(2) << "Processing file: " << oldFile << std::endl;
    requireComplete(old.handle, oldFile);
    fits_copy_file(old.handle, file(), 1, 1, 1, &status_);
    check("copying");
}

void ReflectivityFile::removeOld(const std::string& extension, const std::string& refusal) {
    fitscalls::moveToTable(file(), extension, &status_);
    // A missing table is fine. Left uncleared, this status would keep the following calls from
    // doing their work.
    if (status_ == BAD_HDU_NUM) {
        status_ = 0;
        return;
    }
    if (!zwutils::isClobberSet()) fail(refusal);
    fits_delete_hdu(file(), nullptr, &status_);
    check("deleting old extension in");
}

int ReflectivityFile::createTable(const std::string& extension, size_t rowCount,
                                  const std::vector<Column>& columns) {
    int hdu = 0;
    // The braces build a list of the base type, which drops the comments; they are added to the
    // TTYPE keywords below.
    fitscalls::appendTable(file(), extension, rowCount, {columns.begin(), columns.end()}, &status_);
    fits_set_hdrsize(file(), roomForKeywords, &status_);
    // The primary HDU is 1, so the first table in a new file gets 2.
    fits_get_hdu_num(file(), &hdu);
    for (size_t i = 0; i < columns.size(); ++i)
        fits_modify_comment(file(), ("TTYPE" + std::to_string(i + 1)).c_str(),
                            columns[i].comment.c_str(), &status_);
    check("creating extension in");
    return hdu;
}

void ReflectivityFile::moveTo(int hdu) { fits_movabs_hdu(file(), hdu, nullptr, &status_); }

void ReflectivityFile::writeText(const std::string& key, const std::string& value,
                                 const char* comment) {
    fitscalls::updateText(file(), key.c_str(), value.c_str(), comment, &status_);
}

void ReflectivityFile::writeWhole(const std::string& key, long value, const std::string& comment) {
    fits_update_key_lng(file(), key.c_str(), value, comment.c_str(), &status_);
}

void ReflectivityFile::writeComment(const std::string& text) {
    fits_write_comment(file(), text.c_str(), &status_);
}

// CFITSIO runs through a cell and then on to the next row: 5 values fill one cell of a 5D column,
// or rows 1 to 5 of a 1D column when they start at row 1.
void ReflectivityFile::writeNumbers(int column, size_t row, const std::vector<double>& values) {
    fits_write_col(file(), TDOUBLE, column, row, 1, values.size(),
                   const_cast<double*>(values.data()), &status_);
}

// The status is emptied before the throw, so close won't meet the same error again.
void ReflectivityFile::check(const std::string& action) {
    mirrortools::checkForFITSError(std::exchange(status_, 0), action, name());
}

void ReflectivityFile::writeDateAndChecksums() {
    fits_write_date(file(), &status_);
    check("writing DATE to");
    // Comes last, as later changes to the header or data would make the sums wrong.
    fits_write_chksum(file(), &status_);
    check("writing CHECKSUM to");
}

void ReflectivityFile::close() { file_->finish(status_); }

}  // namespace vmqreftable

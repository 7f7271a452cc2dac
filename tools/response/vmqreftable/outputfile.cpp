/*
 * Builds a FITS file by adding tables to a new file or to a copy of the old one. The CFITSIO calls
 * share status_, and once it holds an error the later ones do nothing, so several writes can be
 * followed by a single check. Keyword and data calls act on the current HDU, which createTable and
 * moveTo set. Closing hands over whatever is left in the status.
 */
#include "outputfile.h"

#include <filesystem>
#include <utility>

#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "mirrortools/fitscheck.h"
#include "zwutils.h"

using qorlog::fail;
using qorlog::logInfo;

namespace vmqreftable {
namespace {

/// The parameters in the history are known only when a header is complete. With room for them, the
/// data needn't be moved then.
constexpr int roomForKeywords = 200;

}  // namespace

OutputFile::OutputFile(const std::string& name) {
    const bool isReplaced = name.starts_with('!');
    // The bool counts as 0 or 1, so just the mark is cut off: "!a.fits" gives "a.fits".
    const std::string plainName = name.substr(isReplaced);
    mirrortools::requireDiskFile(plainName);
    // What becomes of the old file's tables is decided one by one.
    file_ = std::make_unique<zwutils::OutputFile>("!" + zwutils::outputPath(plainName));
    // Without an old file to copy, an empty primary image is made, since a FITS table can't be the
    // first HDU.
    if (!isReplaced && std::filesystem::exists(this->name()))
        copyFrom(this->name());
    else
        fits_create_img(file(), SHORT_IMG, 0, nullptr, &status_);
}

void OutputFile::copyFrom(const std::string& oldFile) {
    fitscalls::File old;
    fitscalls::openNamed(oldFile, READONLY, &old.handle, &status_);
    check("opening");
    logInfo(2) << "Processing file: " << oldFile << std::endl;
    // The three ones ask for the HDUs before, at and after the current one, thus for the whole
    // file.
    fits_copy_file(old.handle, file(), 1, 1, 1, &status_);
    check("copying");
}

void OutputFile::removeOld(const std::string& extension, const std::string& refusal) {
    fitscalls::moveToTable(file(), extension, &status_);
    // A missing table is no error here; the status has to be cleared, or the next CFITSIO calls
    // would be skipped.
    if (status_ == BAD_HDU_NUM) {
        status_ = 0;
        return;
    }
    if (!zovtaq_clobpar) fail(refusal);
    fits_delete_hdu(file(), nullptr, &status_);
    check("deleting old extension in");
}

int OutputFile::createTable(const std::string& extension, size_t rowCount,
                            const std::vector<Column>& columns) {
    int hdu = 0;
    fitscalls::appendTable(file(), extension, rowCount, {columns.begin(), columns.end()}, &status_);
    fits_set_hdrsize(file(), roomForKeywords, &status_);
    fits_get_hdu_num(file(), &hdu);
    // TTYPE keywords count from 1, the vector from 0.
    for (size_t i = 0; i < columns.size(); ++i)
        fits_modify_comment(file(), ("TTYPE" + std::to_string(i + 1)).c_str(),
                            columns[i].comment.c_str(), &status_);
    check("creating extension in");
    return hdu;
}

void OutputFile::moveTo(int hdu) { fits_movabs_hdu(file(), hdu, nullptr, &status_); }

void OutputFile::writeText(const std::string& key, const std::string& value, const char* comment) {
    fits_update_key_longstr(file(), key.c_str(), value.c_str(), comment, &status_);
}

void OutputFile::writeWhole(const std::string& key, long value, const std::string& comment) {
    fits_update_key_lng(file(), key.c_str(), value, comment.c_str(), &status_);
}

void OutputFile::writeComment(const std::string& text) {
    fits_write_comment(file(), text.c_str(), &status_);
}

void OutputFile::writeNumbers(int column, size_t row, const std::vector<double>& values) {
    fits_write_col(file(), TDOUBLE, column, row, 1, values.size(),
                   const_cast<double*>(values.data()), &status_);
}

// The status is zeroed before the check, so an error is reported once.
void OutputFile::check(const std::string& action) {
    mirrortools::checkForFITSError(std::exchange(status_, 0), action, name());
}

void OutputFile::writeDateAndChecksums() {
    fits_write_date(file(), &status_);
    check("writing DATE to");
    // The checksum covers the header too, so DATE must be in it first.
    fits_write_chksum(file(), &status_);
    check("writing CHECKSUM to");
}

void OutputFile::close() { file_->finish(status_); }

}  // namespace vmqreftable

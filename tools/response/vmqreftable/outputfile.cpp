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

std::vector<char*> pointersTo(const std::vector<OutputFile::Column>& columns,
                              std::string OutputFile::Column::*member) {
    std::vector<char*> texts;
    for (const OutputFile::Column& column : columns)
        texts.push_back(const_cast<char*>((column.*member).c_str()));
    return texts;
}

}  // namespace

void OutputFile::Closer::operator()(fitsfile* file) const {
    int status = 0;
    fits_close_file(file, &status);
}

OutputFile::OutputFile(const std::string& name) {
    const bool isReplaced = name.starts_with('!');
    const std::string plainName = name.substr(isReplaced);
    mirrortools::requireDiskFile(plainName);
    // What becomes of the old file's tables is decided one by one.
    draft_ = std::make_unique<zwutils::OutputDraft>("!" + zwutils::outputPath(plainName));
    fitsfile* file = nullptr;
    fitscalls::createNamed(draft_->path(), &file, &status_);
    file_.reset(file);
    check("creating");
    if (!isReplaced && std::filesystem::exists(draft_->name())) copyFrom(draft_->name());
}

void OutputFile::copyFrom(const std::string& oldFile) {
    fitsfile* file = nullptr;
    fitscalls::openNamed(oldFile, READONLY, &file, &status_);
    const std::unique_ptr<fitsfile, Closer> owner(file);
    check("opening");
    logInfo(2) << "Processing file: " << oldFile << std::endl;
    fits_copy_file(file, file_.get(), 1, 1, 1, &status_);
    check("copying");
}

void OutputFile::removeOld(const std::string& extension, const std::string& refusal) {
    int count = 0;
    fits_get_num_hdus(file(), &count, &status_);
    if (count == 0) return;
    fits_write_errmark();
    fits_movnam_hdu(file(), ANY_HDU, const_cast<char*>(extension.c_str()), 0, &status_);
    fits_clear_errmark();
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
    fits_create_tbl(file(), BINARY_TBL, rowCount, columns.size(),
                    pointersTo(columns, &Column::name).data(),
                    pointersTo(columns, &Column::format).data(),
                    pointersTo(columns, &Column::unit).data(), extension.c_str(), &status_);
    fits_set_hdrsize(file(), roomForKeywords, &status_);
    fits_get_hdu_num(file(), &hdu);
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

void OutputFile::check(const std::string& action) {
    mirrortools::checkForFITSError(std::exchange(status_, 0), action, name());
}

void OutputFile::writeDateAndChecksums() {
    fits_write_date(file(), &status_);
    check("writing DATE to");
    fits_write_chksum(file(), &status_);
    check("writing CHECKSUM to");
}

void OutputFile::close() {
    zwutils::closeWritten(file_.release(), &status_);
    check("closing");
    draft_->finish();
}

}  // namespace vmqreftable

/*
 * Reads and writes single keywords of the HDU that a file is on. Each function takes from the file
 * the handle that suits its purpose, lets CFITSIO or a helper do the work, and hands the status to
 * checkRead or checkWritten, which throw with the keyword's and the file's names.
 */
#include <sstream>

#include "errors.h"
#include "file.h"
#include "fitscalls/fitscalls.h"
#include "headercopy.h"

namespace qorfits {
namespace {

/// The handle to read a keyword with. The table's size is in the header only once all rows are.
fitsfile* toRead(QorFitsFile& file, const std::string& key) {
    // The prefix covers NAXIS1 and NAXIS2 too. Other keywords don't depend on pending rows, so
    // they are read without asking for settled sizes.
    const bool size = key.starts_with("NAXIS") || key == "PCOUNT" || key == "THEAP";
    return fromStart(size ? file.toReadSizes() : file.toReadKeywords());
}

void checkRead(int status, QorFitsFile& file, const std::string& key) {
    // The status is tested here first so that the message is put together only after a failure.
    if (status) check(status, "reading keyword " + key + " of " + file.origin());
}

void checkWritten(int status, QorFitsFile& file, const std::string& key) {
    if (status) check(status, "writing keyword " + key + " of " + file.where());
    // Reached only when the keyword was written, since check throws otherwise.
    file.keywordChanged(key);
}

}  // namespace

bool keywordExists(FilePtr file, const std::string& key) {
    return !findCard(opened(file).toReadKeywords(), key).empty();
}

std::string getKeyValStr(FilePtr handle, const std::string& key) {
    QorFitsFile& file = opened(handle);
    int status = 0;
    const auto text = fitscalls::readKey<std::string>(toRead(file, key), key, &status);
    // A keyword that is there without a value gives an empty text. Any other error throws, and the
    // numeric getters throw for a missing value as well, having no number to stand for it.
    if (status != VALUE_UNDEFINED) checkRead(status, file, key);
    return text.value_or("");
}

double getKeyValDbl(FilePtr handle, const std::string& key) {
    QorFitsFile& file = opened(handle);
    double value = 0;
    int status = 0;
    fits_read_key_dbl(toRead(file, key), key.c_str(), &value, nullptr, &status);
    checkRead(status, file, key);
    return value;
}

long long getKeyValLLong(FilePtr handle, const std::string& key) {
    QorFitsFile& file = opened(handle);
    int status = 0;
    const long long value = readWhole(toRead(file, key), key, &status);
    checkRead(status, file, key);
    return value;
}

void writeKeyValStr(FilePtr handle, const std::string& key, const std::string& value,
                    const std::string& comment) {
    // Like its two siblings below, this replaces the keyword or appends it where there is none,
    // and then reports the key through checkWritten.
    QorFitsFile& file = opened(handle);
    int status = 0;
    fitscalls::updateText(file.toChangeKeywords(), key.c_str(), value.c_str(), comment.c_str(),
                          &status);
    checkWritten(status, file, key);
}

void writeKeyValDbl(FilePtr handle, const std::string& key, double value,
                    const std::string& comment) {
    QorFitsFile& file = opened(handle);
    int status = 0;
    fitscalls::updateKey(file.toChangeKeywords(), key, value, comment.c_str(), &status);
    checkWritten(status, file, key);
}

void writeKeyValLLong(FilePtr handle, const std::string& key, long long value,
                      const std::string& comment) {
    QorFitsFile& file = opened(handle);
    int status = 0;
    fits_update_key_lng(file.toChangeKeywords(), key.c_str(), value, comment.c_str(), &status);
    checkWritten(status, file, key);
}

void writeKeyComment(FilePtr handle, const std::string& text) {
    QorFitsFile& file = opened(handle);
    fitsfile* header = file.toChangeKeywords();
    std::istringstream lines(text);
    int status = 0;
    // "a\nb" makes two comments and an empty text none. After an error CFITSIO's further calls do
    // nothing, so one check behind the loop is enough.
    for (std::string line; std::getline(lines, line);)
        fits_write_comment(header, line.c_str(), &status);
    check(status, "writing a comment into " + file.where());
}

}  // namespace qorfits

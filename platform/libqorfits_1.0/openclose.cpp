#include <filesystem>
#include <memory>
#include <utility>

#include "clonefile.h"
#include "errors.h"
#include "file.h"
#include "filenames.h"
#include "headercopy.h"
#include "zwutils.h"

namespace qorfits {
namespace {

int windowRows = -1;

/// An output that is read again before it is closed shows all that was written.
void writeOutIfOpen(const std::string& path) {
    for (QorFitsFile* file : openFiles()) {
        if (!file->isWritable() || !file->isUsable() || !isSameFile(path, file->path())) continue;
        int status = 0;
        fits_flush_file(file->settled(), &status);
        check(status, "writing " + file->path());
    }
}

void removeOld(const std::string& output) {
    std::error_code error;
    std::filesystem::remove(output, error);
    if (error) fail("output " + output + " can't be written: " + error.message());
}

/// Opens a file for reading at the HDU that its name selects.
std::unique_ptr<QorFitsFile> openInput(const std::string& name) {
    writeOutIfOpen(inputPath(name));
    fitsfile* fits = nullptr;
    int status = 0;
    if (std::filesystem::is_regular_file(name))  // brackets and all
        fits_open_diskfile(&fits, name.c_str(), READONLY, &status);
    else
        fits_open_file(&fits, name.c_str(), READONLY, &status);
    if (status == BAD_HDU_NUM) fail("there is no such extension: " + name);
    check(status, "opening " + name);
    return std::make_unique<QorFitsFile>(fits, inputPath(name), false);
}

}  // namespace

// The general utility library keeps these two for all that a process loads.
void setClobber(bool on) { zovtaq_clobpar = on; }
bool getClobber() { return zovtaq_clobpar != 0; }
void setHistory(bool on) { set_history(on); }
bool getHistory() {
    int on = 0;
    get_history(&on);
    return on != 0;
}

void setBuffer(int rows) { windowRows = rows; }
int getBuffer() { return windowRows; }

bool isParameterStamping(FilePtr file) { return opened(file).stamping(); }
void setParameterStamping(FilePtr file, bool on) { opened(file).setStamping(on); }
void disableParameterStamping(FilePtr file) { opened(file).setStamping(false); }

void open(const std::string& name, const std::string& extension, FilePtr* file) {
    std::unique_ptr<QorFitsFile> opened = openInput(extension.empty() ? name : inputPath(name));
    if (!extension.empty()) move(opened.get(), extension);
    *file = opened.release();
}

void create(const std::string& name, const std::string& templateName, FilePtr* file) {
    checkOutput(name);
    const std::string path = outputPath(name);
    removeOld(path);
    fitsfile* fits = nullptr;
    int status = 0, ignored = 0;
    fits_create_diskfile(&fits, path.c_str(), &status);
    if (templateName.empty())
        fits_create_img(fits, BYTE_IMG, 0, nullptr, &status);
    else
        fits_execute_template(fits, const_cast<char*>(templateName.c_str()), &status);
    fits_movabs_hdu(fits, 1, nullptr, &status);
    if (status && fits) fits_delete_file(fits, &ignored);
    check(status, "creating " + path + (templateName.empty() ? "" : " from " + templateName));
    *file = new QorFitsFile(fits, path, true);
}

void clone(const std::string& input, const std::string& output, FilePtr* file, bool room) {
    checkOutput(output, input);
    const std::unique_ptr<QorFitsFile> source = openInput(input);
    const int hdu = source->hdu();
    const std::vector<HduPlace> places = findHdus(source->toReadKeywords(), input);
    const bool plain = isPlainFile(input);
    if (plain) checkNothingFollows(source->path(), places);
    // Only now that the input is known to be whole may an old output go.
    const std::string path = outputPath(output);
    removeOld(path);
    try {
        if (plain)
            copyHdus(source->path(), places, path, room ? spareCards : 0);
        else
            copyHdus(source->toReadKeywords(), path, room ? spareCards : 0);
        *file = new QorFitsFile(openForUpdate(path, hdu), path, true);
    } catch (...) {
        std::error_code ignored;
        std::filesystem::remove(path, ignored);  // a part of the data would pass for all of them
        throw;
    }
    if (room) (*file)->noteCopy(static_cast<int>(places.size()));
}

void close(FilePtr& file) {
    const std::unique_ptr<QorFitsFile> closing(std::exchange(file, nullptr));
    if (closing) closing->close();
}

std::string fileName(FilePtr file) { return opened(file).path(); }

fitsfile* cfitsio(FilePtr handle) {
    QorFitsFile& file = opened(handle);
    return file.isWritable() ? file.toChange() : file.settled();
}

}  // namespace qorfits

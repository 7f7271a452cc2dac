#include <filesystem>
#include <memory>
#include <utility>

#include "clonefile.h"
#include "errors.h"
#include "file.h"
#include "filenames.h"

namespace qorfits {
namespace {

struct Settings {
    bool clobber = false;
    bool history = false;
    int buffer = -1;
};

Settings& settings() {
    static Settings current;
    return current;
}

/// Opens a file for reading at the HDU that its name selects.
std::unique_ptr<QorFitsFile> openInput(const std::string& name) {
    fitsfile* fits = nullptr;
    int status = 0;
    if (std::filesystem::is_regular_file(name))  // brackets and all
        fits_open_diskfile(&fits, name.c_str(), READONLY, &status);
    else
        fits_open_file(&fits, name.c_str(), READONLY, &status);
    check(status, "opening " + name);
    return std::make_unique<QorFitsFile>(fits, inputPath(name), false);
}

}  // namespace

void setClobber(bool on) { settings().clobber = on; }
bool getClobber() { return settings().clobber; }
void setBuffer(int rows) { settings().buffer = rows; }
int getBuffer() { return settings().buffer; }
void setHistory(bool on) { settings().history = on; }
bool getHistory() { return settings().history; }

void open(const std::string& name, const std::string& extension, FilePtr* file) {
    std::unique_ptr<QorFitsFile> opened = openInput(extension.empty() ? name : inputPath(name));
    if (!extension.empty()) move(opened.get(), extension);
    *file = opened.release();
}

void create(const std::string& name, const std::string& templateName, FilePtr* file) {
    if (!templateName.empty()) return clone(templateName, name, file, false);
    clearOutput(name);
    const std::string path = outputPath(name);
    fitsfile* fits = nullptr;
    int status = 0;
    fits_create_diskfile(&fits, path.c_str(), &status);
    fits_create_img(fits, BYTE_IMG, 0, nullptr, &status);
    fits_set_hdustruc(fits, &status);
    check(status, "creating " + path);
    *file = new QorFitsFile(fits, path, true);
}

void clone(const std::string& input, const std::string& output, FilePtr* file, bool room) {
    const std::unique_ptr<QorFitsFile> source = openInput(input);
    clearOutput(output, input);
    const std::string path = outputPath(output);
    fitsfile* copy = copyFile(source->toReadKeywords(), input, path, room ? spareCards : 0);
    *file = new QorFitsFile(copy, path, true);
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

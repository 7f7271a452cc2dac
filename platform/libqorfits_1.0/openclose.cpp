/*
 * Opens, creates, copies and closes files, and keeps the settings made at start-up. An output is
 * written at the path of its OutputDraft, while messages use the name it is to have; the
 * QorFitsFile takes over the draft. Handles are released to the caller only once everything has
 * succeeded, and close takes them back.
 */
#include <memory>
#include <optional>
#include <utility>

#include "clonefile.h"
#include "cloneinplace.h"
#include "errors.h"
#include "file.h"
#include "fitscalls/fitscalls.h"
#include "headercopy.h"
#include "libzwutils_2.7/gzip.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"
#include "zwutils.h"

using zwutils::OutputDraft;

namespace qorfits {
namespace {

int windowRows = -1;

/// Opens a file that lies at the location for reading at the HDU that its name selects.
std::unique_ptr<QorFitsFile> openInput(const std::string& name, const std::string& location) {
    // name says what the user asked for and location where the bytes lie, which differ for an
    // unpacked copy. The selection comes from name in either case.
    zwutils::requireInputName(name);
    const std::string path = zwutils::inputPath(name), selection = zwutils::inputSelection(name);
    fitsfile* fits = nullptr;
    int status = 0;
    fitscalls::openNamed({location, selection}, READONLY, &fits, &status);
    // A file that was cut short may lack the extension for that reason. It is opened again without
    // the selection for checkWhole to examine, and only if that finds nothing to report is the
    // extension called missing.
    if (status == BAD_HDU_NUM && !selection.empty())
        checkWhole(openInput(path, location)->toReadKeywords(), path);
    if (status == BAD_HDU_NUM) fail("there is no such extension: " + name);
    check(status, "opening " + name);
    return std::make_unique<QorFitsFile>(fits, path);
}

// Copies the whole input to the draft's path and opens the copy at the HDU that the input's name
// selects. The names are taken from the draft first, since it is moved into the new file at the
// end.
QorFitsFile* copyFile(const std::string& input, std::unique_ptr<OutputDraft> draft, bool room) {
    zwutils::noteInput(input);
    const std::string path = draft->name(), copy = draft->path(),
                      original = zwutils::inputPath(input);
    std::string location = storedPath(original);
    // Declared out here because the unpacked file must last until the copying is done.
    std::optional<OutputDraft> unpacked;
    if (gzip::isPacked(location)) {
        unpacked.emplace(path + "-unpacked", true);
        gzip::unpack(location, unpacked->path());
        location = unpacked->path();
    }
    const std::unique_ptr<QorFitsFile> source = openInput(input, location);
    const int hdu = source->hdu(), cards = room ? spareCards : 0;
    // An empty location means that the HDUs are copied through CFITSIO's handle. A filter's result
    // exists only there, not in the bytes on disk.
    if (zwutils::isFiltered(input) || !isPlain(location)) location.clear();
    const std::vector<HduPlace> places = findHdus(source->toReadKeywords(), original, location);
    if (location.empty())
        copyHdus(source->toReadKeywords(), copy, cards);
    else
        copyHdus(location, places, copy, cards);
    // From here the new file owns the draft.
    auto file =
        std::make_unique<QorFitsFile>(openForUpdate(copy, hdu), path, std::move(draft), original);
    file->noteCopy(static_cast<int>(places.size()));
    return file.release();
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
    zwutils::noteInput(name);
    std::unique_ptr<QorFitsFile> opened =
        openInput(name, zwutils::currentPath(zwutils::inputPath(name)));
    // The file is still owned here, so if the extension isn't found it is closed and the caller's
    // handle stays as it was.
    if (!extension.empty()) move(opened.get(), extension);
    *file = opened.release();
}

void create(const std::string& name, const std::string& templateName, FilePtr* file) {
    auto output = std::make_unique<OutputDraft>(name);
    const std::string path = output->name();
    fitsfile* fits = nullptr;
    int status = 0, ignored = 0;
    // This call takes the path literally, so brackets and the like in a name have no special
    // meaning.
    fits_create_diskfile(&fits, output->path().c_str(), &status);
    if (templateName.empty())
        fits_create_img(fits, BYTE_IMG, 0, nullptr, &status);
    else
        fits_execute_template(fits, const_cast<char*>(templateName.c_str()), &status);
    // A template may leave CFITSIO on a later HDU, but the caller is to start on the primary one.
    fits_movabs_hdu(fits, 1, nullptr, &status);
    // The half-made file is removed under a status of its own, which keeps the first error for the
    // message.
    if (status && fits) fits_delete_file(fits, &ignored);
    check(status, "creating " + path + (templateName.empty() ? "" : " from " + templateName));
    *file = new QorFitsFile(fits, path, std::move(output));
}

void clone(const std::string& input, const std::string& output, FilePtr* file, bool room) {
    *file = copyFile(input, std::make_unique<OutputDraft>(output), room);
}

// Lets the output be the input itself. The draft is told which of the two cases it has, so that
// the old file is treated as the input or as one to be replaced.
void cloneInPlace(const std::string& input, const std::string& output, FilePtr* file,
                  bool mayReplace) {
    // What a filter leaves can't take the place of the whole.
    const bool isSame = !zwutils::isFiltered(input) &&
                        zwutils::namesFile(input, output.substr(output.starts_with('!')));
    const zwutils::OldFile old = isSame ? zwutils::OldFile::isInput : zwutils::OldFile::isReplaced;
    *file = copyFile(input, std::make_unique<OutputDraft>(output, mayReplace, old), true);
}

void expandFileList(const std::string& value, ListStringType& names) {
    for (std::string& name : zwutils::expandFileList(value)) names.push_back(std::move(name));
}

void close(FilePtr& file) {
    // The caller's handle is null before any writing starts. If close throws, the object is still
    // destroyed and a second call does nothing.
    const std::unique_ptr<QorFitsFile> closing(std::exchange(file, nullptr));
    if (closing) closing->close();
}

std::string fileName(FilePtr file) { return opened(file).path(); }

fitsfile* cfitsio(FilePtr handle) {
    QorFitsFile& file = opened(handle);
    // Whoever gets this handle may change anything, so a writable file has to prepare for a
    // change; cfitsioForKeywords avoids that.
    return file.isWritable() ? file.toChange() : file.settled();
}

fitsfile* cfitsioForKeywords(FilePtr file) { return opened(file).toReadKeywords(); }

}  // namespace qorfits

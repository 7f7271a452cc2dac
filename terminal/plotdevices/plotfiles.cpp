/*
 * Diverts a plot's files into a folder of their own until they prove complete. The constructor
 * splits the device into name and type, checks the output and points device_ into that folder.
 * Once the package has closed its files, finish() checks them together and moves them to their
 * places. While folder_ is empty, finish() does nothing.
 */
#include "plotfiles.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <vector>

#include "text/text.h"

namespace fs = std::filesystem;

namespace plotdevices {
namespace {

/// The package's types that write files, with the extension that names of these must have.
constexpr struct {
    std::string_view type, extension;
} fileTypes[] = {
    {"png", ".png"}, {"svg", ".svg"}, {"eps", ".eps"}, {"pdf", ".pdf"},       {"vpdf", ".pdf"},
    {"ps", ".ps"},   {"cps", ".ps"},  {"vps", ".ps"},  {"postscript", ".ps"},
};

// Empty for types outside the table, such as the widget's, which makes the constructor leave the
// device as it is.
std::string_view extensionFor(std::string_view type) {
    for (const auto& [known, extension] : fileTypes)
        if (text::isEqualNoCase(type, known)) return extension;
    return {};
}

/// A device as "NAME/TYPE", for which a name with the type's extension may stand.
std::string withType(const std::string& device) {
    // "a.png" becomes "a.png/png", while "a.png/cps" stays, as its last part "cps" has no
    // extension.
    const std::string extension = fs::path(device).extension();
    return extension.empty() || extensionFor(extension.substr(1)).empty()
               ? device
               : device + "/" + extension.substr(1);
}

bool isWhole(const fs::path& file) {
    // A PNG file ends with a chunk of 12 bytes: 4 of length, "IEND" and 4 of checksum. An empty
    // file holds no mark, so it doesn't count as whole.
    constexpr std::streamoff longestEnd = 12;
    std::ifstream stream(file, std::ios::binary | std::ios::ate);
    stream.seekg(-std::min<std::streamoff>(stream.tellg(), longestEnd), std::ios::end);
    std::ostringstream end;
    end << stream.rdbuf();
    for (const std::string_view mark : {"IEND", "</svg>", "%%EOF"})
        if (end.view().find(mark) != std::string_view::npos) return true;
    return false;
}

}  // namespace

PlotFiles::PlotFiles(const std::string& device) : device_(device) {
    const std::string whole = withType(device);
    const std::size_t end = whole.rfind('/');
    if (end == whole.npos) return;
    const std::string type = whole.substr(end + 1), extension(extensionFor(type));
    if (extension.empty()) return;
    const fs::path name = end == 0 ? "giza" : whole.substr(0, end);  // the package's own default
    output_ = name;
    if (text::findNoCase(output_, extension) == output_.npos)
        output_ = zwutils::madeUpName(output_ + extension);
    if (fs::exists(output_) && !fs::is_regular_file(output_) && !fs::is_directory(output_))
        return;  // a pipe, for example, which has no old contents
    // A rename needs write access to the folder only, so it would replace a protected file without
    // complaint.
    if (fs::exists(output_) && access(output_.c_str(), W_OK) != 0)
        throw std::runtime_error("The plot " + output_ + " is there already, and write-protected");
    zwutils::checkOutput(output_, true);
    folder_.emplace(name.parent_path() / ".plotted", true);
    fs::create_directory(folder_->path());
    // The package cuts the names of further pages at the first point in a path, even a folder's.
    openFolder_ = open(folder_->path().c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
    // With descriptor 7, "out.d/a.png/png" becomes "/proc/self/fd/7/a.png/png", without the
    // folder's point. The descriptor has to stay open while the package writes.
    device_ = "/proc/self/fd/" + std::to_string(openFolder_) + "/" + name.filename().string() +
              "/" + type;
}

PlotFiles::~PlotFiles() {
    if (openFolder_ >= 0) ::close(openFolder_);
}

void PlotFiles::finish() {
    if (!folder_) return;
    std::vector<fs::path> files;
    for (const auto& entry : fs::directory_iterator(folder_->path())) files.push_back(entry.path());
    // All are checked before the first is moved, so one incomplete page leaves every old file in
    // place.
    if (!std::ranges::all_of(files, isWhole))
        throw std::runtime_error("The plot " + output_ + " can't be written; is the disk full?");
    const fs::path own = output_;
    for (const fs::path& file : files) {
        const std::string name = own.parent_path() / file.filename();
        zwutils::OutputDraft output(
            file.filename() == own.filename() ? name : zwutils::madeUpName(name), true);
        fs::rename(file, output.path());
        output.finish();
    }
    // A second call then finds nothing to do.
    folder_.reset();
}

}  // namespace plotdevices

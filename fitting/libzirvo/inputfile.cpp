#include "inputfile.h"

#include <algorithm>
#include <filesystem>
#include <set>

#include "streams.h"

namespace zirvo {
namespace {

std::set<std::string>& readFiles() {
    static auto* files = new std::set<std::string>;
    return *files;
}

}  // namespace

InputFile::InputFile(const std::string& path) : path_(path) {
    int status = 0;
    fits_open_file(&file_, path.c_str(), READONLY, &status);
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    fits_clear_errmsg();
    if (status != 0) throw YellowAlert("The file " + path + " can't be opened: " + text + ".");
    char name[FLEN_FILENAME] = "";
    fits_parse_rootname(const_cast<char*>(path.c_str()), name, &status);
    readFiles().insert(std::filesystem::absolute(name));
}

bool InputFile::wasRead(const std::string& path) {
    return std::ranges::any_of(readFiles(), [&](const std::string& file) {
        std::error_code ignored;
        return std::filesystem::equivalent(file, path, ignored);
    });
}

InputFile::~InputFile() {
    int status = 0;
    if (file_) fits_close_file(file_, &status);
}

void InputFile::require(int status, const std::string& what) const {
    if (status != 0) throw YellowAlert("The file " + path_ + " has no " + what + ".");
}

}  // namespace zirvo

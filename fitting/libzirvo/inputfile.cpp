#include "inputfile.h"

#include "streams.h"

namespace zirvo {

InputFile::InputFile(const std::string& path) : path_(path) {
    int status = 0;
    fits_open_file(&file_, path.c_str(), READONLY, &status);
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    fits_clear_errmsg();
    if (status != 0) throw YellowAlert("The file " + path + " can't be opened: " + text + ".");
}

UsedFile InputFile::use() const {
    // The path may also name an extension.
    char name[FLEN_FILENAME] = "";
    int status = 0;
    fits_parse_rootname(const_cast<char*>(path_.c_str()), name, &status);
    return useFile(name);
}

InputFile::~InputFile() {
    int status = 0;
    if (file_) fits_close_file(file_, &status);
}

void InputFile::require(int status, const std::string& what) const {
    if (status != 0) throw YellowAlert("The file " + path_ + " has no " + what + ".");
}

}  // namespace zirvo

/*
 * Makes and removes a folder of its own for a test, and reads and writes whole files as bytes,
 * throwing where that fails.
 */
#include "scratchfolder.h"

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>

ScratchFolder::ScratchFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "test-XXXXXX").string();
    // mkdtemp puts the unique name into the text itself, so the path is taken only afterwards.
    if (!mkdtemp(name.data())) throw std::runtime_error("can't make the folder " + name);
    path_ = name;
}

ScratchFolder::~ScratchFolder() {
    // Taking an error code keeps the removal from throwing on file errors in a destructor.
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
}

std::string readText(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    if (!file) throw std::runtime_error("can't read " + path);
    std::ostringstream text;
    text << file.rdbuf();
    return text.str();
}

void writeText(const std::string& path, const std::string& text) {
    std::ofstream file(path, std::ios::binary);
    if (!(file << text)) throw std::runtime_error("can't write " + path);
}

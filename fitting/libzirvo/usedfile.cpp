/*
 * Remembers through weak pointers which files are still held. useFile enters an absolute path and
 * hands out the owning pointer; isUsed looks for a living entry that is the same file on disk, so
 * links and other spellings match too.
 */
#include "usedfile.h"

#include <algorithm>
#include <filesystem>
#include <vector>

namespace zirvo {
namespace {

std::vector<std::weak_ptr<const std::string>>& usedFiles() {
    // It is allocated once and not destroyed, so it can still be used while other static objects
    // are torn down.
    static auto* files = new std::vector<std::weak_ptr<const std::string>>;
    return *files;
}

}  // namespace

UsedFile useFile(const std::string& path) {
    std::erase_if(usedFiles(), [](const auto& file) { return file.expired(); });
    auto file = std::make_shared<const std::string>(std::filesystem::absolute(path));
    usedFiles().push_back(file);
    return file;
}

bool isUsed(const std::string& path) {
    return std::ranges::any_of(usedFiles(), [&](const auto& used) {
        const UsedFile file = used.lock();
        std::error_code ignored;
        return file && std::filesystem::equivalent(*file, path, ignored);
    });
}

}  // namespace zirvo

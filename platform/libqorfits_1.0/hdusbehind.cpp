/*
 * Moves all bytes from an offset onwards into a second file and later appends them to the first.
 */
#include "hdusbehind.h"

#include <utility>

namespace qorfits {

HdusBehind::HdusBehind(std::string path, long long offset)
    : path_(std::move(path)), rest_(path_, DiskFile::Mode::namelessBeside) {
    DiskFile file(path_, DiskFile::Mode::update);
    // The copy must come before the resize, which discards these bytes.
    rest_.copyFrom(file, offset, 0, file.size() - offset);
    file.resize(offset);
    file.close();
}

void HdusBehind::putBack() {
    DiskFile file(path_, DiskFile::Mode::update);
    file.copyFrom(rest_, 0, file.size(), rest_.size());
    file.close();
}

}  // namespace qorfits

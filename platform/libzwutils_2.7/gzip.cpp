/*
 * Packs and unpacks whole files through zlib, block by block, so that memory use doesn't grow with
 * the file. Both directions open the packed side with open and report failures through fail, which
 * shows outputs under their final names rather than their drafts'.
 */
#include "gzip.h"

#include <zlib.h>

#include <cerrno>
#include <cstring>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <vector>

#include "outputs.h"

namespace {

constexpr unsigned blockSize = 1 << 20;

[[noreturn]] void fail(const std::string& file, const std::string& reason) {
    throw std::runtime_error(zwutils::withFinalNames(file) + " " + reason);
}

std::unique_ptr<gzFile_s, int (*)(gzFile)> open(const std::string& path, const char* mode) {
    std::unique_ptr<gzFile_s, int (*)(gzFile)> file(gzopen(path.c_str(), mode), gzclose);
    if (!file) fail(path, std::string("can't be opened: ") + std::strerror(errno));
    // zlib takes a new buffer size only before the first read or write.
    gzbuffer(file.get(), blockSize);
    return file;
}

}  // namespace

bool gzip::isPacked(const std::string& path) {
    // A missing file or one of a single byte leaves a zero here, and so counts as not packed.
    char start[2] = "";
    std::ifstream(path, std::ios::binary).read(start, sizeof start);
    return start[0] == '\x1f' && start[1] == '\x8b';
}

void gzip::unpack(const std::string& packed, const std::string& plain) {
    const auto source = open(packed, "rb");
    std::ofstream target(plain, std::ios::binary);
    std::vector<char> block(blockSize);
    int size = 0;
    while ((size = gzread(source.get(), block.data(), blockSize)) > 0)
        target.write(block.data(), size);
    int error = 0;
    // gzread returns 0 also where a packed stream breaks off, so the end of the loop proves
    // nothing; only gzerror tells a short file from a complete one.
    gzerror(source.get(), &error);
    if (error == Z_BUF_ERROR) fail(packed, "is cut short");
    if (error != Z_OK) fail(packed, "is broken: its contents don't unpack");
    // The last bytes may still be in the stream's buffer, so a full disk can show only now. An
    // earlier failed write is noticed here too, as the stream stays failed.
    if (!target.flush()) fail(packed, std::string("can't be unpacked: ") + std::strerror(errno));
}

void gzip::pack(const std::string& plain, const std::string& packed) {
    std::ifstream source(plain, std::ios::binary);
    // The fastest level: the higher ones save little more on event data.
    auto target = open(packed, "wb1");
    std::vector<char> block(blockSize);
    // The last block is usually short, which makes read fail, so the loop goes by gcount instead:
    // 2.5 MiB come as 1, 1 and 0.5 MiB.
    while (source.read(block.data(), blockSize), source.gcount() > 0)
        if (gzwrite(target.get(), block.data(), static_cast<unsigned>(source.gcount())) == 0)
            fail(plain, std::string("can't be packed: ") + std::strerror(errno));
    // Closing writes what zlib still holds, so its result counts. The release keeps the deleter
    // from closing the file again.
    if (gzclose(target.release()) != Z_OK)
        fail(plain, std::string("can't be packed: ") + std::strerror(errno));
}

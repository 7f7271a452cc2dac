/*
 * Serves the cells of a table's lists from memory and passes their bytes to and from disk in large
 * pieces. The heap has a written part and tail_, its newest bytes, which wait in memory; size_
 * counts both, so the written part ends at size_ - tail_.size(). Reads are answered from the
 * stretches, which load fills, while append grows the tail until writeBack stores it. All bytes go
 * through transfer, to the table or, between putAside and putBack, to the file aside. Offsets are
 * the same in both places, so stretches stay valid across the change.
 */
#include "heap.h"

#include <algorithm>
#include <cstring>
#include <numeric>
#include <utility>

#include "cfitsiostate/cfitsiostate.h"
#include "errors.h"
#include "headercopy.h"

namespace qorfits {
namespace {

constexpr long long firstReadBytes = 4096;  // what a jump reads, in case another one follows
constexpr long long stretchBytes = 256 * 1024;
constexpr long long blockSize = 2880;

long long sizeOfRows(const fitsfile* table) {
    return cfitsiostate::storedRows(table) * cfitsiostate::rowLength(table);
}

}  // namespace

// Former stretches are dropped and each column follows its own again. With a heap aside, size_ and
// tail_ must survive, since the table itself then has no heap to take a size from.
void Heap::attach(fitsfile* table, std::string where) {
    table_ = table;
    where_ = std::move(where);
    stretches_.assign(cfitsiostate::columns(table).size(), {});
    followed_.resize(stretches_.size());
    std::iota(followed_.begin(), followed_.end(), 0);
    if (aside_) return;
    tail_.clear();
    // CFITSIO's size includes the gap that may lie before the heap.
    size_ = std::max(0LL, sizeOfRows(table) + cfitsiostate::bytesBehindRows(table) -
                              cfitsiostate::heapStart(table));
}

// Takes over from read when the followed stretch lacks the cell. With size_ 1000 and 200 bytes in
// the tail, 800 are written, and offset 850 is byte 50 of the tail.
const unsigned char* Heap::find(int column, long long offset, long long size) {
    const long long written = size_ - static_cast<long long>(tail_.size());
    if (offset >= written) return tail_.data() + (offset - written);
    if (offset + size > written) writeBack();  // only a damaged cell lies on both sides
    int& followed = followed_[column];
    const auto search = [&](auto suits) {
        const auto found = std::find_if(stretches_.begin(), stretches_.end(), suits);
        if (found == stretches_.end()) return false;
        followed = static_cast<int>(found - stretches_.begin());
        return true;
    };
    // Another column's stretch may hold the cell already; search then makes this column follow it,
    // which saves a read.
    if (search([&](const Stretch& stretch) { return stretch.holds(offset, size); }))
        return stretches_[followed].at(offset);
    // The followed stretch is kept if it leads to the cell, else one that does is looked for, else
    // the column returns to its own.
    if (!stretches_[followed].leadsTo(offset) &&
        !search([&](const Stretch& stretch) { return stretch.leadsTo(offset); }))
        followed = column;
    load(stretches_[followed], offset, size);
    return stretches_[followed].at(offset);
}

// Steady progress doubles the reading, and a jump resets it. After 4096 bytes from offset 0, a
// cell at 4096 makes ahead 8192 and begin 3072, an eighth of ahead being kept for columns that lag
// behind, and the stretch then ends at 11264.
void Heap::load(Stretch& stretch, long long offset, long long size) {
    const bool steady = stretch.leadsTo(offset);
    stretch.ahead =
        steady ? std::clamp(2 * stretch.ahead, firstReadBytes, stretchBytes) : firstReadBytes;
    // The columns needn't be read in the order in which a row's cells lie.
    if (steady)
        stretch.begin = std::max(stretch.begin, offset - stretch.ahead / 8);
    else
        stretch.begin = offset;
    const long long written = size_ - static_cast<long long>(tail_.size());
    // A cell longer than ahead is still read whole, and nothing is read beyond the written part.
    const long long end = std::min(std::max(offset + size, stretch.begin + stretch.ahead), written);
    stretch.bytes.resize(end - stretch.begin);
    transfer(false, stretch.begin, stretch.bytes.data(), end - stretch.begin);
}

unsigned char* Heap::append(long long size) {
    // This must precede the growth of size_, because writeBack places the tail at size_ minus its
    // length.
    if (static_cast<long long>(tail_.size()) >= stretchBytes) writeBack();
    size_ += size;
    tail_.resize(tail_.size() + size);
    return tail_.data() + tail_.size() - size;
}

// Bytes in the tail are changed in memory only. Others go to disk at once, and each stretch that
// overlaps them is patched, or later reads would return the old bytes.
void Heap::rewrite(long long offset, const unsigned char* bytes, long long size) {
    const long long written = size_ - static_cast<long long>(tail_.size());
    if (offset >= written) {
        std::memcpy(tail_.data() + (offset - written), bytes, size);
        return;
    }
    if (offset + size > written) writeBack();
    transfer(true, offset, const_cast<unsigned char*>(bytes), size);
    for (Stretch& stretch : stretches_) {
        const long long begin = std::max(offset, stretch.begin);
        const long long end = std::min(offset + size, stretch.end());
        if (begin < end)
            std::memcpy(stretch.bytes.data() + (begin - stretch.begin), bytes + (begin - offset),
                        end - begin);
    }
}

void Heap::writeBack() {
    if (tail_.empty()) return;
    if (!aside_) makeRoom();
    const auto length = static_cast<long long>(tail_.size());
    transfer(true, size_ - length, tail_.data(), length);
    tail_.clear();
}

void Heap::makeRoom() {
    int status = 0, columns = 0;
    fits_get_num_cols(table_, &columns, &status);  // returns to the table if need be
    // size_ counts the unwritten tail already, so the room found here suffices for it.
    const long long bytes = cfitsiostate::heapStart(table_) + size_;
    const long long missing =
        cfitsiostate::dataStart(table_) + bytes - cfitsiostate::hduEnd(table_);
    // Rounded up to whole blocks: 1 missing byte takes one block, 2881 take two, and a negative
    // number none.
    const long long blocks = (missing + blockSize - 1) / blockSize;
    if (!cfitsiostate::isLastHdu(table_) && blocks > 0)
        cfitsiostate::addBlocks(table_, blocks, &status);
    check(status, "extending the lists of " + where_);
    cfitsiostate::setBytesBehindRows(table_, bytes - sizeOfRows(table_));
}

void Heap::transfer(bool write, long long offset, unsigned char* bytes, long long size) {
    if (aside_)
        return write ? aside_->write(offset, bytes, size) : aside_->read(offset, bytes, size);
    int status = 0, columns = 0;
    fits_get_num_cols(table_, &columns, &status);
    // CFITSIO counts these positions from the start of the table's data, not of its heap.
    const long long start = cfitsiostate::heapStart(table_) + offset;
    (write ? fits_write_ext : fits_read_ext)(table_, start, size, bytes, &status);
    check(status, (write ? "writing lists of " : "reading lists of ") + where_);
}

// The tail is written first so that the table has the whole heap to copy. aside_ is set last,
// because from then on transfer no longer reaches the table.
void Heap::putAside(const std::string& path) {
    writeBack();
    auto file = std::make_unique<DiskFile>(path, DiskFile::Mode::namelessBeside);
    std::vector<unsigned char> buffer(std::min(size_, stretchBytes));
    for (long long done = 0; done < size_;) {
        const long long part = std::min(size_ - done, stretchBytes);
        transfer(false, done, buffer.data(), part);
        file->write(done, buffer.data(), part);
        done += part;
    }
    cutOff();
    aside_ = std::move(file);
}

void Heap::cutOff() {
    if (cfitsiostate::bytesBehindRows(table_) == 0) return;
    int status = 0;
    const long long rows = sizeOfRows(table_);
    // Rows of 3000 bytes end in the block that closes at 5760; the 2760 bytes behind them are
    // zeroed and later blocks removed.
    const long long end = (rows + blockSize - 1) / blockSize * blockSize;
    const long long surplus = cfitsiostate::hduEnd(table_) - cfitsiostate::dataStart(table_) - end;
    std::vector<char> zeros(end - rows);
    if (!zeros.empty()) fits_write_ext(table_, rows, end - rows, zeros.data(), &status);
    if (surplus > 0) cfitsiostate::removeBlocks(table_, surplus / blockSize, &status);
    cfitsiostate::setBytesBehindRows(table_, 0);
    fits_modify_key_lng(table_, "PCOUNT", 0, "&", &status);
    if (!findCard(table_, "THEAP").empty()) fits_delete_key(table_, "THEAP", &status);
    // CFITSIO must read the changed keywords again, or it would go on with the old place of the
    // heap.
    fits_set_hdustruc(table_, &status);
    check(status, "making room for rows in " + where_);
}

// The tail goes to the file aside while aside_ is still set. Moving the pointer out then turns
// transfer and makeRoom to the table, at the place its rows now leave for the heap.
void Heap::putBack() {
    if (!aside_) return;
    writeBack();
    const std::unique_ptr<DiskFile> file = std::move(aside_);
    if (size_ > 0) makeRoom();
    std::vector<unsigned char> buffer(std::min(size_, stretchBytes));
    for (long long done = 0; done < size_;) {
        const long long part = std::min(size_ - done, stretchBytes);
        file->read(done, buffer.data(), part);
        transfer(true, done, buffer.data(), part);
        done += part;
    }
}

}  // namespace qorfits

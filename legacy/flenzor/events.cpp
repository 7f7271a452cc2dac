#include "events.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"

namespace flenzor {
namespace {

/// CFITSIO holds this many bytes in its buffers, so that reading one column after the other finds
/// the rows there.
constexpr long long blockBytes = 1 << 16;
/// Each time that the table grows, the extension behind it moves.
constexpr std::size_t pendingBytes = 1 << 22;

void check(int status, const char* step) {
    if (status == 0) return;
    char reason[FLEN_STATUS];
    fits_get_errstatus(status, reason);
    throw std::runtime_error(std::string(step) + ": " + reason);
}

}  // namespace

EventReader::EventReader(fitsfile* table, const ColumnInfo& columns, double defaultTime)
    : table_(table),
      defaultTime_(defaultTime),
      time_(findSource(columns.time)),
      chip_(findSource(columns.chip.number)),
      x_(findSource(columns.x.number)),
      y_(findSource(columns.y.number)),
      channel_(findSource(columns.channel.number, columns.channelElement)),
      grade_(findSource(columns.grade)) {
    int status = 0;
    LONGLONG rows = 0;
    fits_get_num_rowsll(table_, &rows, &status);
    check(status, "  Unable to get number of rows from input file.");
    rows_ = rows;
    blockRows_ = std::max(1LL, blockBytes / std::max(1LL, cfitsiostate::rowLength(table_)));
}

EventReader::Source EventReader::findSource(int column, long long element) const {
    if (column == 0) return {0, 0, 1};
    int type = 0, status = 0;
    LONGLONG repeat = 0, width = 0;
    fits_get_coltypell(table_, column, &type, &repeat, &width, &status);
    check(status, "Unable to find the type of a column");
    if (type < 0 || repeat <= element)
        throw std::runtime_error("Column " + std::to_string(column) +
                                 " of the event table has no fixed place for its values");
    return {column, element, type == TSTRING ? 1 : repeat};
}

/// Leaves one value a row. A column that isn't used holds zeros.
template <typename T>
bool EventReader::readValues(const Source& source, int type, T* null, long long first,
                             long long count, std::vector<T>& values) {
    values.assign(count * source.repeat, 0);
    if (source.column == 0) return true;
    int status = 0, hasNull = 0;  // CFITSIO writes the second without asking
    fits_read_col(table_, type, source.column, first, 1, count * source.repeat, null, values.data(),
                  &hasNull, &status);
    if (source.repeat > 1)
        for (long long row = 0; row < count; ++row)
            values[row] = values[row * source.repeat + source.element];
    return status == 0;
}

bool EventReader::readBlock(long long first, long long count) {
    events_.resize(count);
    double null = std::numeric_limits<double>::quiet_NaN();
    if (!readValues(time_, TDOUBLE, &null, first, count, times_)) return false;
    for (long long i = 0; i < count; ++i) {
        events_[i].row = first + i;
        events_[i].time = time_.column ? times_[i] : defaultTime_;
    }
    const std::pair<const Source&, int Event::*> numbers[] = {{chip_, &Event::chip},
                                                              {x_, &Event::x},
                                                              {y_, &Event::y},
                                                              {channel_, &Event::channel},
                                                              {grade_, &Event::grade}};
    for (const auto& [source, member] : numbers) {
        if (!readValues<int>(source, TINT, nullptr, first, count, numbers_)) return false;
        for (long long i = 0; i < count; ++i) events_[i].*member = numbers_[i];
    }
    return true;
}

long long EventReader::findBadRow(long long first, long long count) {
    const long long end = first + count;
    while (first < end - 1 && readBlock(first, 1)) ++first;
    return first;
}

std::span<const Event> EventReader::next() {
    const long long count = std::min(blockRows_, rows_ - firstRow_ + 1);
    if (count <= 0) return {};
    if (!readBlock(firstRow_, count))
        throw std::runtime_error("    Error reading row " +
                                 std::to_string(findBadRow(firstRow_, count)) + " from event file");
    firstRow_ += count;
    return events_;
}

RowCopier::RowCopier(fitsfile* from, fitsfile* to) : from_(from), to_(to) {
    int status = 0;
    LONGLONG written = 0;
    fits_get_num_rowsll(to_, &written, &status);
    check(status, "Unable to get number of rows from output file");
    written_ = written;
    width_ = cfitsiostate::rowLength(to_);
    hasLists_ = std::ranges::any_of(cfitsiostate::columns(to_),
                                    [](const tcolumn& column) { return column.tdatatype < 0; });
}

void RowCopier::copy(std::span<const long long> rows) {
    if (rows.empty()) return;
    if (hasLists_)
        copyWithLists(rows);
    else
        copyBytes(rows);
}

void RowCopier::copyBytes(std::span<const long long> rows) {
    int status = 0;
    const long long first = rows.front();
    const std::size_t kept = bytes_.size();
    bytes_.resize(kept + (rows.back() - first + 1) * width_);
    fits_read_tblbytes(from_, first, 1, static_cast<LONGLONG>(bytes_.size() - kept), &bytes_[kept],
                       &status);
    check(status, "Unable to read events");
    std::size_t place = kept;
    for (const long long row : rows) {
        std::memmove(&bytes_[place], &bytes_[kept + (row - first) * width_], width_);
        place += width_;
    }
    bytes_.resize(place);
    if (place >= pendingBytes) finish();
}

void RowCopier::finish() {
    if (bytes_.empty()) return;
    int status = 0;
    const auto size = static_cast<LONGLONG>(bytes_.size());
    fits_write_tblbytes(to_, written_ + 1, 1, size, bytes_.data(), &status);
    check(status, "Unable to write events");
    written_ += size / width_;
    bytes_.clear();
}

/// Cells of variable length lie behind the rows, which CFITSIO keeps together.
void RowCopier::copyWithLists(std::span<const long long> rows) {
    int status = 0;
    for (const long long row : rows) fits_copy_rows(from_, to_, row, 1, &status);
    check(status, "Unable to copy events");
}

}  // namespace flenzor

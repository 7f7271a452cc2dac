/*
 * Moves event rows between the FITS table open on a unit and EventRow records. The constructor
 * picks the detector's columns and lets findFields decide whether rows are taken apart here as raw
 * bytes or moved by CFITSIO's column calls. A read keeps its block, and the block's write puts
 * that same block back, so it has to follow a read. Column numbers and the row count come from
 * operation_mode_, which must be filled first. The record functions hand out blocks row by row,
 * while the put functions store single rows.
 */
#include "eventtable.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <iterator>
#include <limits>
#include <optional>

#include "cfitsiostate/cfitsiostate.h"
#include "unitfile.h"

namespace morquet {
namespace {

using Mode = OperationModeBlock;

// The flag marks what goes back to the table: sky and detector position, PI and rti here. The
// other columns are read but left as they are in the file.
constexpr EventColumn gasColumns[] = {{&EventRow::sky_x, &Mode::col_sky_x, true},
                                      {&EventRow::sky_y, &Mode::col_sky_y, true},
                                      {&EventRow::pha, &Mode::col_pha, false},
                                      {&EventRow::pi, &Mode::col_pi, true},
                                      {&EventRow::rise_time, &Mode::col_rise_time, false},
                                      {&EventRow::spread, &Mode::col_spread, false},
                                      {&EventRow::ele_x, &Mode::col_ele_x, false},
                                      {&EventRow::ele_y, &Mode::col_ele_y, false},
                                      {&EventRow::det_x, &Mode::col_det_x, true},
                                      {&EventRow::det_y, &Mode::col_det_y, true},
                                      {&EventRow::rti, &Mode::col_rti, true}};
constexpr EventColumn ccdColumns[] = {
    {&EventRow::sky_x, &Mode::col_sky_x, true},   {&EventRow::sky_y, &Mode::col_sky_y, true},
    {&EventRow::pha, &Mode::col_pha, false},      {&EventRow::pi, &Mode::col_pi, true},
    {&EventRow::ele_x, &Mode::col_ele_x, false},  {&EventRow::ele_y, &Mode::col_ele_y, false},
    {&EventRow::ccd_id, &Mode::col_ccdid, false}, {&EventRow::det_x, &Mode::col_det_x, true},
    {&EventRow::det_y, &Mode::col_det_y, true}};

// Rows per block where CFITSIO moves the columns.
constexpr int rowsByColumns = 96;
// Bytes per block where whole rows are moved: 262144, or 4096 rows of 64 bytes.
constexpr long long windowSize = 1 << 18;

// FITS stores the most significant byte first, so each step shifts the earlier bytes up: 01 02
// becomes 1 * 256 + 2 = 258 whatever the byte order of the machine.
template <typename Bits>
Bits load(const unsigned char* bytes) {
    Bits bits = 0;
    for (std::size_t i = 0; i < sizeof bits; ++i) bits = static_cast<Bits>(bits << 8 | bytes[i]);
    return bits;
}

// The inverse of load: the lowest byte goes last, so the loop runs from the end.
template <typename Bits>
void store(Bits bits, unsigned char* bytes) {
    for (std::size_t i = sizeof bits; i-- > 0; bits = static_cast<Bits>(bits >> 8))
        bytes[i] = static_cast<unsigned char>(bits);
}

// Bytes are unsigned, the wider types signed: FF is 255 as a byte, but FF FF is -1 as a short.
// TLONG is four bytes in the table, whatever the size of a C long.
int loadWhole(int type, const unsigned char* bytes) {
    if (type == TBYTE) return *bytes;
    if (type == TSHORT) return static_cast<std::int16_t>(load<std::uint16_t>(bytes));
    return static_cast<std::int32_t>(load<std::uint32_t>(bytes));
}

// A value that doesn't fit is stored as the nearest one that does, and the status tells it: 300
// becomes 255 in a byte, with NUM_OVERFLOW. A value that fits leaves the status alone, so an
// overflow noted earlier stays.
template <typename T>
T limited(int value, int* status) {
    const int kept =
        std::clamp<int>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
    if (kept != value) *status = NUM_OVERFLOW;
    return static_cast<T>(kept);
}

void storeWhole(int type, int value, unsigned char* bytes, int* status) {
    if (type == TBYTE)
        *bytes = limited<std::uint8_t>(value, status);
    else if (type == TSHORT)
        store(static_cast<std::uint16_t>(limited<std::int16_t>(value, status)), bytes);
    else
        store(static_cast<std::uint32_t>(value), bytes);
}

double loadTime(int type, const unsigned char* bytes) {
    return type == TFLOAT ? std::bit_cast<float>(load<std::uint32_t>(bytes))
                          : std::bit_cast<double>(load<std::uint64_t>(bytes));
}

}  // namespace

EventTable::EventTable(int unit, DetectorType detector) : table_(CUnit2FITS(unit)) {
    // The CCDs' first mode has no PI.
    if (detector == gasImager)
        used_.assign(std::begin(gasColumns), std::end(gasColumns));
    else
        std::copy_if(std::begin(ccdColumns), std::end(ccdColumns), std::back_inserter(used_),
                     [](const EventColumn& column) {
                         return operation_mode_.data_mode != 1 || column.number != &Mode::col_pi;
                     });
    // findFields may stop with some fields already entered. An empty list is the mark for
    // CFITSIO's way, so a partial one has to go.
    if (!findFields()) fields_.clear();
}

/// False where the rows can't be taken apart here.
bool EventTable::findFields() {
    // The status is local: a failure here picks the slower way and isn't passed on to the caller.
    int type = 0, status = 0;
    if (fits_get_hdu_type(table_, &type, &status) || type != BINARY_TBL) return false;
    const std::span columns = cfitsiostate::columns(table_);
    const auto find = [&](int number, std::initializer_list<int> types, Field& field) {
        if (number < 1 || number > std::ssize(columns)) return false;
        const tcolumn& column = columns[number - 1];
        field = {column.tdatatype, column.tbcol};
        // A scaled column needs CFITSIO's conversion; unsigned shorts, for example, are stored
        // with a zero point of 32768. A repeat count of 0 means that the column has no bytes in
        // the row.
        return column.tscale == 1 && column.tzero == 0 && column.trepeat > 0 &&
               std::ranges::find(types, column.tdatatype) != types.end();
    };
    if (!find(operation_mode_.col_time, {TDOUBLE, TFLOAT}, time_)) return false;
    // One field is added per used column, in the same order, because read and write pair
    // fields_[i] with used_[i].
    for (const EventColumn& column : used_)
        if (!find(operation_mode_.*column.number, {TBYTE, TSHORT, TLONG}, fields_.emplace_back()))
            return false;
    rowLength_ = cfitsiostate::rowLength(table_);
    return true;
}

std::span<Event> EventTable::read(int firstRow, int* status) {
    firstRow_ = firstRow;
    // A row longer than the window still makes a block of one.
    const long long most = fields_.empty() ? rowsByColumns : std::max(windowSize / rowLength_, 1LL);
    // The last block is shorter: with 100 rows, a read from row 97 gives at most 4. Behind the end
    // the count is 0 or less and the block empty.
    const long long count = std::min<long long>(most, operation_mode_.event_rows - firstRow + 1LL);
    events_.assign(static_cast<std::size_t>(std::max(count, 0LL)), Event());
    if (events_.empty() || *status) return {};
    if (fields_.empty()) {
        readColumns(status);
        return *status ? std::span<Event>() : events_;
    }
    // The bytes stay after the read, so that write can change some cells and return the rows with
    // their other columns untouched.
    bytes_.resize(static_cast<std::size_t>(count * rowLength_));
    if (fits_read_tblbytes(table_, firstRow, 1, std::ssize(bytes_), bytes_.data(), status))
        return {};
    const unsigned char* bytes = bytes_.data();
    for (Event& event : events_) {
        event.time = loadTime(time_.type, bytes + time_.offset);
        for (std::size_t i = 0; i < used_.size(); ++i)
            event.row.*used_[i].member = loadWhole(fields_[i].type, bytes + fields_[i].offset);
        bytes += rowLength_;
    }
    return events_;
}

// count must not exceed the size of the block read last, whose first row is still in firstRow_.
void EventTable::write(int count, int* status) {
    if (count < 1) return;
    if (fields_.empty()) return writeColumns(count, status);
    unsigned char* bytes = bytes_.data();
    int overflow = 0;
    for (int event = 0; event < count; ++event, bytes += rowLength_)
        for (std::size_t i = 0; i < used_.size(); ++i)
            if (used_[i].isWritten)
                storeWhole(fields_[i].type, events_[event].row.*used_[i].member,
                           bytes + fields_[i].offset, &overflow);
    // What was converted before a failure is kept.
    int written = 0;
    // CFITSIO does nothing when it is given a failed status, hence one of its own. An earlier
    // failure of the caller's wins over one of writing, and that over an overflow.
    fits_write_tblbytes(table_, firstRow_, 1, count * rowLength_, bytes_.data(), &written);
    if (*status == 0) *status = written ? written : overflow;
}

// Goes through CFITSIO's columns whatever findFields found, and needs no read before it.
void EventTable::write(int row, const EventRow& event, int* status) const {
    for (const EventColumn& column : used_) {
        int value = event.*column.member;
        if (column.isWritten)
            fits_write_col_int(table_, operation_mode_.*column.number, row, 1, 1, &value, status);
    }
}

// An undefined value comes as it is stored.

void EventTable::readColumns(int* status) {
    // The values arrive column by column and are spread over the events through one buffer.
    const int count = static_cast<int>(events_.size());
    std::vector<double> times(events_.size());
    std::vector<int> values(events_.size());
    fits_read_col_dbl(table_, operation_mode_.col_time, firstRow_, 1, count, 0, times.data(),
                      nullptr, status);
    for (int i = 0; i < count; ++i) events_[i].time = times[i];
    for (const EventColumn& column : used_) {
        fits_read_col_int(table_, operation_mode_.*column.number, firstRow_, 1, count, 0,
                          values.data(), nullptr, status);
        for (int i = 0; i < count; ++i) events_[i].row.*column.member = values[i];
    }
}

void EventTable::writeColumns(int count, int* status) {
    std::vector<int> values(count);
    // Starts at 0 so that the block is written even if the caller's status already tells a
    // failure.
    int written = 0;
    for (const EventColumn& column : used_) {
        if (!column.isWritten) continue;
        for (int i = 0; i < count; ++i) values[i] = events_[i].row.*column.member;
        fits_write_col_int(table_, operation_mode_.*column.number, firstRow_, 1, count,
                           values.data(), &written);
    }
    if (*status == 0) *status = written;
}

namespace {

/// The rows of one kind of table, one at a time.
struct RecordReader {
    DetectorType detector;
    std::optional<EventTable> table{};
    std::span<Event> block{};
    std::size_t next = 0;

    // A flag of 0 starts anew at *row. Afterwards it is 1 with an event and -1 at the end or after
    // a failure. Since rows come from the block, a *row changed by the caller takes effect when
    // the next block is read.
    void read(int unit, int* flag, int* row, double* time, EventRow* event, int* status) {
        if (*flag == 0 || !table) {
            table.emplace(unit, detector);
            // The old block pointed into the table just replaced.
            block = {};
            next = 0;
        }
        if (next == block.size()) {
            block = table->read(*row, status);
            next = 0;
        }
        *flag = next < block.size() ? 1 : -1;
        // *row moves on only with an event: after row 5 was delivered it is 6, the place where the
        // next block would start.
        if (*flag < 0) return;
        *time = block[next].time;
        *event = block[next++].row;
        ++*row;
    }
};

}  // namespace
}  // namespace morquet

void kzh_record_(const int* unit, int* flag, int* row, double* time, EventRow* event, int* status) {
    // The reader lives on between calls and holds the current block. The CCDs have their own, so
    // both kinds can be read in turns.
    static morquet::RecordReader reader{morquet::gasImager};
    reader.read(*unit, flag, row, time, event, status);
}

void wqj_record_(const int* unit, int* flag, int* row, double* time, EventRow* event, int* status) {
    static morquet::RecordReader reader{morquet::ccdCamera};
    reader.read(*unit, flag, row, time, event, status);
}

// The time is taken but not stored.
void put_kzh_event_(const int* unit, const int* row, const double*, const EventRow* event,
                    int* status) {
    morquet::EventTable(*unit, morquet::gasImager).write(*row, *event, status);
}

void put_wqj_event_(const int* unit, const int* row, const double*, const EventRow* event,
                    int* status) {
    morquet::EventTable(*unit, morquet::ccdCamera).write(*row, *event, status);
}

/*
 * Opens a table of attitudes on a unit, hands out its records one by one, and builds the name of
 * an attitude file. open_asp_file_ leaves the row count and column numbers in aspect_, the time
 * span in aspect_time_ and the offsets in misalignment_. asp_record_ then reads through one static
 * AttitudeReader, which fills its buffer by what stands in aspect_. So a file must be opened
 * before its records are asked for, and opening another one changes what a running sequence reads.
 */
#include "attitudefile.h"

#include <algorithm>
#include <string>

#include "arithmetic/angles.h"
#include "libjyv/messages.h"
#include "stateblocks.h"
#include "unitfile.h"

using cfaces::fromPadded;
using morquet::AttitudeReader;
using morquet::AttitudeRecord;
using morquet::Failure;

namespace {

void readTimes(fitsfile* table, std::string& date) {
    const std::string message = "Cannot determine attitude MTIME0 or MTIME1";
    morquet::findKey(table, "DATE", date, message);
    double start = 0, stop = 0;
    morquet::requireKey(table, "MTIME0", start, message);
    morquet::requireKey(table, "MTIME1", stop, message);
    // Widens the span at both ends: 100 to 200 becomes about 99.9999 to 200.0001. The constant is
    // rounded to a float first, so it isn't exactly 0.0001.
    constexpr double margin = 1e-4F;
    aspect_time_ = {start - margin, stop + margin};
}

/// Files without GDETXOFF have none of the offsets.
void readOffsets(fitsfile* table) {
    const std::string message = "Error reading coordinate offsets";
    float offsets[4] = {};
    if (morquet::findKey(table, "GDETXOFF", offsets[0], message)) {
        morquet::requireKey(table, "GDETYOFF", offsets[1], message);
        morquet::requireKey(table, "SDETXOFF", offsets[2], message);
        morquet::requireKey(table, "SDETYOFF", offsets[3], message);
    }
    for (float& offset : offsets) offset = static_cast<float>(offset * angles::radiansPerArcmin);
    misalignment_.gas_off_x = offsets[0];
    misalignment_.gas_off_y = offsets[1];
    misalignment_.ccd_off_x = offsets[2];
    misalignment_.ccd_off_y = offsets[3];
}

int findQuaternions(fitsfile* table, const std::string& name) {
    // The caller's name has precedence. FITS columns count from 1, so 0 can mean that there is
    // none.
    for (const std::string& candidate : {name, std::string("QPARAM"), std::string("QPARM")})
        if (const int column = fitscalls::findColumn(table, candidate)) return column;
    throw Failure(COL_NOT_FOUND, "Error finding attitude TIME, Q, SENSOR column");
}

struct ColumnNames {
    std::string time, quaternion, sensor;
};

void openAttitudeFile(const std::string& name, int unit, const ColumnNames& columns,
                      std::string& date) {
    morquet::UnitFile file(unit, name, READONLY, "Unable to open attitude file");
    // A FITS primary header can't hold a table, so extension 0 is turned down before the move.
    if (file.extension() == 0) throw Failure(1, " primary extension not supported");
    aspect_.att_rows = file.moveToTable(file.extension(), "Error moving to attitude file extention",
                                        "File extension type not supported");
    readTimes(file, date);
    readOffsets(file);
    const std::string message = "Error finding attitude TIME, Q, SENSOR column";
    aspect_.att_col_time = morquet::requireColumn(file, columns.time, message);
    aspect_.att_col_quat = findQuaternions(file, columns.quaternion);
    aspect_.att_col_sensor = morquet::requireColumn(file, columns.sensor, message);
    file.keepOpen();
}

}  // namespace

// Equal place_ and count_ drop what was buffered and make the following next read from the table.
void AttitudeReader::start(int unit, int row) {
    unit_ = unit;
    row_ = row;
    place_ = count_ = 0;
}

bool AttitudeReader::refill(int* status) {
    place_ = 0;
    // With 100 rows in the table, row 97 leaves 4 records to fetch and row 101 none. Where refill
    // fails, count_ becomes 0 like place_, so that next can't give out stale records.
    count_ = std::min(most, aspect_.att_rows - row_ + 1);
    if (row_ < 1 || count_ < 1) return count_ = 0, false;
    fitsfile* table = CUnit2FITS(unit_);
    const auto times =
        fitscalls::readCells<double>(table, aspect_.att_col_time, row_, count_, 0, status);
    for (int i = 0; i < count_; ++i) {
        const auto quaternion =
            fitscalls::readCell<double>(table, aspect_.att_col_quat, row_ + i, 4, 0, status);
        const auto sensor =
            fitscalls::readCell<int>(table, aspect_.att_col_sensor, row_ + i, 3, 0, status);
        if (*status) return count_ = 0, false;
        records_[i].time = times[i];
        std::ranges::copy(quaternion, records_[i].quaternion);
        const auto word = [&](int k) { return static_cast<unsigned>(sensor[k]); };
        // The first number takes the lowest bits: 1, 2 and 3 give 1 + 512 + 196608 = 197121.
        records_[i].sensor = static_cast<int>(word(0) + (word(1) << 8) + (word(2) << 16));
    }
    return true;
}

// row_ is the table row of records_[place_], so both advance together, and refill can go on from
// row_ when the buffer is used up.
bool AttitudeReader::next(AttitudeRecord& record, int* status) {
    if (place_ == count_ && !refill(status)) return false;
    record = records_[place_++];
    ++row_;
    return true;
}

void open_asp_file_(const char* file, const int* unit, char* date, const char* timeColumn,
                    const char* quaternionColumn, const char* sensorColumn, int* status,
                    int fileLength, int dateLength, int timeLength, int quaternionLength,
                    int sensorLength) {
    if (*status) return jyv::error("Unable to open attitude file");
    std::string dateFound = "NOT AVAILABLE";
    const ColumnNames columns{fromPadded(timeColumn, timeLength),
                              fromPadded(quaternionColumn, quaternionLength),
                              fromPadded(sensorColumn, sensorLength)};
    cfaces::guarded(
        status, [&] { openAttitudeFile(fromPadded(file, fileLength), *unit, columns, dateFound); },
        [](const std::exception& error) { jyv::error(error.what()); });
    cfaces::toPadded(dateFound, date, dateLength);
}

void asp_record_(const int* unit, int* first, int* row, double* time, double* quaternion,
                 int* sensor, int* status) {
    // One reader serves all callers, so two tables can't be read in turns. unit and row are taken
    // over only when first is 0. first becomes -1 at the end as well as after a failure; status
    // tells the two apart.
    static AttitudeReader reader;
    if (*first == 0) reader.start(*unit, *row);
    AttitudeRecord record;
    if (!reader.next(record, status)) {
        *first = -1;
        return;
    }
    *first = 1;
    *row = reader.row();
    *time = record.time;
    std::copy_n(record.quaternion, 4, quaternion);
    *sensor = record.sensor;
}

void make_att_name_(char* name, const char* prefix, char* frame, int nameLength, int prefixLength,
                    int frameLength) {
    if (frameLength > 1) frame[1] = 'a';
    const int copied = std::min(nameLength, prefixLength);
    std::copy_n(prefix, std::max(copied, 0), name);
    const int used = static_cast<int>(fromPadded(name, copied).size());
    constexpr int longestFrame = 18;
    // Behind a prefix, at most 18 characters of the frame's name follow, and the last two places
    // of name aren't written: with nameLength 30, a prefix of 15 and a long frame it is 13.
    // Without a prefix only the two lengths limit it.
    const int room = used > 0 ? std::min({longestFrame, frameLength, nameLength - used - 2})
                              : std::min(nameLength, frameLength);
    std::copy_n(frame, std::max(room, 0), name + used);
}

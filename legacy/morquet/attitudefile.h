/// Attitude files: tables with a time, a quaternion and three numbers of the sensor in each row.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Leaves the file open on the unit, and tells of it in aspect_, aspect_time_ and the offsets of
/// misalignment_. The file may name an extension; the quaternions' column may also be QPARAM or
/// QPARM. date becomes "NOT AVAILABLE" where the file has none.
void open_asp_file_(const char* file, const int* unit, char* date, const char* timeColumn,
                    const char* quaternionColumn, const char* sensorColumn, int* status,
                    int fileLength, int dateLength, int timeLength, int quaternionLength,
                    int sensorLength);

/// Gives the records one after the other. A caller begins with first = 0 and the row to start at;
/// row then counts on, and first becomes -1 behind the last one.
void asp_record_(const int* unit, int* first, int* row, double* time, double* quaternion,
                 int* sensor, int* status);

/// The name of the attitude file that belongs to a frame file, behind the folder in prefix. Also
/// changes the frame file's name.
void make_att_name_(char* name, const char* prefix, char* frame, int nameLength, int prefixLength,
                    int frameLength);
}
#pragma GCC visibility pop

namespace morquet {

struct AttitudeRecord {
    double time = 0, quaternion[4] = {};
    int sensor = 0;
};

/// Reads the table that open_asp_file_ opened, many rows at a time.
class AttitudeReader {
public:
    void start(int unit, int row);
    /// False, with the record as it was, at the end of the table or after a failure.
    bool next(AttitudeRecord& record, int* status);
    /// The row of the next record.
    int row() const { return row_; }

private:
    static constexpr int most = 96;

    bool refill(int* status);

    int unit_ = 0, row_ = 1, place_ = 0, count_ = 0;
    AttitudeRecord records_[most];
};

}  // namespace morquet

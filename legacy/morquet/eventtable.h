/// The rows of an event table, read and written in blocks.
#pragma once

#include <fitsio.h>

#include <span>
#include <vector>

#include "linearization.h"
#include "stateblocks.h"

namespace morquet {

struct Event {
    double time = 0;
    EventRow row{};
};

/// A column of whole numbers. Its number stands in operation_mode_.
struct EventColumn {
    int EventRow::* member;
    int OperationModeBlock::* number;
    bool isWritten;
};

/// Binary tables are moved in whole rows, which is 25 times as fast as by CFITSIO's columns. Those
/// with other types than usual, and ASCII tables, still take that way.
class EventTable {
public:
    EventTable(int unit, DetectorType detector);

    /// Reads a block from that row on; it is empty behind the last one and after a failure.
    std::span<Event> read(int firstRow, int* status);
    /// Writes the first events of the block back.
    void write(int count, int* status);
    /// Writes the cells of a single row.
    void write(int row, const EventRow& event, int* status) const;

private:
    struct Field {
        int type;
        long long offset;
    };

    bool findFields();
    void readColumns(int* status);
    void writeColumns(int count, int* status);

    fitsfile* table_;
    std::vector<EventColumn> used_;
    Field time_{};
    std::vector<Field> fields_;  ///< of the used columns; empty where CFITSIO moves them
    long long rowLength_ = 0;
    int firstRow_ = 1;
    std::vector<unsigned char> bytes_;
    std::vector<Event> events_;
};

}  // namespace morquet

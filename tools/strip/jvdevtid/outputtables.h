/// The tables that the tool writes.
#pragma once

#include <string>

#include "jvdwkzevtid.h"
#include "layerhits.h"

namespace jvdevtidlib {

// Both create a file whose table has the header of input's current one.
void createOutputFile(qorfits::FilePtr input, const std::string& name, qorfits::FilePtr& output);
void createCalibrationFile(qorfits::FilePtr input, const std::string& name,
                           qorfits::FilePtr& output);

/// A row for each occurrence. The objects whose values it writes must outlive it.
class EventTable {
public:
    EventTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row, OccurrenceResult& result);
    void write();

private:
    qorfits::FilePtr file_;
    qorfits::Router router_;
};

/// Two rows for each layer with signals, one a side.
class CalibrationTable {
public:
    CalibrationTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row);
    void write(const OccurrenceResult& result, const Layers& layers);

private:
    void writeSide(int side, int rawx, int rawy);

    qorfits::FilePtr file_;
    qorfits::Router router_;
    OccurrenceResult side_;
};

}  // namespace jvdevtidlib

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
    CalibrationTable(qorfits::FilePtr file, jvdwkzevtid::SFFRowData& row, OccurrenceResult& result);
    void write(const Layers& layers);

private:
    void writeSide(int side);

    qorfits::FilePtr file_;
    qorfits::Router router_;
    const OccurrenceResult& result_;
    int layer_ = 0, side_ = 0, rawx_ = 0, rawy_ = 0, pi_ = 0;
    double energy_ = 0;
    char piNull_ = 0;
};

}  // namespace jvdevtidlib

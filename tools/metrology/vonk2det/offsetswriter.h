#pragma once

#include "camerastream.h"
#include "displacements.h"
#include "matching.h"

namespace vonk2det {

/// Computes the rows of the offsets table and writes them.
class OffsetsWriter {
public:
    /// bench must outlive this.
    OffsetsWriter(const Bench& bench, int flipfactor, qorfits::FilePtr output);

    /// One row from the streams' next rows. Those that it uses are released. The number of the
    /// loop's iteration is for messages.
    void write(CameraStream& vonk1, CameraStream& vonk2, long long iteration);
    void logCounts() const;
    void writeTimes() const;  ///< of the first and last row, into the header

private:
    void finishComputed();
    void logOutputRow(long long iteration, bool isNull) const;

    const Bench& bench_;
    const int flipfactor_;
    qorfits::FilePtr output_;
    VONKOffsetsDataRow row_;
    qorfits::Router router_;
    Turn twist_;
    Jumps jumps_;
    double firstTime_ = nullReal;
    long long nullRows_ = 0, computedRows_ = 0;
};

}  // namespace vonk2det

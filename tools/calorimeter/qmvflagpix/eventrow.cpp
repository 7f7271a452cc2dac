/*
 * Binds the common columns to the fields of an event row and decides from them which events can be
 * judged. The fields are bound by address, so the row must stay in place while columns are in use.
 */
#include "eventrow.h"

#include "libqorlog_1.0/report.h"

namespace qmvflagpix {
namespace {

constexpr int longestRise = 127, lastGrade = 4, missingPixel = 16;

}  // namespace

void EventRow::connect(qorfits::Router& columns, bool checkRiseTime) {
    columns.connectScalar(qorfits::readOnly, "TIME", time, &timeNull);
    columns.connectScalar(qorfits::readOnly, "PIXEL", pixel, &pixelNull);
    // A null becomes 128 and fails the test for 127. Without the check riseTime stays 0 and
    // passes.
    if (checkRiseTime)
        columns.connectScalar(qorfits::readOnly, "RISE_TIME", riseTime,
                              qorfits::ifNull(longestRise + 1));
    // Passed as the width wanted and compared afterwards with the width found.
    long long width = qorqmv::statusBits;
    columns.connectBit(qorfits::readWrite, "STATUS", status, width);
    if (width != qorqmv::statusBits)
        qorlog::fail("STATUS column should have 16 bits, not " + std::to_string(width));
    procStatus.connect(columns, qorfits::readWrite);
}

void EventRow::connectType(qorfits::Router& columns) {
    columns.connectScalar(qorfits::readOnly, "ITYPE", type, qorfits::ifNull(qorqmv::rejected));
}

bool EventRow::isUsable() const {
    return procStatus.isGood() && !timeNull && riseTime <= longestRise;
}

bool EventRow::isGraded() const { return type <= lastGrade && isUsable() && !pixelNull; }

bool EventRow::markMissingPixel() {
    if (pixelNull) procStatus.bits[missingPixel] = 1;
    return pixelNull;
}

}  // namespace qmvflagpix

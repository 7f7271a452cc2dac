#pragma once

#include <memory>
#include <string>
#include <vector>

#include "keywordcheck/keywordcheck.h"
#include "libqormission/vonkio.h"
#include "qorfits.h"

namespace vonk2det {

/// One camera's rows, one after the other.
class CameraStream {
public:
    /// file may be null, for a camera that isn't used.
    CameraStream(std::string name, qorfits::FilePtr file);

    /// Reads the next row if the last one has been released. False once there is none. The number
    /// of the loop's iteration is for messages.
    bool fetch(long long iteration);
    /// The row that was read; null at the end.
    const qormission::vonkio::UnitDataRow* row() const { return isHeld_ ? &row_ : nullptr; }
    /// Throws when the row is earlier than one before. A wrong time would part all pairs behind it.
    void requireOrder() {
        if (isHeld_ && isUsable_) order_.check(row_.TIME);
    }
    /// Releases a row that must not be used. Returns whether it did.
    bool reject();
    void release() { isHeld_ = false; }

    long long rowsRead() const { return rowsRead_; }
    void logCounts() const;
    void logHeldRow() const;  ///< in debug mode

private:
    void count(long long iteration);

    std::string name_;
    qorfits::FilePtr file_;
    keywordcheck::TimeOrder order_;
    qormission::vonkio::UnitDataRow row_;
    std::unique_ptr<qorfits::Router> router_;
    std::vector<bool> isStray_;  ///< by row, from 0; these count as unusable
    bool isHeld_ = false, isUsable_ = false, hasBegun_ = false;
    long long rowsRead_ = 0, badStatus_ = 0, nullTime_ = 0;
};

}  // namespace vonk2det

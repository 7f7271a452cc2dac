/// What the tool writes: the clock table and the intervals in which the clock was synchronised.
#pragma once

#include <string>

#include "clockpoint.h"
#include "qorfits.h"

namespace qormktim {

/// Adds an empty clock table, which becomes the current one.
void createTIMTable(qorfits::FilePtr file, const std::string& extension,
                    const std::string& smuUnit);
void createGTIFile(const std::string& name, qorfits::FilePtr& file);

/// Appends rows to a table that createTIMTable made.
class TimRows {
public:
    explicit TimRows(qorfits::FilePtr table);

    /// The counter is brought back into its range.
    void write(double time, double counter, const CharVector& status);
    bool empty() const { return count_ == 0; }
    /// Of the rows that aren't passed over.
    double firstTime() const { return firstTime_; }
    double lastTime() const { return lastTime_; }

private:
    const qorfits::FilePtr table_;
    qorfits::Router row_;
    double time_ = 0, counter_ = 0, firstTime_ = 0, lastTime_ = 0;
    CharVector status_{};
    long long count_ = 0;
};

/// Appends rows to a table that createGTIFile made.
class GtiRows {
public:
    explicit GtiRows(qorfits::FilePtr table);
    void write(double start, double stop);

private:
    const qorfits::FilePtr table_;
    qorfits::Router row_;
    double start_ = 0, stop_ = 0;
};

}  // namespace qormktim

#pragma once

#include <optional>

namespace zhvdrift {

/// A factor for the gain, and the times for which it stands.
struct DriftRow {
    double start, stop, factor;
};

/// Follows the drift of the gain with the energies of a calibration line. A group of events gives
/// the factor that brings their mean to where the line belongs.
class DriftHistory {
public:
    /// Energies outside the limits don't belong to the line. A group size below 1 never fills one.
    struct Line {
        double lowest, highest, mean;
        int groupSize;
    };
    DriftHistory(const Line& line, double factor) : line_(line), factor_(factor) {}

    /// The history spans the times of all events, whatever pixel they are from. A time of 0 is
    /// none.
    void see(double time) {
        if (first_ == 0 || first_ > time) first_ = time;
        if (last_ == 0 || last_ < time) last_ = time;
    }
    double start() const { return first_; }

    /// False for an energy that doesn't count; it is one before the factor.
    bool add(double energy) {
        const double corrected = energy * factor_;
        if (corrected < line_.lowest || corrected > line_.highest) return false;
        ++count_;
        sum_ += corrected;
        return true;
    }
    /// The row that ends with the event added last, if it has filled its group.
    std::optional<DriftRow> finishGroup(double time) {
        if (line_.groupSize < 1 || count_ < line_.groupSize) return std::nullopt;
        if (sum_ != 0) factor_ *= count_ * line_.mean / sum_;
        count_ = 0;
        sum_ = 0;
        return rowUntil(time);
    }
    /// The row for the time behind the last group.
    std::optional<DriftRow> finish() {
        if (last_ <= start_) return std::nullopt;
        return rowUntil(last_);
    }

private:
    DriftRow rowUntil(double time) {
        const DriftRow row{start_, time, factor_};
        start_ = time;
        return row;
    }

    Line line_;
    double factor_, sum_ = 0;
    int count_ = 0;
    double start_ = 0, first_ = 0, last_ = 0;
};

}  // namespace zhvdrift

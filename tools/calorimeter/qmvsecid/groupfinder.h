#pragma once

#include <array>
#include <functional>
#include <vector>

#include "qorqmv.h"

namespace qmvsecid {

/// Ties each secondary event to the primary event that it follows on its pixel. A group is a
/// primary of medium or low resolution with the secondaries behind it, each within a time window of
/// the one before. A primary of high resolution is a group of its own.
class GroupFinder {
public:
    /// The number of an event's group is the row of its primary. A secondary without a group gets
    /// that of the latest group, negative; before the first group, that of its pixel's first event;
    /// and 0 if the pixel has no primary at all.
    /// The sequence has a digit for each of the group's members, its grade + 1, and is 999 for more
    /// than nine of them. 0 stands for none.
    using Writer = std::function<void(long long row, long long group, int sequence)>;

    /// Times in s. A primary is expected to come no less than primaryTime after a group.
    GroupFinder(double primaryTime, double window, Writer write)
        : primaryTime_(primaryTime), window_(window), write_(std::move(write)) {}

    /// Takes the good events in the order of time. Writes them once their group is known.
    void add(long long row, double time, int pixel, int grade);
    /// Writes the last groups.
    void finish();
    void logCounts() const;

private:
    struct Pixel {
        std::vector<long long> members;  ///< rows of the open group
        int sequence = 0;
        double lastTime = 0;
        long long latestGroup = 0;
        std::vector<long long> early;  ///< rows before the first group
    };
    void addPrimary(long long row, double time, int grade, Pixel& pixel);
    void addSecondary(long long row, double time, int grade, Pixel& pixel);
    void close(Pixel& pixel);

    double primaryTime_, window_;
    Writer write_;
    std::array<Pixel, qorqmv::pixelCount> pixels_;
    long long primaries_ = 0, assigned_ = 0, orphans_ = 0;
};

}  // namespace qmvsecid

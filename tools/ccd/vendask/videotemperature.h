/// The temperature of the video electronics, from housekeeping.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

namespace vendasklib {

/// The housekeeping rows that have a time. Times never fall.
struct HKData {
    std::vector<double> m_time;
    std::array<std::vector<double>, 4> m_vt;  ///< by CCD_ID
    /// The later of the two rows around the previous event, where the next search starts.
    size_t m_searchIndex = 1;
};

enum class VTStatus { good, outOfRange, missing };

struct VideoTemperature {
    VTStatus status = VTStatus::missing;
    double vt = 0;
};

/// Interpolates between the last row up to the event's time and the first one after it, which may
/// lie at most maxGap seconds apart. Takes constant time for events in time order.
VideoTemperature searchVT(double time, int ccdId, double maxGap, double vtMin, double vtMax,
                          HKData& hk);

}  // namespace vendasklib

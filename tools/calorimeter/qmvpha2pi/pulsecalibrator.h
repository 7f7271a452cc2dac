#pragma once

#include <vector>

#include "drifttemperatures.h"
#include "parameters.h"
#include "qorqmv.h"
#include "scalefactors.h"

namespace qorqmv {

/// What energies are computed with.
struct Calibration {
    engain::AllEnergyGainData gain;
    int upiTemperature = 1;  ///< gain temperature of UPI, from 1
    TempDataAllPixels drift;
    EPIScaleFactors scales;
    long long lowestChannel = 0, highestChannel = 0;
};

template <typename T>
struct Nullable {
    T value = 0;
    char null = 0;
};

struct Pulse {
    bool isGood = true;  ///< by its PROC_STATUS
    Nullable<double> time;
    int pixel = 0, grade = 0;
    Nullable<long long> pha;
    Nullable<long long> secondaryPha = {};  ///< only where it has a column of its own
};

struct Energies {
    Nullable<double> upi, epi, secondary;  ///< eV
    Nullable<long long> channel;           ///< of the secondary energy
    Nullable<double> temperature;          ///< K
};

/// How far an event got.
enum class Outcome {
    badStatus,
    noDrift,
    nullTime,
    nullPha,
    driftGap,
    nullSecondary,
    complete,  ///< as far as asked for
};
inline constexpr int outcomes = 7;

class PulseCalibrator {
public:
    struct ChannelCounts {
        long long baselineOutside = 0, belowRange = 0, aboveRange = 0;
    };

    /// Both arguments must outlive the object.
    PulseCalibrator(const Par& par, const Calibration& calibration);
    /// What can't be computed becomes null.
    Outcome calibrate(const Pulse& pulse, Energies& energies);
    /// The pixel whose temperature an event's pixel has.
    int driftPixel(int pixel) const;
    const ChannelCounts& channelCounts() const { return channelCounts_; }

private:
    bool hasDrift(int pixel) const;
    /// Fills all but upi. offset is that of the pulse heights.
    Outcome followDrift(const Pulse& pulse, double offset, Energies& energies);
    Nullable<long long> channelOf(double energy, int grade);

    const Par& par_;
    const Calibration& calibration_;
    const engain::EnergyGainData& upiGain_;
    bool calibrationPixelServesAll_;
    std::vector<TemperatureSearch> temperatures_;
    ChannelCounts channelCounts_;
};

}  // namespace qorqmv

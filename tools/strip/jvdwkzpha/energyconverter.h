/// The energies of an occurrence's signals: pulse heights less the common mode of their ASIC,
/// through the gain function of their channel.
#pragma once

#include "jvdwkzevtid.h"
#include "libqormission/spline.h"

namespace jvdwkzphalib {

/// Each by readout.
struct Calibration {
    qormission::spline::SplineSetMap gain;
    qormission::spline::SplineSetMap altgain;  ///< WKZ: for ASICs that didn't trigger
    jvdwkzevtid::badpix::ActiveChanTable activechan;
};

struct Counts {
    long long skipped = 0, good = 0, bad = 0;  ///< rows
    // Signals
    long long unusable = 0, outOfRange = 0, negative = 0, outOfDomain = 0;
    long long lengthCheck = 0, alternativeGain = 0, ordinaryGain = 0;
};

/// The bits of STATUS. Each says that it holds for one of the row's signals.
enum StatusBit {
    unusable = 0,     ///< its channel is bad
    outOfRange = 1,   ///< PHA isn't from 0 to 1023
    negative = 2,     ///< PHA is below the common mode
    outOfDomain = 3,  ///< its gain function isn't defined there
    lengthCheck = 5,  ///< WKZ: the occurrence has FLAG_LCHK, or PHA is 1022 or 1023
    alternativeGain = 6
};

class EnergyConverter {
public:
    /// calibration and row must outlive the converter.
    EnergyConverter(const Calibration& calibration, bool randomize, jvdwkzevtid::SFFRowData& row);

    /// Sets STATUS, EPI and PHA_NSUB of the row as it has been read. number is for messages.
    void convert(long long number);

    const Counts& counts() const { return counts_; }
    jvdwkzevtid::List<short> m_pha_nsub;  ///< the column PHA_NSUB

private:
    void convertSignals(long long number);
    void convertSignal(long long signal, long long commonMode, bool isAlternative);
    bool hasAlternativeGain(long long asic) const;
    void flag(StatusBit bit, long long& count);
    void checkLength(long long number, long long length);

    const Calibration& calibration_;
    const bool randomize_;
    jvdwkzevtid::SFFRowData& row_;
    bool isGood_ = true;
    Counts counts_;
};

}  // namespace jvdwkzphalib

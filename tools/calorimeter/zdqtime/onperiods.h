/// When an LED of the calibration source shone, followed through the rows of the housekeeping
/// table. All times are in seconds; NaN is a missing time.
#pragma once

#include <optional>
#include <vector>

namespace zdqtime {

/// More than switches and the reports of them lie apart.
constexpr double reportDelay = 60;

struct PulseSettings {
    double length = 0, spacing = 0;
};

/// Equal intervals at equal distances.
struct PulseTrain {
    double start = 0, length = 0, spacing = 0;
    long long count = 0;
};

/// From switching an LED on to switching it off.
struct OnPeriod {
    double start = 0, stop = 0;
    PulseSettings settings;
    PulseTrain pulses;  ///< with their afterglow
};

/// What the times of a period are changed by.
struct Corrections {
    double offset = 0;     ///< added to all
    double afterglow = 0;  ///< added to the length of a pulse
};

/// One interval takes the place of the pulses when the afterglow fills the time between them, or
/// when no spacing tells them apart.
bool pulsesMerge(double spacing, double afterglow);
OnPeriod periodBetween(double on, double off, PulseSettings settings, Corrections corrections);
/// For an LED that already shone when the table began. The phase of its pulses is known from their
/// end only, so they are counted back to the first one before on.
OnPeriod periodBefore(double off, double on, PulseSettings settings, Corrections corrections);

/// A housekeeping row's values of one LED.
struct LedRow {
    bool wentOn = false, wentOff = false;  ///< since the row before
    double on = 0, off = 0;                ///< when it last did
    PulseSettings settings;
};

class LedHistory {
public:
    /// led is its number, for messages.
    LedHistory(int led, double tableStart, double tableStop, Corrections corrections)
        : led_(led),
          tableStart_(tableStart),
          tableStop_(tableStop),
          lastOn_(tableStart),
          corrections_(corrections) {}

    /// For an LED that shines when the table begins, with its last pulse before.
    void beginLit(double pulse, PulseSettings settings) { pending_ = {pulse, settings}; }
    /// The last row ends a period that is still open. Others without both times tell nothing.
    /// Throws where a period reaches out of the table.
    void follow(const LedRow& row, long long rowNumber, bool isLast);
    const std::vector<OnPeriod>& periods() const { return periods_; }
    void logCounts() const;

private:
    struct Pending {
        double on;
        PulseSettings settings;
    };

    void switchOn(const LedRow& row, long long rowNumber);
    void switchOff(const LedRow& row, long long rowNumber, bool isLast);
    void requireWithinTable(double on, double off, long long rowNumber) const;
    void add(const OnPeriod& period, bool startIsKnown);

    int led_;
    double tableStart_, tableStop_, lastOn_;
    Corrections corrections_;
    std::optional<Pending> pending_;
    std::vector<OnPeriod> periods_;
    long long starts_ = 0, stops_ = 0, startDoubles_ = 0, stopDoubles_ = 0, pulses_ = 0;
};

}  // namespace zdqtime

/*
 * Turns the switch counters of the housekeeping rows into times and tells the history of each LED
 * what changed. followSwitches first has the time and counter columns read whole, because some
 * damage shows only against neighbouring rows, and then goes through the table once. In each row
 * the counters are looked up in the clock table or, without calctime, the times are read from the
 * file. The row is then compared with the latest usable one, the state that carries over, so
 * damaged rows in between leave no trace in it. With calctime the times are also written back to
 * the housekeeping.
 */
#include "housekeeping.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <optional>

#include "fitscalls/fitscalls.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/clocktable.h"
#include "qormission.h"
#include "timedrows/strays.h"

using qorlog::logInfo;
using qorlog::logRow;

namespace zdqtime {
namespace {

// A raw length of 8 is 1 ms, a raw spacing of 32 half a second.
constexpr double pulseLengthUnit = 0.000125, pulseSpacingUnit = 1. / 64;  // s

struct Led {
    // Negative stands for null, as readCounters sets it.
    long long onCounter = 0, offCounter = 0;
    double on = 0, off = 0;  // s; NaN is null
    long long pulseLength = 0, pulseSpacing = 0;
};

using Leds = std::array<Led, ledCount>;

struct Row {
    double sampleTime = 0;
    double time = 0;  ///< by which switches are told from damaged counters
    qormission::ProcStatus procStatus;
    Leds leds;
};

// Binds the columns to this row object, which is refilled in place and so must outlive the Router.
// The counters are left out because AllRows supplies them after repair. A null spacing becomes 0,
// which isLit takes as not pulsing.
void connect(qorfits::Router& columns, const Par& par, Row& row) {
    columns.connectScalar(qorfits::readOnly, par.stimecol, row.sampleTime);
    row.procStatus.connect(columns, qorfits::readOnly);
    const auto timeMode = par.calctime ? qorfits::writeOnly : qorfits::readOnly;
    for (int i = 0; i < ledCount; ++i) {
        Led& led = row.leds[i];
        const auto connectLed = [&](int mode, const std::string& column, auto& value,
                                    const qorfits::NullMark& null = {}) {
            columns.connectScalar(mode, formColName(column, i + 1), value, null);
        };
        connectLed(qorfits::readOnly, par.plslencol, led.pulseLength, qorfits::ifNull(0));
        connectLed(qorfits::readOnly, par.plsspccol, led.pulseSpacing, qorfits::ifNull(0));
        connectLed(timeMode, par.timeoncol, led.on);
        connectLed(timeMode, par.timeoffcol, led.off);
    }
}

// The status is tested first, so rows already marked bad aren't logged. Null counters arrive here
// as -1 and are caught by the test for negative ones.
bool isUsable(const Row& row, long long number) {
    if (!row.procStatus.isGood()) return false;
    if (std::ranges::any_of(
            row.leds, [](const Led& led) { return led.onCounter < 0 || led.offCounter < 0; })) {
        logInfo(2) << "Row " << number << ": skipping row with negative TI on/off" << std::endl;
        return false;
    }
    // Without it nothing tells which round of the counter is meant.
    return !std::isnan(row.sampleTime);
}

/// A counter of all rows. It never comes back to a value that it had: where the rows around one
/// agree, that one is damaged, and gets theirs.
std::vector<long long> readCounters(qorfits::FilePtr housekeeping, const std::string& column) {
    // Counters of 500, 730, 500 become 500, 500, 500. A null stays -1 even between equal
    // neighbours, so its row is still skipped. The first and last rows have only one neighbour and
    // are left as they are.
    auto counters = qorfits::readColumn<long long>(housekeeping, column, qorfits::ifNull(-1));
    for (size_t i = 1; i + 1 < counters.size(); ++i)
        if (std::min(counters[i], counters[i - 1]) >= 0 && counters[i - 1] == counters[i + 1])
            counters[i] = counters[i - 1];
    return counters;
}

/// The rough times serve only where qortime hasn't run: they may be minutes off.
std::vector<double> readTimes(const Par& par, qorfits::FilePtr housekeeping) {
    // A TIME column that holds nothing but nulls counts as absent, and the rough times are used
    // instead.
    if (qorfits::haveColumn(housekeeping, "TIME")) {
        auto times = qorfits::readColumn<double>(housekeeping, "TIME");
        const double seconds =
            fitscalls::columnFactor(qorfits::cfitsioForKeywords(housekeeping), "TIME", "s");
        for (double& time : times) time *= seconds;
        if (!std::ranges::all_of(times, [](double time) { return std::isnan(time); })) return times;
    }
    return qorfits::readColumn<double>(housekeeping, par.stimecol);
}

/// What tells damaged rows only together with others.
class AllRows {
public:
    AllRows(const Par& par, qorfits::FilePtr housekeeping)
        : times_(readTimes(par, housekeeping)),
          isStray_(timedrows::findStrays(times_, par.infile)) {
        for (int i = 0; i < ledCount; ++i) {
            onCounters_[i] = readCounters(housekeeping, formColName(par.tioncol, i + 1));
            offCounters_[i] = readCounters(housekeeping, formColName(par.tioffcol, i + 1));
        }
    }

    // Row numbers start at 1, the vectors at 0.
    bool isStray(long long number) const { return isStray_[number - 1]; }
    void fill(long long number, Row& row) const {
        row.time = times_[number - 1];
        for (int i = 0; i < ledCount; ++i) {
            row.leds[i].onCounter = onCounters_[i][number - 1];
            row.leds[i].offCounter = offCounters_[i][number - 1];
        }
    }

private:
    // Must stay declared before isStray_, whose initializer reads it: members are initialized in
    // the order of their declaration.
    std::vector<double> times_;
    std::vector<bool> isStray_;
    std::array<std::vector<long long>, ledCount> onCounters_, offCounters_;
};

PulseSettings settingsOf(const Led& led) {
    return {led.pulseLength * pulseLengthUnit, led.pulseSpacing * pulseSpacingUnit};
}

/// Whether the latest switch was that on. The counters wrap.
bool isLit(const Led& led) {
    // Narrowing the difference to 32 bits gives the right sign across a wrap: on at 5 and off at
    // 4294967290 differ by 11, so the LED is lit. Equal counters count as not lit.
    return static_cast<int32_t>(led.onCounter - led.offCounter) > 0 && led.pulseSpacing > 0;
}

/// Turns the counters of switches into times.
class SwitchClock {
public:
    SwitchClock(const Par& par, Clock& clock) : clock_(clock), interpolation_(par.interp) {}

    /// Tells the histories of the LEDs that shone when the table began.
    void beginLit(const Leds& leds, double tableStart, std::vector<LedHistory>& histories) const {
        // A spacing above 0 is ensured by isLit, and lastPulse needs it for its remainder.
        for (size_t i = 0; i < histories.size(); ++i)
            if (isLit(leds[i]))
                histories[i].beginLit(lastPulse(leds[i], tableStart), settingsOf(leds[i]));
    }

    /// Only a changed counter is looked up.
    void setTimes(Row& row, const Leds& previous, long long rowNumber) {
        // An unchanged counter keeps the time of the row before, even if that is NaN because its
        // lookup failed. In the first usable row previous holds the same counters, so all times
        // become the table's start.
        for (int i = 0; i < ledCount; ++i) {
            Led& led = row.leds[i];
            const Led& before = previous[i];
            led.on = led.onCounter == before.onCounter
                         ? before.on
                         : timeOf(led.onCounter, row.sampleTime, {rowNumber, i + 1, true});
            led.off = led.offCounter == before.offCounter
                          ? before.off
                          : timeOf(led.offCounter, row.sampleTime, {rowNumber, i + 1, false});
        }
    }

private:
    struct Switch {
        long long row;
        int led;
        bool on;
    };

    /// Pulses go by the moment of switching on. One after the table's start is the first.
    double lastPulse(const Led& led, double tableStart) const {
        // Counter ticks from switching on to the table's start. With 100 ticks and a spacing of 32
        // the remainder is 4, so the last pulse came 4/64 s before the start. At -10 ticks the LED
        // was switched on 10/64 s after it, and that moment is taken.
        const double on = static_cast<uint32_t>(led.onCounter),
                     ticks = missiontimes::bringNear(readingAt(tableStart), on) - on;
        return tableStart -
               (ticks > 0 ? std::fmod(ticks, led.pulseSpacing) : ticks) * pulseSpacingUnit;
    }

    // The reverse of timeOf: the delay added there is taken off here before the table is searched.
    // The interpolation is told the counter's round, so it can bridge a wrap between two entries.
    double readingAt(double time) const {
        std::vector<double>&times = clock_.table.time, &readings = clock_.table.l32ti;
        bool isOutside = false;
        const auto row = qormath::search_sawX2Y(time - clock_.delay, times.data(), readings.data(),
                                                times.size(), isOutside, qormath::TWOPOINT, 0);
        return qormath::interpolate_sawX2Y(time - clock_.delay, missiontimes::counterRound,
                                           times.data(), readings.data(), times.size(),
                                           qormath::TWOPOINT, row);
    }

    // Gives NaN both for a reading that the clock table doesn't contain and for one beside a bad
    // clock row. An extrapolated time is logged but still used.
    double timeOf(long long counter, double sampleTime, Switch which) {
        const double reading = static_cast<uint32_t>(counter);
        missiontimes::ClockInterval found{};
        try {
            found = missiontimes::findReading(clock_.table, sampleTime, reading,
                                              missiontimes::highestCounter, hint_);
        } catch (const std::runtime_error&) {
            return NAN;  // a damaged counter, which the clock never showed
        }
        if (found.extrapolated)
            logInfo(2) << " *** Extrapolating to get TI_LED" << which.led
                       << (which.on ? "_ON" : "_OFF") << " for row " << which.row << std::endl;
        if (!found.usable) {
            logRow() << " row " << which.row << ", led " << which.led
                     << ": adjacent to bad TIM row; setting " << (which.on ? "START" : "STOP")
                     << " TIME=NULL\n";
            return NAN;
        }
        return missiontimes::timeOfReading(clock_.table, found.row, reading, interpolation_) +
               clock_.delay;
    }

    Clock& clock_;
    int interpolation_;
    // Kept from one lookup to the next, which is why setTimes can't be const.
    qormath::IndexType hint_ = 0;
};

void clearTimes(Leds& leds) {
    // The row object is reused, so without this an unusable row would be written with the times of
    // the row before it.
    for (Led& led : leds) led.on = led.off = NAN;
}

bool lacksTime(const Leds& leds) {
    return std::ranges::any_of(
        leds, [](const Led& led) { return std::isnan(led.on) || std::isnan(led.off); });
}

/// What became of an LED since the row before. A counter that tells of no time between the rows is
/// damaged, or was so in that row.
LedRow compare(const Row& row, const Row& previous, size_t led) {
    const Led &now = row.leds[led], &before = previous.leds[led];
    // Written as a negation so that a NaN time passes: a changed counter whose time is unknown is
    // still reported as a switch. Times may lie outside the two rows by up to reportDelay.
    const auto isBetween = [&](double time) {
        return !(time < previous.time - reportDelay || time > row.time + reportDelay);
    };
    return {now.onCounter != before.onCounter && isBetween(now.on),
            now.offCounter != before.offCounter && isBetween(now.off), now.on, now.off,
            settingsOf(now)};
}

void logCounts(long long rows, long long rowsWithoutTime) {
    logInfo(2) << "Counters: " << std::endl;
    logInfo(2) << std::endl;
    logInfo(2) << "Total number of rows:          " << rows << std::endl;
    logInfo(2) << "Number of rows with TIME=NULL: " << rowsWithoutTime << std::endl;
    logInfo(2) << std::endl;
}

}  // namespace

// Rows without time are counted only with calctime; otherwise that count stays 0.
void followSwitches(const Par& par, qorfits::FilePtr housekeeping, Clock& clock,
                    std::vector<LedHistory>& histories) {
    const double tableStart = qorfits::getKeyValDbl(housekeeping, "TSTART");
    const AllRows allRows(par, housekeeping);
    Row row;
    qorfits::Router columns(housekeeping);
    connect(columns, par, row);
    SwitchClock switchClock(par, clock);
    std::optional<Row> previous;
    long long rows = 0, rowsWithoutTime = 0;
    qorfits::forEachRow(housekeeping, [&] {
        const long long number = ++rows;
        allRows.fill(number, row);
        const bool usable = !allRows.isStray(number) && isUsable(row, number);
        // The first usable row is compared with itself, so it shows no switch. LEDs already
        // shining are therefore told to the histories here, though only with calctime.
        if (usable && !previous) {
            previous = row;
            for (Led& led : previous->leds) led.on = led.off = tableStart;
            if (par.calctime) switchClock.beginLit(row.leds, tableStart, histories);
        }
        // Has to come before the comparison below, which reads the times set here.
        if (par.calctime) {
            if (usable)
                switchClock.setTimes(row, previous->leds, number);
            else
                clearTimes(row.leds);
            if (lacksTime(row.leds)) ++rowsWithoutTime;
            qorfits::writeRow(housekeeping);
        }
        const bool isLast = qorfits::atLastRow(housekeeping);
        // An unusable last row still reaches the histories, with an empty LedRow, so that they
        // learn of the table's end.
        for (size_t i = 0; i < histories.size(); ++i) {
            if (usable)
                histories[i].follow(compare(row, *previous, i), number, isLast);
            else if (isLast)
                histories[i].follow({}, number, isLast);
        }
        // Only after the comparison, which needs the older row. Unusable rows don't replace it, so
        // a switch that happened during them shows up in the next usable row.
        if (usable) previous = row;
    });
    logCounts(rows, rowsWithoutTime);
}

}  // namespace zdqtime

/*
 * Flags the events that fall into the pulses of the calibration LEDs or into the afterglow behind
 * them. findLeds scans the file first and gives the LEDs that have rows, with their common time
 * span; checkSource then builds one walker for each of them. A walker only moves forward through
 * its pulses as events come in, so events must be in time order. LED 3 has flags of its own and
 * the others share theirs, which is why the light of all LEDs is gathered before a flag is set.
 */
#include "sourcecheck.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <optional>
#include <utility>

#include "arithmetic/intervals.h"
#include "fitscalls/fitscalls.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorlog_1.0/report.h"
#include "text/text.h"

using intervals::Interval;
using qorlog::logInfo;

namespace qmvflagpix {
namespace {

constexpr int ledCount = 4, ledBehindFilterWheel = 3;

std::string extensionOf(int led) { return "GTIZDQFNON" + std::to_string(led); }

/// 0 for a table that isn't an LED's.
int ledOf(const std::string& extension) {
    // Case is ignored, so gtizdqfnon3 is LED 3.
    for (int led = 1; led <= ledCount; ++led)
        if (text::isEqualNoCase(extension, extensionOf(led))) return led;
    return 0;
}

/// An LED's pulses in the order of their starts. There may be millions, so they are read one by one
/// unless a row breaks the order.
class PulseList {
public:
    // Walks through all rows once to test their order, stopping at the first break, and loads them
    // into memory only if there is one.
    PulseList(const std::string& gtifile, int led) : file_(gtifile, extensionOf(led)), row_(file_) {
        fitscalls::requireUnpacked(qorfits::cfitsioForKeywords(file_));
        // Done before any row is read, so pulses come in seconds whatever the table's unit:
        // 1030000 ms arrive as 1030.
        qorfits::convertColumns(file_, {"START", "STOP"}, "s");
        row_.connectScalar(qorfits::readOnly, "START", pulse_.start);
        row_.connectScalar(qorfits::readOnly, "STOP", pulse_.stop);
        const bool isInOrder = isOrdered();
        // The test has moved on through the rows, so both ways of reading have to start again at
        // the first.
        number_ = 0;
        if (!isInOrder) readAll();
    }

    /// Nothing behind the last one.
    std::optional<Interval> next() {
        // True for a list that is read row by row. A loaded list that has been used up gets here
        // too, but readNext then stands behind the last row and gives nothing.
        if (latestFirst_.empty()) return readNext();
        const Interval pulse = latestFirst_.back();
        latestFirst_.pop_back();
        return pulse;
    }

private:
    std::optional<Interval> readNext() {
        // Rows count from 1, hence the increment before reading. Rows that stop before they start
        // are skipped like those with nulls.
        while (qorfits::readRowAt(file_, ++number_))
            if (pulse_.start <= pulse_.stop) return pulse_;  // false for nulls
        return std::nullopt;
    }
    bool isOrdered() {
        double latest = -HUGE_VAL;
        // exchange stores the new start and hands back the one before: 1010 after 1020 is a break,
        // while equal starts are in order.
        while (const auto pulse = readNext())
            if (pulse->start < std::exchange(latest, pulse->start)) return false;
        return true;
    }
    void readAll() {
        while (const auto pulse = readNext()) latestFirst_.push_back(*pulse);
        // A list that is nearly in order sorts ten times as fast into that order as into the
        // reverse.
        latestFirst_ = intervals::sorted(std::move(latestFirst_));
        // With the earliest pulse at the end, next can take it off by pop_back without moving the
        // others.
        std::ranges::reverse(latestFirst_);
    }

    // Must be declared before row_, which is built from it.
    qorfits::OpenFile file_;
    qorfits::Router row_;
    long long number_ = 0;
    // The router writes each row into this one; readNext hands out copies.
    Interval pulse_;
    std::vector<Interval> latestFirst_;
};

enum class Light { none, on, afterglow };

/// An LED's pulses, walked through once along with events in time order.
class Pulses {
public:
    Pulses(const std::string& gtifile, int number, double afterglow)
        : number_(number), afterglow_(afterglow), list_(gtifile, number), pulse_(list_.next()) {}

    int number() const { return number_; }

    // Drops the pulses that are over by now, then compares the time with the first that remains.
    // Dropped pulses don't come back, so times must not decrease from call to call.
    Light lightAt(double time) {
        ++events_;
        while (pulse_ && isOver(pulse_->stop, time)) pulse_ = list_.next();
        if (!pulse_ || time < pulse_->start) return Light::none;
        ++flagged_;
        // A start or stop belongs to the pulse. With a pulse from 1010 to 1011 and an afterglow of
        // 1, 1011 is on, 1011.5 is afterglow and 1012 is dark.
        if (time <= pulse_->stop) return Light::on;
        ++afterglowing_;
        return Light::afterglow;
    }

    void logCounts() const {
        logInfo(2) << "=== LED#" << number_ << " ===" << std::endl;
        logInfo(2) << "Number of events:       " << events_ << std::endl;
        logInfo(2) << "Total number flagged:   " << flagged_ << std::endl;
        logInfo(2) << " in GTI:                " << flagged_ - afterglowing_ << std::endl;
        logInfo(2) << " in afterglow:          " << afterglowing_ << std::endl;
    }

private:
    // The first condition matters when the afterglow is 0: without it an event exactly at the stop
    // would already be behind the pulse.
    bool isOver(double stop, double time) const { return time > stop && time >= stop + afterglow_; }

    int number_;
    double afterglow_;
    // Must be declared before pulse_, whose first value is taken from it.
    PulseList list_;
    std::optional<Interval> pulse_;  ///< the first that isn't over
    long long events_ = 0, flagged_ = 0, afterglowing_ = 0;
};

/// The flags that some LEDs share.
struct SharedFlags {
    // used tells a group whose LEDs are all dark, whose flags are cleared, from one without any
    // LED, whose flags are left alone.
    bool used = false, on = false, afterglow = false;
};

class SourceCheck : public EventCheck {
public:
    SourceCheck(const std::string& gtifile, const std::vector<int>& leds, double afterglow) {
        for (const int led : leds) leds_.emplace_back(gtifile, led, afterglow);
    }

    /// Sets each flag once, from the light of all LEDs that share it: one that is dark doesn't
    /// clear what another has set.
    void flag(EventRow& event) override {
        if (!event.isUsable() || event.markMissingPixel()) return;
        std::array<SharedFlags, 2> flags;
        for (Pulses& led : leds_) {
            // The comparison serves as an index: 1 for LED 3, 0 for the others.
            SharedFlags& shared = flags[led.number() == ledBehindFilterWheel];
            // Has to be called for every LED on every event, even if the flag is settled, because
            // it also counts and moves on through the pulses.
            const Light light = led.lightAt(event.time);
            shared.used = true;
            shared.on |= light == Light::on;
            shared.afterglow |= light == Light::afterglow;
        }
        for (const bool throughFilterWheel : {false, true})
            if (const SharedFlags& shared = flags[throughFilterWheel]; shared.used)
                qorqmv::set_status_zdq(shared.on, shared.afterglow, throughFilterWheel,
                                       event.status);
    }

    void logCounts() const override {
        logInfo(2) << std::endl;
        logInfo(2) << "Flag ZDQ statistics" << std::endl;
        for (const Pulses& led : leds_) led.logCounts();
        logInfo(2) << std::endl;
    }

private:
    // A deque doesn't move its elements when it grows at the end. That matters as each router is
    // connected to the pulse_ inside its own element.
    std::deque<Pulses> leds_;
};

}  // namespace

std::vector<int> findLeds(const std::string& gtifile, qorfits::FilePtr events, double& start,
                          double& stop) {
    logInfo(2) << "Opening ZDQ GTI file: " << gtifile << std::endl;
    std::vector<int> leds;
    std::array<bool, ledCount + 1> isFound{};
    // Marks the span as not yet set; it stays so if no LED has a row.
    start = stop = -1;
    const qorfits::OpenFile file(gtifile);
    for (bool found = qorfits::firstHDU(file, qorfits::binaryTable); found;
         found = qorfits::nextHDU(file, qorfits::binaryTable)) {
        const int led =
            ledOf(fitscalls::readKey<std::string>(qorfits::cfitsioForKeywords(file), "EXTNAME")
                      .value_or(""));
        if (led == 0) continue;
        if (isFound[led]) {
            logInfo(2) << "Duplicate extension found for ZDQ LED" << led << "; using only first"
                       << std::endl;
            continue;
        }
        // Set before the rows are counted, so an empty first table still stands for its LED: a
        // later duplicate isn't used, and the LED isn't reported as lacking.
        isFound[led] = true;
        if (qorfits::numRows(file) == 0) continue;
        keywordcheck::requireSameEpoch(events, file);
        leds.push_back(led);
        const double first = qorfits::getKeyValDbl(file, "TSTART");
        const double last = qorfits::getKeyValDbl(file, "TSTOP");
        const bool isSet = start > 0 && stop > 0;
        // The first table sets the span and later ones widen it: 1000 to 2000 and 1500 to 2500
        // give 1000 to 2500.
        start = isSet ? std::min(start, first) : first;
        stop = isSet ? std::max(stop, last) : last;
    }
    for (int led = 1; led <= ledCount; ++led)
        if (!isFound[led]) logInfo(2) << "No extension found for ZDQ LED" << led << std::endl;
    return leds;
}

std::unique_ptr<EventCheck> checkSource(const std::string& gtifile, const std::vector<int>& leds,
                                        double afterglow) {
    logInfo(2) << "Processing ZDQ" << std::endl;
    return std::make_unique<SourceCheck>(gtifile, leds, afterglow);
}

}  // namespace qmvflagpix

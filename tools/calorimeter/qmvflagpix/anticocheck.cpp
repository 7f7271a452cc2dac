/*
 * Matches events with pulses of the anti-coincidence detector in a single pass over two files that
 * are both in time order. AnticoCheck gets one event at a time and asks AnticoPulses for the delay
 * since a pulse, which reads on in its own file only as far as that event needs. Neither side goes
 * back, so an event out of order would miss pulses already passed. The delay then decides the
 * status flag, with NaN meaning no coincidence.
 */
#include "anticocheck.h"

#include <cmath>
#include <limits>

#include "keywordcheck/keywordcheck.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qmvflagpix {
namespace {

constexpr double beforeAll = std::numeric_limits<double>::lowest();
// DURATION counts in steps of this length: a value of 25 makes a window of 25 * 0.00008 = 0.002 s.
constexpr double durationUnit = 0.00008;  // s

/// The detector's pulses, walked through once along with events in time order.
class AnticoPulses {
public:
    AnticoPulses(qorfits::FilePtr file, const Par& par, const Windows& windows)
        : file_(file), columns_(file), par_(par), windows_(windows) {
        columns_.connectScalar(qorfits::readOnly, "TIME", time_, &timeNull_);
        columns_.connectScalar(qorfits::readOnly, "PHA", pha_, qorfits::ifNull(missingPha));
        columns_.connectScalar(qorfits::readOnly, "DURATION", duration_);
        // A null becomes -1, which belongs to neither pair of processors, so isExamined() drops
        // the row.
        columns_.connectScalar(qorfits::readOnly, "ZJP_ID", processor_, qorfits::ifNull(-1));
        columns_.connectBits(qorfits::readOnly, "FLG_BASELINE", {&baseline_, 1});
        columns_.connectBits(qorfits::readOnly, "FLG_EVENT_LOST", {&lost_, 1});
        procStatus_.connect(columns_, qorfits::readOnly);
        // readPulse() starts from the current row, so the file has to stand at its first one
        // before the first event comes.
        qorfits::firstRow(file_);
    }

    /// Seconds since the first pulse whose window holds the event; NaN when there is none.
    double timeSincePulse(double eventTime) {
        // Skips the pulses whose windows end at or before the event. After the last pulse end_
        // stays as it was, so later events come out as NaN.
        while (eventTime >= end_ && readPulse()) {
        }
        // The start belongs to the window and the end does not. With a window from 10.0 to 10.2 an
        // event at 10.0 coincides and one at 10.2 does not.
        return eventTime >= start_ && eventTime < end_ ? eventTime - time_ : NAN;
    }

    void logCounts() const;

private:
    /// Goes on to the next pulse that counts; false when there is none.
    bool readPulse() {
        for (; qorfits::readOK(file_); qorfits::nextRow(file_)) {
            qorfits::readRow(file_);
            if (!isExamined() || !isPulse()) continue;
            // With TIME 100, antdtpre 0.5 and antshift 0.1 the window starts at 99.6, so the delay
            // of an event can be negative.
            start_ = time_ - windows_.antdtpre + windows_.antshift;
            end_ = par_.antswitch ? windows_.antshift + (windows_.antdtfol + time_)
                                  : time_ + durationUnit * duration_;
            ++used_;
            // The return skips the loop's own step, so without this the next call would read the
            // same pulse again.
            qorfits::nextRow(file_);
            return true;
        }
        return false;
    }

    bool isExamined() {
        const bool isOnBoard = par_.antzjp == 'B' ? processor_ == 2 || processor_ == 3
                                                  : processor_ == 0 || processor_ == 1;
        if (!isOnBoard || !procStatus_.isGood() || timeNull_) return false;
        ++checked_;
        // Comes after the filter, so rows of the other processors, or without a time, take no part
        // in the check of the order.
        order_.check(time_);
        return true;
    }

    // Counts a refused pulse once, under the first reason that applies, so the checked ones are
    // the sum of rejected, low, short and used.
    bool isPulse() {
        if (baseline_ || lost_) return ++rejected_, false;
        if (pha_ < par_.antphathr) return ++low_, false;
        // Negated so that a DURATION that is NaN counts as short, too.
        if (!(duration_ >= par_.antdurthr)) return ++short_, false;
        return true;
    }

    qorfits::FilePtr file_;
    qorfits::Router columns_;
    const Par& par_;
    const Windows& windows_;
    double time_ = 0, duration_ = 0;
    long long pha_ = 0;
    int processor_ = 0;
    char timeNull_ = 0, baseline_ = 0, lost_ = 0;
    qormission::ProcStatus procStatus_;
    keywordcheck::TimeOrder order_{"Antico file"};
    // Before the first pulse is read the window is empty and lies before all events, which makes
    // the first event read one.
    double start_ = beforeAll, end_ = beforeAll;
    long long checked_ = 0, rejected_ = 0, low_ = 0, short_ = 0, used_ = 0;
};

void AnticoPulses::logCounts() const {
    const auto line = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    line("Number of antico checked:                       ", checked_);
    line("Number of antico w/o baseline:                  ", rejected_);
    line("Number of antico w/ baseline:                   ", checked_ - rejected_);
    line("Number of antico w/ PHA below antphathr:        ", low_);
    line("Number of antico w/ DURATION below antdurthr:   ", short_);
    line("Number of antico used:                          ", used_);
}

class AnticoCheck : public EventCheck {
public:
    AnticoCheck(qorfits::FilePtr antico, const Par& par, const Windows& windows)
        : pulses_(antico, par, windows), writeDelay_(par.dtflag) {}

    void connect(qorfits::Router& columns, EventRow& event) override {
        event.connectType(columns);
        // Rows of events that coincide are read and written once more.
        if (writeDelay_) columns.connectScalar(qorfits::readWrite, "DTANT", delay_);
    }

    void flag(EventRow& event) override {
        // Reset before the early return, so that a row that is not graded does not keep the delay
        // of an earlier event.
        delay_ = NAN;
        event.markMissingPixel();
        if (!event.isGraded()) return;
        ++checked_;
        order_.check(event.time);
        delay_ = pulses_.timeSincePulse(event.time);
        const bool coincident = !std::isnan(delay_);
        qorqmv::set_status_antico(coincident, event.status);
        flagged_ += coincident;
    }

    void logCounts() const override {
        if (checked_ == 0) return;
        logInfo(2) << std::endl;
        logInfo(2) << "Flag Antico statistics" << std::endl;
        logInfo(2) << "Number of events checked:                       " << checked_ << std::endl;
        logInfo(2) << "Number of events flagged:                       " << flagged_ << std::endl;
        pulses_.logCounts();
        logInfo(2) << std::endl;
    }

private:
    AnticoPulses pulses_;
    bool writeDelay_;
    keywordcheck::TimeOrder order_{"Event file"};
    double delay_ = NAN;
    long long checked_ = 0, flagged_ = 0;
};

}  // namespace

// The check keeps references to par and windows, so both must outlive it.
std::unique_ptr<EventCheck> checkAntico(qorfits::FilePtr antico, const Par& par,
                                        const Windows& windows) {
    logInfo(2) << "Processing antico" << std::endl;
    return std::make_unique<AnticoCheck>(antico, par, windows);
}

}  // namespace qmvflagpix

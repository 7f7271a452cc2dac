#pragma once

#include <array>
#include <string>

#include "keywordcheck/keywordcheck.h"
#include "parameters.h"
#include "qormission.h"
#include "qorqmv.h"

namespace qmvsecid {

/// What the tool reads of an event.
struct Event {
    double time = 0;
    char timeNull = 0;
    int pixel = 0, grade = 0, riseTime = 0;
    char status[qorqmv::statusBits] = {};
    qormission::ProcStatus procStatus;

    void connect(const Par& par, const std::string& gradeColumn, qorfits::Router& row);
};

/// Tells which events of a pass to leave out, and counts them.
class Screening {
public:
    enum Pass { regrading, grouping };

    Screening(const Par& par, Pass pass) : par_(par), pass_(pass) {}

    /// Whether an event is good. Says why one isn't. Throws when good ones aren't in time order.
    bool accepts(long long row, const Event& event);
    void logCounts() const;

private:
    enum Reason {
        badStatus,
        nullTime,
        notAPulse,
        longRiseTime,
        recoil,
        electrical,
        antico,
        noPixel,
        reasons,
        none = reasons
    };
    Reason findReason(const Event& event) const;
    void report(long long row, Reason reason) const;

    const Par& par_;
    Pass pass_;
    long long read_ = 0;
    std::array<long long, reasons + 1> counts_{};
    keywordcheck::TimeOrder order_{"Event file"};
};

}  // namespace qmvsecid

#pragma once

#include <string>
#include <vector>

#include "crosstalk.h"
#include "eventrow.h"
#include "keywordcheck/keywordcheck.h"
#include "parameters.h"
#include "pixelmap.h"
#include "windows.h"

namespace qmvflagpix {

/// Flags the events that coincide with others, and writes their rows, which must come in the order
/// of TIME.
class CrosstalkCheck {
public:
    CrosstalkCheck(const Par& par, const Windows& windows, const qmvpixelmap::DataType& map);

    /// Binds the columns that it needs besides the common ones.
    void connect(qorfits::FilePtr events, qorfits::Router& columns, EventRow& event);
    /// Writes the current row as that of an event that is alone.
    void writeRow();
    /// Reads and writes the rows of the last events again if they coincide; to be called at the
    /// end. What other checks have bound for writing must be bound for reading, too.
    void finishGroup();
    void logCounts() const;

private:
    /// A kind of search with its own rules, flags and columns.
    struct Search {
        CrosstalkRules rules;
        void (*setElectrical)(bool marked, bool prime, char* status);
        std::string multiplicityColumn, delayColumn;
        Crosstalk found = {};  ///< in the current row
        long long recoil = 0, electrical = 0, prime = 0, proximate = 0;

        void setStatus(char* status) const;
        void count();
    };

    bool writeDelays_;
    const qmvpixelmap::DataType& map_;
    std::vector<Search> searches_;
    double groupWindow_ = -1;
    qorfits::FilePtr events_ = nullptr;
    EventRow* event_ = nullptr;
    long long pha_ = 0;
    double epi_ = 0;
    keywordcheck::TimeOrder order_{"Event file"};
    std::vector<GroupEvent> group_;
    std::vector<long long> rows_;  ///< of the group
    long long checked_ = 0;
};

}  // namespace qmvflagpix

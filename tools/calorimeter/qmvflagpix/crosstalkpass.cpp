/*
 * Makes one pass over the event file and holds back the rows of graded events until their group is
 * complete. Other rows are written at once. For each held row the status is kept in memory, in
 * step with the group's events, so finishGroup() can go back and write without reading again. It
 * must leave the file position and the event variables as it found them, because the loop over the
 * rows is still under way.
 */
#include "crosstalkpass.h"

#include <algorithm>

#include "eventrow.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qmvflagpix {
namespace {

constexpr size_t MAXGROUPSIZE = 1000;

class CrosstalkPass {
public:
    // Rules and map are kept as references and must live until run() is done.
    CrosstalkPass(qorfits::FilePtr events, const CrosstalkRules& rules, bool ckrisetime,
                  bool dtflag, int pass, const qmvpixelmap::DataType& map)
        : events_(events), columns_(events), rules_(rules), isFirst_(pass == 1), map_(map) {
        event_.connect(columns_, ckrisetime);
        event_.connectType(columns_);
        if (rules.electrical) {
            columns_.connectScalar(qorfits::readOnly, "PHA", pha_);
            // The second pass writes to columns of its own, so the results of the first one
            // remain.
            columns_.connectScalar(qorfits::writeOnly, isFirst_ ? "CTMULT" : "CTMULT2",
                                   found_.multiplicity);
            if (dtflag)
                columns_.connectScalar(qorfits::writeOnly, isFirst_ ? "DTCTEL" : "DTCTEL2",
                                       found_.electricalDelay);
        }
        if (rules.recoil) {
            columns_.connectScalar(qorfits::readOnly, "EPI", epi_);
            if (dtflag) columns_.connectScalar(qorfits::writeOnly, "DTCTREC", found_.recoilDelay);
        }
    }

    void run() {
        const double window = rules_.groupWindow();
        keywordcheck::TimeOrder order("Event file");
        qorfits::forEachRow(events_, [&] {
            if (!event_.isGraded()) {
                event_.markMissingPixel();
                // Without this the row would get the multiplicity and delays of the group written
                // last.
                found_ = {};
                qorfits::writeRow(events_);
                return;
            }
            // Closes the old group before the current event joins a new one. A difference equal to
            // the window already counts as too far.
            if (!(event_.time - order.latest() < window)) finishGroup();
            order.check(event_.time);
            addToGroup();
        });
        // No later event closes the last group, so its rows would stay unwritten without this
        // call.
        finishGroup();
        if (checked_ > 0) logCounts();
    }

private:
    /// What a row needs to be written later.
    struct RowState {
        long long row;
        char status[qorqmv::statusBits];
        qormission::ProcStatus procStatus;
    };

    void addToGroup() {
        if (group_.size() + 1 == MAXGROUPSIZE)
            fail<std::logic_error>("maximum group size (" + std::to_string(MAXGROUPSIZE) +
                                   ") exceeded; increase MAXGROUPSIZE constant in source");
        ++checked_;
        group_.push_back({event_.time, event_.pixel, qmvpixelmap::getSPCQUAD(map_, event_.pixel),
                          qmvpixelmap::getSPCPIXEL(map_, event_.pixel), pha_, epi_});
        // Grows together with group_, so that the same index means the same event in both.
        RowState& state = rows_.emplace_back();
        state.row = qorfits::currentRow(events_);
        std::ranges::copy(event_.status, state.status);
        state.procStatus = event_.procStatus;
    }

    /// Writes the rows of the group and returns to the current one.
    void finishGroup() {
        // The group's rows lie before the current one, and the loop in run() has to go on from
        // here.
        const long long currentRow = qorfits::currentRow(events_);
        const std::vector<Crosstalk> found = findCrosstalk(group_, rules_);
        // The columns are bound to event_ itself, so the values of older rows must pass through
        // it. The copy saves the current event, which addToGroup() needs next.
        const EventRow current = event_;
        for (size_t i = 0; i < group_.size(); ++i) {
            found_ = found[i];
            // Starts from the status as read from this row, so that flags outside this pass are
            // kept.
            std::ranges::copy(rows_[i].status, event_.status);
            event_.procStatus = rows_[i].procStatus;
            setStatus();
            count();
            qorfits::gotoRow(events_, rows_[i].row);
            qorfits::writeRow(events_);
        }
        // pha_ and epi_ need no such care, since nothing is read here and they still belong to the
        // current row.
        event_ = current;
        qorfits::gotoRow(events_, currentRow);
        group_.clear();
        rows_.clear();
    }

    // Flags whose search is off are left as they were in the row.
    void setStatus() {
        if (rules_.proximity) qorqmv::set_status_prox(found_.proximate, event_.status);
        if (rules_.recoil)
            qorqmv::set_status_recoil(found_.recoil, found_.energyMatched, event_.status);
        if (!rules_.electrical) return;
        const auto set = isFirst_ ? qorqmv::set_status_electrical : qorqmv::set_status_electrical2;
        set(found_.electrical, found_.prime, event_.status);
    }

    // Each mark adds 0 or 1. Only graded events come here, so lone ones are included but add
    // nothing.
    void count() {
        recoil_ += found_.recoil;
        electrical_ += found_.electrical;
        prime_ += found_.prime;
        proximate_ += found_.proximate;
    }

    void logCounts() const {
        if (!isFirst_) {
            logInfo(2) << "Number of electrical2 flagged: " << electrical_ << std::endl;
            logInfo(2) << "Number of electrical2 prime:   " << prime_ << std::endl;
            return;
        }
        logInfo(2) << std::endl;
        logInfo(2) << "Flag cross-talk statistics" << std::endl;
        logInfo(2) << "Number of events checked:     " << checked_ << std::endl;
        logInfo(2) << "Number of recoil flagged:     " << recoil_ << std::endl;
        logInfo(2) << "Number of electrical flagged: " << electrical_ << std::endl;
        logInfo(2) << "Number of electrical prime:   " << prime_ << std::endl;
        logInfo(2) << "Number of proximate events:   " << proximate_ << std::endl;
        logInfo(2) << std::endl;
    }

    qorfits::FilePtr events_;
    qorfits::Router columns_;
    const CrosstalkRules& rules_;
    bool isFirst_;
    const qmvpixelmap::DataType& map_;
    EventRow event_;
    long long pha_ = 0;
    double epi_ = 0;
    Crosstalk found_;
    std::vector<GroupEvent> group_;
    std::vector<RowState> rows_;
    long long checked_ = 0, recoil_ = 0, electrical_ = 0, prime_ = 0, proximate_ = 0;
};

}  // namespace

void process_crosstalk(qorfits::FilePtr events, const CrosstalkRules& rules, bool ckrisetime,
                       bool dtflag, int pass, const qmvpixelmap::DataType& map) {
    logInfo(2) << "Processing cross-talk" << std::endl;
    // The second pass has separate flags for electrical cross-talk alone; recoil or proximity
    // would set those of the first pass again.
    if (pass == 2 && (rules.recoil || rules.proximity))
        fail<std::logic_error>(
            "when processing electrical cross-talk 2; recoil cross-talk and proximity checks "
            "should be disabled");
    // The object lives until run() returns, so its references to the arguments stay valid.
    CrosstalkPass(events, rules, ckrisetime, dtflag, pass, map).run();
}

}  // namespace qmvflagpix

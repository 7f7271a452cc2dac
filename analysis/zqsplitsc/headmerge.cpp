/*
 * Walks through the time-ordered rows of three heads side by side and hands merged rows to a
 * callback. Merge holds a place in each table, the row read there and the row passed last. Each
 * round reads the current rows, finds the earliest time, writes if the mode wants it, and advances
 * the heads that are at that time. The order matters: read has to come before any question about
 * times, and advancing relies on the rows just read.
 */
#include "headmerge.h"

#include <cmath>

namespace zqsplitsc {
namespace {

// Times are compared with a tolerance, as equal moments may differ in their last digits.
bool isSameTime(double a, double b) { return std::abs(a - b) < 1e-7; }

class Merge {
public:
    explicit Merge(const HeadTables& tables) : tables_(tables) {}

    bool hasRow(int head) const { return places_[head] <= tables_[head].count; }
    bool haveAllRows() const { return hasRow(0) && hasRow(1) && hasRow(2); }
    bool hasAnyRow() const { return hasRow(0) || hasRow(1) || hasRow(2); }

    /// A head without more rows keeps its last one.
    void read() {
        // At least one head must have a row, or first_ stays -1 and is no index for firstTime.
        first_ = -1;
        for (int head = 0; head < headCount; ++head) {
            if (!hasRow(head)) continue;
            now_[head] = tables_[head].read(places_[head]);
            if (first_ < 0 || now_[head].time < now_[first_].time) first_ = head;
        }
    }

    bool isCommonTime() const {
        return isSameTime(now_[0].time, now_[1].time) && isSameTime(now_[1].time, now_[2].time);
    }
    bool isAtFirstTime(int head) const {
        return isCommonTime() || head == first_ || isSameTime(now_[head].time, now_[first_].time);
    }
    double firstTime() const { return isCommonTime() ? now_[0].time : now_[first_].time; }

    void advance(int head) {
        // Kept for atFirstTime, which shows this row while the head's next one is still in the
        // future.
        before_[head] = now_[head];
        ++places_[head];
    }
    void advanceAll() {
        for (int head = 0; head < headCount; ++head) advance(head);
    }
    void advanceFirst() {
        for (int head = 0; head < headCount; ++head)
            if (isAtFirstTime(head)) advance(head);
    }

    const HeadRows& now() const { return now_; }
    /// What each head tells at the first time: those that are later, their rows before.
    HeadRows atFirstTime() const {
        HeadRows rows = now_;
        for (int head = 0; head < headCount; ++head)
            if (hasRow(head) && !isAtFirstTime(head)) rows[head] = before_[head];
        return rows;
    }

private:
    const HeadTables& tables_;
    std::array<long, headCount> places_{1, 1, 1};
    HeadRows now_, before_;
    int first_ = -1;  ///< the head whose row is first in time
};

}  // namespace

// Ends as soon as one head runs out, since no common time can follow.
void mergeCommonTimes(const HeadTables& tables, const WriteMerged& write) {
    for (Merge merge(tables); merge.haveAllRows(); merge.advanceFirst()) {
        merge.read();
        if (merge.isCommonTime()) write(merge.firstTime(), merge.now());
    }
}

void mergeAllTimes(const HeadTables& tables, const WriteMerged& write) {
    Merge merge(tables);
    if (!merge.hasAnyRow()) return;
    merge.read();
    if (merge.isCommonTime()) write(merge.firstTime(), merge.now());
    // All heads advance here, whatever their times, so that each one with rows has a row before.
    // With times 1, 3 and 2, 3 and 1, 4 nothing is written for the first rows; then comes 3, where
    // the third head still shows its row of 1, and then 4, where the others keep their rows of 3.
    for (merge.advanceAll(); merge.hasAnyRow(); merge.advanceFirst()) {
        merge.read();
        write(merge.firstTime(), merge.atFirstTime());
    }
}

}  // namespace zqsplitsc

/*
 * Runs GroupFinder over short lists of events and compares the group and sequence it reports for
 * each row. A group bears the row number of its primary, and the sequence has one digit a member,
 * its grade plus one.
 */
#include "groupfinder.h"

#include <gmock/gmock.h>

namespace {

enum { Hp, Mp, Ms, Lp, Ls };

struct Event {
    double time;
    int pixel, grade;
    long long group;
    int sequence;
};

/// Finds the groups of the events, which stand in rows 1, 2 and so on.
void check(const char* name, const std::vector<Event>& events) {
    std::map<long long, std::pair<long long, int>> found;
    qmvsecid::GroupFinder finder(0, 0.072, [&](long long row, long long group, int sequence) {
        found[row] = {group, sequence};
    });
    long long row = 0;
    for (const Event& event : events) finder.add(++row, event.time, event.pixel, event.grade);
    finder.finish();
    row = 0;
    for (const Event& event : events)
        EXPECT_EQ(found[++row], std::pair(event.group, event.sequence)) << name << ", row " << row;
}

}  // namespace

TEST(GroupFinder, TiesSecondariesToTheirPrimary) {
    check("each within the window of the one before",
          {{0, 7, Mp, 1, 233}, {0.05, 7, Ms, 1, 233}, {0.10, 7, Ms, 1, 233}});
    // The window is open at its end: an event 0.072 s after the one before is already out, and
    // gets the negated group and sequence 0.
    check("at the window's end", {{0, 7, Lp, 1, 45},
                                  {0.01, 7, Ls, 1, 45},
                                  {0.01 + 0.072, 7, Ls, -1, 0},
                                  {0.01 + 0.08, 7, Ls, -1, 0}});
    check("primaries alone",
          {{0, 7, Mp, 1, 2}, {1, 7, Hp, 2, 1}, {1.01, 7, Ms, -2, 0}, {2, 7, Lp, 4, 4}});
    check("pixels apart", {{0, 7, Mp, 1, 23},
                           {0.01, 8, Lp, 2, 45},
                           {0.02, 7, Ms, 1, 23},
                           {0.03, 8, Ls, 2, 45},
                           {0.03, 9, Ls, 0, 0}});
    // Secondaries ahead of the first primary get the negated row of the first of them; on a pixel
    // without primaries they get 0, so the answer hangs on later events.
    check("before the first primary",
          {{0, 7, Ms, -1, 0}, {0.01, 7, Ls, -1, 0}, {1, 7, Lp, 3, 45}, {1.01, 7, Ls, 3, 45}});
    check("without any primary", {{0, 7, Ms, 0, 0}, {0.01, 7, Ls, 0, 0}});
}

TEST(GroupFinder, HasNoSequenceForMoreThanNineMembers) {
    // Nine digits still fit an int, but 2333333333 would not.
    for (const auto& [members, sequence] : {std::pair(9, 233333333), {10, 999}, {12, 999}}) {
        std::vector<Event> events{{0, 0, Mp, 1, sequence}};
        while (static_cast<int>(events.size()) < members) events.push_back({0, 0, Ms, 1, sequence});
        check("many members", events);
    }
}

/*
 * Calls the interval routines as their older callers do, with pointers for the arguments and the
 * length of the mode last, and checks how lists are joined, shared, cleaned and measured. merge
 * turns lists of pairs into parallel arrays, lets gtimerge_ fill another set, and returns list and
 * status as one Result that compares as a whole. Calls that should fail have their stderr
 * captured.
 */
#include "gtilib/gtilib.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

using List = std::vector<std::pair<double, double>>;

struct Arrays {
    explicit Arrays(const List& list) : count(static_cast<int>(list.size())) {
        for (const auto& [start, stop] : list) {
            starts.push_back(start);
            stops.push_back(stop);
        }
    }
    // Goes by count rather than the size of the vectors, so after a call only the intervals that
    // the routine reported are seen.
    List list() const {
        List all;
        for (int i = 0; i < count; ++i) all.emplace_back(starts[i], stops[i]);
        return all;
    }
    std::vector<double> starts, stops;
    int count;
};

struct Result {
    List list;
    int status;
    bool operator==(const Result&) const = default;
};

Result merge(const std::string& mode, const List& first, const List& second, int capacity = 9) {
    const Arrays a(first), b(second);
    // Has room for exactly capacity intervals. The -1 in each would show if the routine counted
    // one that it hadn't written.
    Arrays out(List(capacity, {-1, -1}));
    int status = -1;
    gtimerge_(mode.c_str(), out.starts.data(), out.stops.data(), &out.count, &capacity,
              a.starts.data(), a.stops.data(), &a.count, b.starts.data(), b.stops.data(), &b.count,
              &status, static_cast<int>(mode.size()));
    return {out.list(), status};
}

}  // namespace

TEST(GoodTimes, AreJoinedOrShared) {
    EXPECT_EQ(merge("OR", {{0, 10}}, {{10, 20}}), (Result{{{0, 20}}, 0}));
    EXPECT_EQ(merge("AND", {{0, 10}}, {{10, 20}}), (Result{{}, 0}));
    // The second list is out of order and overlaps itself. Joined it is 5 to 20, which shares 5 to
    // 10 with the first.
    EXPECT_EQ(merge("AND", {{0, 10}}, {{8, 20}, {5, 15}}), (Result{{{5, 10}}, 0}));
    EXPECT_EQ(merge("OR", {}, {}), (Result{{}, 0}));
    testing::internal::CaptureStderr();
    EXPECT_EQ(merge("XOR", {{0, 10}}, {}), (Result{{}, 20}));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("bad mode string: XOR"));
}

TEST(GoodTimes, OnlyFinalIntervalsNeedRoom) {
    // Four intervals go in, but only 0 to 3 is left once the touching ones are joined and 5 to 5
    // is dropped, so a capacity of 1 is enough.
    EXPECT_EQ(merge("OR", {{0, 1}, {1, 2}, {2, 3}, {5, 5}}, {}, 1), (Result{{{0, 3}}, 0}));
    testing::internal::CaptureStderr();
    EXPECT_EQ(merge("OR", {{0, 1}}, {{2, 3}}, 1), (Result{{{0, 1}}, 10}));
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("Too many output GTIs"));
}

TEST(GoodTimes, AreCleanedInPlace) {
    // 1 to 6 and 5 to 8 overlap and become 1 to 8; 9 to 9 is empty and goes. Even the count is
    // passed as both input and output.
    Arrays list({{5, 8}, {1, 6}, {9, 9}});
    const int capacity = 3;
    int status = 0;
    gticlean_(list.starts.data(), list.stops.data(), &list.count, &capacity, list.starts.data(),
              list.stops.data(), &list.count, &status);
    EXPECT_EQ(list.list(), (List{{1, 8}}));
}

TEST(GoodTimes, MayComeAsTheirEnds) {
    // The first list is 4 to 10 and 0 to 6, joined 0 to 10; the second is 5 to 15. In order of
    // time the ends are 0, 4, 5, 6, 10, 15, found at places 2, 1, 5, 4, 3, 6.
    const double times[] = {4, 0, 10, 6, 5, 15};
    const short kinds[] = {0, 0, 1, 1, 2, 3};
    const int count = 6, capacity = 2;
    int order[6], found = 0, status = 0;
    double starts[2], stops[2];
    gtimrg1_(starts, stops, &found, &capacity, times, kinds, order, &count, "AND", &status, 3);
    ASSERT_EQ(found, 1);
    EXPECT_EQ(starts[0], 5);
    EXPECT_EQ(stops[0], 10);
    EXPECT_THAT(order, testing::ElementsAre(2, 1, 5, 4, 3, 6));
}

TEST(GoodTimes, CoverPartOfASpan) {
    const Arrays list({{10, 20}, {90, 150}}), none({});
    const double from = 0, to = 100;
    int status = 0;
    const auto exposure = [&](const double& start, const double& stop, const Arrays& times) {
        return gtiexp_(&start, &stop, times.starts.data(), times.stops.data(), &times.count,
                       &status);
    };
    // 10 to 20 gives 10, and 90 to 150 is cut off at 100 and gives another 10.
    EXPECT_EQ(exposure(from, to, list), 20);
    EXPECT_EQ(exposure(from, to, none), 100);
    testing::internal::CaptureStderr();
    EXPECT_EQ(exposure(to, from, list), 0);
    EXPECT_EQ(status, 30);
    testing::internal::GetCapturedStderr();
}

/*
 * Checks both directions of the channel grouping: groupChannels turns a row of values into groups
 * and elements, and spreadGroups turns them back into one value per channel. Most checks run
 * through tables of cases, whose names show up when one fails. Groups that don't fit must be
 * refused, which shows in the returned value.
 */
#include "channelgroups.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {
using Values = std::vector<double>;
using Channels = std::vector<int>;

// groupChannels stores the elements in row.matrix without making room, so the caller sizes it; one
// place per channel is enough even if all are kept.
vosket::RMFMatrixRowVars rowFor(const Values& values) {
    vosket::RMFMatrixRowVars row;
    row.matrix.resize(values.size());
    return row;
}

// The arrays have a fixed size, and only the entries up to count belong to the row.
template <typename Array>
std::vector<typename Array::value_type> firstOf(const Array& array, long long count) {
    return {array.begin(), array.begin() + count};
}
}  // namespace

TEST(ChannelGroups, BeginAboveTheThresholdAndEndBelowIt) {
    // In the third case the threshold is 2: the first 2 begins no group, 3 does, the next 2
    // continues it and 1 ends it. The last 2 again begins none, which leaves one group of two
    // channels from channel 1.
    const struct {
        const char* row;
        double threshold;
        Values values;
        Channels first, count;
        Values kept;
    } cases[] = {
        {"two groups, one at the end", 1, {0, 5, 5, 0, 3}, {1, 4}, {2, 1}, {5, 5, 3}},
        {"nothing", 0, {0, 0, 0}, {}, {}, {}},
        {"the threshold continues a group but begins none", 2, {2, 3, 2, 1, 2}, {1}, {2}, {3, 2}},
        {"everything", 0, {1, 2}, {0}, {2}, {1, 2}},
        {"a group that ends at the last channel", 1, {0, 4, 0}, {1}, {1}, {4}},
    };
    for (const auto& [name, threshold, values, first, count, kept] : cases) {
        auto row = rowFor(values);
        ASSERT_TRUE(vosket::groupChannels(values.data(), values.size(), threshold, 0, row));
        EXPECT_THAT(firstOf(row.fChan, row.nGrp), ElementsAreArray(first)) << name;
        EXPECT_THAT(firstOf(row.nChan, row.nGrp), ElementsAreArray(count)) << name;
        EXPECT_THAT(firstOf(row.matrix, row.nElements), ElementsAreArray(kept)) << name;
    }
}

TEST(ChannelGroups, AreFortyAtMost) {
    Values peaks(80);
    // Each peak stands alone between zeros, so 80 channels make 40 groups. The peak added later at
    // index 80 follows a zero and would begin the 41st.
    for (std::size_t i = 0; i < peaks.size(); i += 2) peaks[i] = 1;
    auto row = rowFor(peaks);
    EXPECT_TRUE(vosket::groupChannels(peaks.data(), 80, 0.5, 0, row));
    EXPECT_EQ(row.nGrp, 40);
    peaks.push_back(1);
    row = rowFor(peaks);
    EXPECT_FALSE(vosket::groupChannels(peaks.data(), 81, 0.5, 0, row));
}

TEST(ChannelGroups, SpreadOverAllChannelsOrAreRefused) {
    // Where channels count from 1, the group at 4 lands at index 3. An empty group may name any
    // channel, even 99, as it puts nothing anywhere. The number of groups may be less than the
    // cells hold, but not more.
    const struct {
        const char* row;
        long long firstChannel, groups;
        Channels first, count;
        bool fits;
        Values values;
    } cases[] = {
        {"channels from 0", 0, 2, {0, 3}, {1, 2}, true, {1, 0, 0, 2, 3}},
        {"channels from 1", 1, 2, {1, 4}, {1, 2}, true, {1, 0, 0, 2, 3}},
        {"an empty group", 0, 2, {99, 1}, {0, 2}, true, {0, 1, 2, 0, 0}},
        {"fewer groups than the cells hold", 0, 1, {0, 3}, {1, 2}, true, {1, 0, 0, 0, 0}},
        {"more groups than the cells hold", 0, 3, {0, 3}, {1, 2}, false, {}},
        {"a group beyond the channels", 0, 1, {3}, {3}, false, {}},
        {"a group before the channels", 1, 1, {0}, {1}, false, {}},
        {"more channels than elements", 0, 1, {0}, {4}, false, {}},
    };
    for (const auto& expected : cases) {
        vosket::RMFMatrixRowVars row;
        // Three elements are in use and two places are spare. A group of four channels would fit
        // the buffer and the five channels, yet must be refused because the row has only three
        // elements.
        row.matrix = {1, 2, 3, 0, 0};
        row.nElements = 3;
        row.nGrp = expected.groups;
        row.fChanLength = row.nChanLength = expected.first.size();
        std::copy(expected.first.begin(), expected.first.end(), row.fChan.begin());
        std::copy(expected.count.begin(), expected.count.end(), row.nChan.begin());
        // The -1 shows whether channels outside the groups are really set to 0.
        Values values(5, -1);
        EXPECT_EQ(vosket::spreadGroups(row, expected.firstChannel, values.data(), 5), expected.fits)
            << expected.row;
        if (expected.fits) {
            EXPECT_THAT(values, ElementsAreArray(expected.values)) << expected.row;
        }
    }
}

/*
 * Checks PulseChain against tails of constant height, so that the expected numbers follow from the
 * pulse heights alone and time matters only for whether a bin exists.
 */
#include "pulsechain.h"

#include <gmock/gmock.h>

using namespace qmvseccor;

namespace {

constexpr double bin = 8e-5;

/// A tenth of the pulse's height for pulses up to 9999, an eighth above; nothing from 20000 on.
std::vector<PulseInfo> makeTails(int offset = 0) {
    PulseInfo low{0, 9999, offset, {}}, high{10000, 19999, offset, {}};
    // 3277 / 32767 is just above a tenth and 4096 / 32767 just above an eighth, so 16000 leaves
    // 2000 after the division cuts off.
    low.pulse.fill(3277);
    high.pulse.fill(4096);
    return {low, high};
}

}  // namespace

TEST(PulseChain, TakesAwayTheTailsOfAllEarlierPulses) {
    const std::vector<PulseInfo> tails = makeTails();
    PulseChain chain(0, tails);
    long long skipped = 0;
    chain.add({1, 0, 16000});
    const auto second = chain.correct({2, 0.01, 11999}, skipped);
    EXPECT_EQ(second, 9999);
    // The second pulse counts with its corrected height.
    chain.add({2, 0.01, second});
    // 11999 - 2000 = 9999 puts the second pulse in the low range, where it leaves 999. Its raw
    // height would fall in the high range and leave 1499.
    EXPECT_EQ(chain.correct({3, 0.02, 10000}, skipped), 10000 - 2000 - 999);
    EXPECT_EQ(skipped, 0);
}

TEST(PulseChain, KnowsNoHeightOutsideItsRanges) {
    const std::vector<PulseInfo> tails = makeTails();
    // The tail of 16000 is 2000, so the first four cases land on 0, -1, 32767 and 32768, either
    // side of both limits. The others have no table range or no height.
    const struct {
        std::optional<int> earlier;
        int pha;
        std::optional<int> corrected;
    } cases[] = {{16000, 2000, 0},  {16000, 1999, {}}, {16000, 34767, 32767},   {16000, 34768, {}},
                 {20000, 9000, {}}, {-1, 9000, {}},    {std::nullopt, 9000, {}}};
    for (const auto& [earlier, pha, corrected] : cases) {
        PulseChain chain(0, tails);
        chain.add({1, 0, earlier});
        long long skipped = 0;
        EXPECT_EQ(chain.correct({2, 0.01, pha}, skipped), corrected) << pha;
    }
}

TEST(PulseChain, PassesOverPulsesThatAreTooFarAway) {
    // The bin is the time in bins plus the offset, cut toward zero: 1022.5 + 2 gives 1024, one too
    // many, 1.5 - 2 gives 0 and 1.5 - 3 gives -1.
    const struct {
        double time;
        int offset;
        bool isCorrected;
    } cases[] = {{0.5 * bin, 0, true},     {1023.5 * bin, 0, true}, {1024.5 * bin, 0, false},
                 {1022.5 * bin, 2, false}, {1.5 * bin, -2, true},   {1.5 * bin, -3, false},
                 {-1.5 * bin, 0, false},   {1e300, 0, false}};
    for (const auto& [time, offset, isCorrected] : cases) {
        const std::vector<PulseInfo> tails = makeTails(offset);
        PulseChain chain(0, tails);
        chain.add({1, 0, 16000});
        long long skipped = 0;
        EXPECT_EQ(chain.correct({2, time, 9000}, skipped), isCorrected ? 7000 : 9000) << time;
        EXPECT_EQ(skipped, !isCorrected) << time;
    }
}

TEST(PulseChain, HoldsTheLargestTails) {
    PulseInfo tail{0, 100000, 0, {}};
    tail.pulse.fill(100000);
    const std::vector<PulseInfo> tails{tail};
    PulseChain chain(0, tails);
    chain.add({1, 0, 30000});
    long long skipped = 0;
    // 30000 * 100000 / 32767 = 91555. The pulse itself may lie above 32767, as only the result,
    // 8445, is held to the limit.
    EXPECT_EQ(chain.correct({2, 0, 100000}, skipped), 100000 - 91555);
}

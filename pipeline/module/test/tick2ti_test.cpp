/*
 * Checks how the few low bits of a pixel's tick counter are completed to a full time, with the
 * help of a table of offsets and the time of the packet. A test writes its table with read(),
 * which also loads it into state_, and then asks find() for single events. The state remembers the
 * events of a pixel, so the order of calls within a test counts. All times are given in ticks, and
 * find() turns them into TI and back.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"
#include "zandrok.h"

namespace {

constexpr std::uint32_t tick = 4096;
// Four bits make the counter repeat after 16 ticks. The 99 is put into quality beforehand and
// shows whether a failed call left it alone.
constexpr int bits = 4, missing = 99;

struct Entry {
    double time;
    int ticks, offset, pixel, quality;
};

class Ticks : public testing::Test {
protected:
    ~Ticks() override { zhv_tick2ti_free(state_); }

    int read(const std::vector<Entry>& entries) {
        FitsTable table("ZHV_CDP_TICK", {{"S_TIME", "1D"},
                                         {"TI", "1V"},
                                         {"TICK", "1V"},
                                         {"TICK2TI", "1J"},
                                         {"PIXEL", "1B", "", 255},
                                         {"TIME_QUALITY", "1B"}});
        for (const Entry& entry : entries)
            table.row(
                {entry.time, entry.ticks * tick, 0, entry.offset, entry.pixel, entry.quality});
        // Every table ends with a row whose pixel is null, which must be passed over and not be
        // taken for pixel 255.
        table.row({1000, 0, 0, 0, null, 0});  // of no known pixel
        const ScratchFolder folder;
        writeFits(folder / "ticks.fits", {table});
        return zhv_tick2ti_init(&state_, (folder / "ticks.fits").c_str());
    }

    struct Found {
        int status, quality;
        double ticks;
        bool operator==(const Found&) const = default;
    };
    /// For an event whose packet was sent at that time and count of ticks.
    Found find(int pixel, int counter, double time, int packetTicks) {
        std::uint32_t ti = 0;
        Found found{0, missing, 0};
        found.status = zhv_tick2ti(state_, packetTicks * tick, pixel, counter, bits, &ti, time, 60,
                                   &found.quality);
        found.ticks = static_cast<double>(ti) / tick;
        return found;
    }

    zhv_tick2ti_state* state_ = nullptr;
};

}  // namespace

TEST_F(Ticks, CountFromTheTable) {
    // The counter of pixel 1 was set anew, from 1100 to 50 ticks; that of pixel 2 isn't known
    // again.
    ASSERT_EQ(read({{1000, 1000, 5, 0, 0},
                    {1000, 1000, 5, 1, 6},
                    {1100, 50, 9, 1, 10},
                    {1000, 1000, 5, 2, 6},
                    {1000, 1000, 5, 4, 0},
                    {1500, 1500, 9, 4, 0},
                    {NAN, 0, 0, 4, 0},
                    {1200, 1200, 5, 4, 0}}),
              0);
    // A counter is the tick less the offset, modulo 16. For the first case (1008 - 5) % 16 is 11;
    // the packet at 1010 would have 13, so the event lies two ticks before it, at 1008. At time
    // 1099 the packet's own count of 49 tells that the reset is over, so the later entry's offset
    // of 9 is used already. The rows of pixel 4 are out of order and one has no time, yet 1600
    // must find the entry of 1500. A pixel without entries counts with offset 0 and gets quality
    // 8.
    const struct {
        const char* what;
        int pixel, counter;
        double time;
        int packetTicks;
        Found found;
    } cases[] = {
        {"two ticks before its packet", 0, (1008 - 5) % 16, 1010, 1010, {0, 0, 1008}},
        {"before the reset", 1, (1048 - 5) % 16, 1050, 1050, {0, 6, 1048}},
        {"behind the reset, before its entry", 1, (48 - 9) % 16, 1099, 49, {0, 7, 48}},
        {"behind the reset", 1, (69 - 9) % 16, 1120, 70, {0, 0, 69}},
        {"without an entry behind the reset", 2, 0, 1010, 1010, {-1, missing, 0}},
        {"beside an entry without a time", 4, (1598 - 9) % 16, 1600, 1600, {0, 0, 1598}},
        {"without any entry", 3, 1008 % 16, 1010, 1010, {0, 8, 1008}},
    };
    for (const auto& [what, pixel, counter, time, packetTicks, found] : cases)
        EXPECT_EQ(find(pixel, counter, time, packetTicks), found) << what;
}

TEST_F(Ticks, CountOnFromTheLastEvent) {
    // Alone, an event lies before its packet; here the first one tells that it came just behind.
    ASSERT_EQ(read({{1000, 1000, 5, 0, 0}}), 0);
    EXPECT_EQ(find(0, (1008 - 5) % 16, 1010, 1010).ticks, 1008);
    EXPECT_EQ(find(0, (1011 - 5) % 16, 1010, 1010).ticks, 1011);
    // Counter 14 fits both 1011 and 1027. The first isn't before the last event and lies no later
    // than the packet at 1026, so it is taken.
    EXPECT_EQ(find(0, (1027 - 5) % 16, 1026, 1026).ticks, 1011);
}

TEST_F(Ticks, KeepTheBestEntryOfAMoment) {
    // Of three entries for one moment the one with the lowest quality number counts, here the
    // middle one; its offset of 5 leads to 1008.
    ASSERT_EQ(read({{1000, 1000, 9, 0, 3}, {1000, 1000, 5, 0, 0}, {1000, 1000, 7, 0, 1}}), 0);
    EXPECT_EQ(find(0, (1008 - 5) % 16, 1010, 1010), (Found{0, 0, 1008}));
}

TEST_F(Ticks, NeedATable) {
    EXPECT_NE(zhv_tick2ti_init(&state_, "none.hk"), 0);
    EXPECT_EQ(state_, nullptr);
    EXPECT_NE(read({{1000, 1000, 5, 32, 0}}), 0);
    EXPECT_EQ(find(0, 0, 1000, 1000).status, -1);
    // A table without usable rows can be loaded, but then no pixel finds a time, unlike a pixel
    // that merely lacks entries in a filled table.
    ASSERT_EQ(read({}), 0);
    EXPECT_EQ(find(0, 0, 1000, 1000).status, -1);
}

/*
 * Tests the calculations behind qortime one by one, without FITS files: the kind of a table from
 * its header, the tables that tie a board's local time to the mission clock's counter, the step
 * from counter to time, and the exposure shifts of the CCD. A LookupTable is filled with append,
 * packet by packet; then continueLocalTimes carries its local times on over their wraps, and only
 * then does calcFineTI_Lookup use it. The rough counter tells that function which round of the
 * board's clock is meant, the local time where in the round.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "ccdtime.h"
#include "extensionkind.h"
#include "lookuptable.h"
#include "missiontimes/clocktable.h"
#include "timlookup.h"

using namespace qortimelib;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(ExtensionKinds, FollowFromTheHeader) {
    // BAD is a result here, not an error: an extension without a delay has it as delayname. The
    // number of the unit gives way to # in HK_JVD#_CAM_SCL, so both units can share an entry.
    // A_HK_1 does not begin with HK and is classed by its instrument and mode.
    const struct {
        ExtensionHeader header;
        const char *optype, *sysname, *delayname;
        bool isInstrumentGti;
    } cases[] = {
        {{"GTIHK_1", "JVD1", "CAMERA", ""}, "GTI", "HK", "BAD", false},
        {{"HK_QMV_QNW", "QMV", "PIXEL", ""}, "ZDQ", "HK", "FW", false},
        {{"HK_JVD2_CAM_SCL", "JVD2", "CAMERA", ""}, "JVD2", "HK_JVD#_CAM_SCL", "BAD", false},
        {{"A_HK_1", "WKZ2", "SHIELD2", "HISTOGRAM"},
         "WKZ2_SCALAR",
         "WKZ_SHIELD2HIST",
         "WKZ",
         false},
        {{"GTI", "QMV", "PIXEL", "PX_PULSEREC"}, "QMV", "QMV_PULSEREC", "QMV", true},
        {{"EVENTS", "QMV", "PIXEL", "PX_WFRB"}, "QMV", "QMV_ANTICO", "QMV", false},
        {{"EVENTS", "ZRP", "", "HOTPIX"}, "ZRP_NOWIN", "ZRP", "ZRP", false},
        {{"EVENTS", "QMV", "", ""}, "BAD", "BAD", "BAD", false},
    };
    for (const auto& [header, optype, sysname, delayname, isInstrumentGti] : cases) {
        const ExtensionKind kind = classify(header);
        EXPECT_EQ(kind.optype, optype) << header.extname;
        EXPECT_EQ(kind.sysname, sysname) << header.extname;
        EXPECT_EQ(kind.delayname, delayname) << header.extname;
        EXPECT_EQ(kind.isInstrumentGti, isInstrumentGti) << header.extname;
    }
}

TEST(LookupTables, SurviveRepeatedPacketsAndAWrap) {
    const double round = 4294967296;
    // From packet to packet 256 counts of the counter go with 200 of local time, which wraps at
    // 1000. Behind the wraps, counter 256 with local time 100 becomes round + 256 with 1100. The
    // packet (100, 900) repeats an old local time with a newer counter, and 900 must still give
    // round.
    LookupTable table{.localTimeMax = 1000};
    for (const auto& [l32ti, local] : {std::pair(round - 256, 700),
                                       {round - 256, 700},
                                       {0, 900},
                                       {0, 900},
                                       {100, 900},
                                       {256, 100},
                                       {512, 300}})
        table.append(l32ti, local);
    table.continueLocalTimes();
    // Local time 800 lies midway between 700 and 900, hence round - 128. Local times 1100 and 100
    // mean the same moment, and 200 lies midway between 100 and 300, hence round + 384.
    const struct {
        double coarseTI, local, fineTI;
    } cases[] = {
        {round - 256, 700, round - 256}, {round - 100, 800, round - 128}, {0, 900, round},
        {300, 1100, round + 256},        {300, 200, round + 384},
    };
    for (const auto& [coarseTI, local, fineTI] : cases)
        EXPECT_EQ(calcFineTI_Lookup(1, coarseTI, local, table, qormath::TWOPOINT), fineTI)
            << coarseTI;
    // A negative local time stands for a missing one and gives no result.
    EXPECT_EQ(calcFineTI_Lookup(1, 300, -1, table, qormath::TWOPOINT), std::nullopt);
}

TEST(LookupTables, KeepTheirRoundBehindADamagedCounter) {
    LookupTable table{.localTimeMax = 1e6};
    // The third counter is 2^31 too high. Were the fall back to 192 taken for a wrap, the last one
    // would become 2^32 + 256.
    for (const double l32ti : {0., 64., 128. + 2147483648, 192., 256.}) table.append(l32ti, l32ti);
    EXPECT_EQ(table.l32ti.back(), 256);
}

TEST(LookupTables, PassOverADamagedLocalTime) {
    LookupTable table{.localTimeMax = 1e6};
    // The sixth packet has local time 1312 instead of 1280. A line from 1024 to it would put 1200
    // at about 1180, so the packet must be left out altogether.
    for (int i = 0; i < 10; ++i) table.append(256 * i, 256 * i + (i == 5 ? 32 : 0));
    table.continueLocalTimes();
    for (const double time : {1200., 1300.})
        EXPECT_NEAR(*calcFineTI_Lookup(1, time, time, table, qormath::TWOPOINT), time, 1e-6);
}

// Housekeeping packets get lost. The board's clock makes a round in 1280 counts.
TEST(LookupTables, HoldInGapsLongerThanARound) {
    LookupTable table{.localTimeMax = 1000};
    const auto localAt = [](double l32ti) { return std::fmod(l32ti / 256 * 200, 1000); };
    // The gaps from 1024 to 6400 and from 6912 to 20480 last 4.2 and 10.6 rounds of the board's
    // clock, so the rounds in between must be counted by the rate.
    for (const double l32ti : {0, 256, 512, 768, 1024, 6400, 6656, 6912, 20480})
        table.append(l32ti, localAt(l32ti));
    table.continueLocalTimes();
    // The rough counter is 100 too high, well below half a round, so it must still lead to the
    // right round. For 3200 the local time is 2500 - 2000 = 500.
    for (const double l32ti : {640, 1152, 3200, 5120, 6272, 6784, 10240, 20352})
        EXPECT_THAT(calcFineTI_Lookup(1, l32ti + 100, localAt(l32ti), table, qormath::TWOPOINT),
                    testing::Optional(testing::DoubleNear(l32ti, 1e-9)));
}

// A packet tells the local time of its moment, but only whole TIs, here 4 or 5 from one to the
// next.
TEST(LookupTables, HoldInGapsAlsoBetweenRoughCounters) {
    const double countsPerTI = 64, step = 4.3 * countsPerTI;
    // With 3, the packets beside the gap span only 825.6 counts. Rounding by up to 64 could spoil
    // a rate taken from them by almost 8 %, or some 1000 counts over the gap of 13760, where one
    // TI is allowed.
    for (const int packets : {200, 3}) {  // on either side of the gap
        LookupTable table{.localTimeMax = 1e6};
        for (int i = 200 - packets; i < 250 + packets; ++i)
            if (i <= 200 || i >= 250)
                table.append(std::floor(i * step / countsPerTI) * countsPerTI, i * step);
        table.continueLocalTimes();
        for (const double i : {197.5, 205., 225., 245., 252.5})
            EXPECT_THAT(calcFineTI_Lookup(1, i * step, i * step, table, qormath::TWOPOINT),
                        testing::Optional(testing::DoubleNear(i * step, countsPerTI)))
                << packets;
    }
}

TEST(LookupTables, TakePacketsInReverseOrSwapped) {
    // Local time and counter run at the same speed here, so the rate must be 1 in either order. A
    // step backwards must not pass for a restart of the board's clock.
    const std::vector<double> orders[] = {{3072, 2560, 2048, 1536}, {1536, 2560, 2048, 3072}};
    for (const std::vector<double>& order : orders) {
        LookupTable table{.localTimeMax = 1000};
        for (const double l32ti : order) table.append(l32ti, std::fmod(l32ti, 1000));
        table.continueLocalTimes();
        EXPECT_EQ(table.rate, 1);
        EXPECT_THAT(table.restartsBehind, testing::Each(false));
    }
}

// The board's clock makes 1000 counts a round of 80 s. Housekeeping may be missing for longer, and
// some of its packets come twice.
TEST(LookupTables, GoOnFromTheSameClockBesideARestart) {
    const double step = 512, late = 32;
    // The first gap, of 1024 counts, is shorter than a round of 5120, the second, of 8704, is
    // longer.
    const struct {
        double restart, before, behind;  // the restart, and the packets around it
    } cases[] = {{10000, 9728, 10752}, {12000, 11776, 20480}};
    for (const auto& [restart, before, behind] : cases) {
        const auto localAt = [restart = restart](double l32ti) {
            return std::fmod((l32ti < restart ? l32ti : l32ti - restart) / 5.12, 1000);
        };
        LookupTable table{.localTimeMax = 1000};
        const auto append = [&](double begin, double end) {
            for (double l32ti = begin; l32ti < end; l32ti += step)
                table.append(l32ti, localAt(l32ti));
        };
        append(0, before);
        // Sends the last three packets again and adds the one at before, so the restart follows
        // right behind repeated rows.
        append(before - 3 * step, before + step);
        append(behind, 60000);
        table.continueLocalTimes();
        const auto find = [&](double l32ti, int interp) {
            return calcFineTI_Lookup(1, l32ti + late, localAt(l32ti), table, interp);
        };
        // From -200 to 10 the times lie in the gap, where each must be reckoned from the packets
        // of its own side: before the restart onwards from before, after it backwards from behind.
        for (const double count : {-300., -200., -10., 10., 200., 300., 800., 40000.})
            EXPECT_THAT(find(restart + count, qormath::TWOPOINT),
                        testing::Optional(testing::DoubleNear(restart + count, 1e-6)));
        EXPECT_EQ(find(restart - 10, qormath::NEAREST), before);
        // In the second case 12010 is much closer to 11776 than to 20480, but the packet at 11776
        // belongs to the clock before the restart.
        EXPECT_EQ(find(restart + 10, qormath::NEAREST), behind);
    }
}

// Without GPS the mission clock's counter began anew at 0, until it was set right.
TEST(LookupTables, HoldWhereTheMissionClockBeganAnew) {
    const double countsPerLocal = 5.12;  // 1000 of them are a round of 80 s
    // With the last one, local times at the end of the wrong counters also fit those behind.
    for (const double start : {1e9, 3e9, 200000 * 5120. + 262}) {
        // Only the mission clock jumps, at 10000 and 20000; the board's clock runs on evenly, so
        // its local times can show that no round was lost.
        const auto counterAt = [&](double count) {
            return count < 10000 || count >= 20000 ? start + count : count - 10000;
        };
        const auto localAt = [&](double count) { return std::fmod(count / countsPerLocal, 1000); };
        LookupTable table{.localTimeMax = 1000};
        for (double count = 0; count < 30000; count += 512)
            table.append(counterAt(count), localAt(count));
        table.continueLocalTimes();
        EXPECT_THAT(table.rate, testing::DoubleNear(1 / countsPerLocal, 1e-9));
        // The result may be whole rounds of 2^32 away, as the fall from 3e9 to 0 can count as a
        // wrap, so it is brought back into one round before comparing.
        for (const double count : {100., 5000., 9900., 10300., 15000., 19990., 20100., 29000.})
            EXPECT_THAT(missiontimes::withinRound(calcFineTI_Lookup(1, counterAt(count) + 32,
                                                                    localAt(count), table,
                                                                    qormath::TWOPOINT)
                                                      .value()),
                        testing::DoubleNear(counterAt(count), 1e-3))
                << start;
    }
}

TEST(ClockTables, LeadNoLineToACounterThatWasSetRight) {
    // The clock makes 6400 counts in 100 s. Being 1280 ahead gives 7680 between 200 and 300 s,
    // which still passes as drift, but 1e9 does not. Only the reading 15000 lies in that step, so
    // only it may fail.
    for (const double ahead : {20 * 64., 1e9}) {  // a clock without GPS drifts by seconds
        qormission::timfile::TimFileData clock;
        clock.time = {0, 100, 200, 300, 400};
        clock.l32ti = {0, 6400, 12800, 19200 + ahead, 25600 + ahead};
        clock.status.resize(5);
        for (const auto& [reading, failed] :
             {std::pair(10000., false), {15000., ahead == 1e9}, {22000. + ahead, false}}) {
            qormath::IndexType index = 0;
            EXPECT_EQ(lookupTIM(clock, 250, reading, qormath::TWOPOINT, index, nullptr).failed,
                      failed)
                << reading;
        }
    }
}

TEST(CcdTimes, TakeTheirFineCounterFromTheSequence) {
    const long long byte = 16777216;
    // The sequence start counts 256 to a TI and holds just the lower 24 bits of the counter: 512.5
    // / 256 is 2 + 0.5 / 256. The upper byte comes from l32ti, one less or more if the two lie on
    // different sides of a change of byte.
    const struct {
        const char* sequence;
        long long l32ti;
        double seqStartTime, fineTI;
    } cases[] = {
        {"in the same round", 18 * byte + 1000, 512.5, 18.0 * byte + 2 + 0.5 / 256},
        {"started before a new byte", 18 * byte + 10, (byte - 20) * 256.0, 18.0 * byte - 20},
        {"started after it", 18 * byte - 10, 20 * 256, 18.0 * byte + 20},
    };
    for (const auto& [sequence, l32ti, seqStartTime, fineTI] : cases)
        EXPECT_EQ(calcFineTI_ZRP(l32ti, seqStartTime), fineTI) << sequence;
}

TEST(CcdTimes, DependOnTheExposureWithinASubcycle) {
    const CcdExposure exposure{.timedel = 0.4,
                               .timtranb = 0.02,
                               .expdeadb = 0.01,
                               .timtrana = 0.03,
                               .expdeada = 0.02,
                               .flushimb = 0.02,
                               .lastdead = 0.12,
                               .lastdel = 0.3,
                               .nomexpo = 2,
                               .timepixr = 0.5,
                               .ccdsize = 640};
    // Four exposures share the 640 rows, 640 / 4 = 160 each.
    const ZRPParams windowed = windowingConstants(exposure);
    EXPECT_EQ(windowed.nexp, 4);
    EXPECT_EQ(windowed.dely, 160);
    // Each 160 rows add 0.5 s. Row 639 is in the fourth exposure, three steps later but 0.05 s
    // short of them. Row 640 begins the next cycle, a whole nomexpo of 2 s after row 0.
    const std::pair<int, double> shifts[] = {
        {0, 0.25}, {159, 0.25}, {160, 0.75}, {639, 0.25 + 1.5 - 0.05}, {640, 0.25 + 2}};
    for (const auto& [rawy, shift] : shifts) EXPECT_NEAR(windowed.shift(rawy), shift, 1e-12);

    // Spoils one value in a copy, so each refusal is due to that value alone, and the message must
    // name its keyword.
    const auto refuses = [&](auto change, const char* keyword) {
        CcdExposure changed = exposure;
        change(changed);
        EXPECT_THAT([&] { windowingConstants(changed); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(keyword)));
    };
    refuses([](CcdExposure& it) { it.timedel = -1; }, "TIMEDEL");
    refuses([](CcdExposure& it) { it.nomexpo = 0.1; }, "NOMEXPO");
    // Three rows cannot be shared among four exposures: 3 / 4 is 0 in whole numbers.
    refuses([](CcdExposure& it) { it.ccdsize = 3; }, "CCDSIZE");
}

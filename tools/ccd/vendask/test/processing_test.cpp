/*
 * Sends single events through EventProcessor, with parameters, keywords and calibration built in
 * memory instead of read from files. The fixture sets up an event that passes, and each test
 * alters the event or the settings before it calls process(). That call changes the row in place,
 * so tests with several cases put the original row back first. What is checked afterwards are the
 * row's results and status flags and, for rejected events, the processor's counters.
 */
#include "processing.h"

#include <cmath>
#include <gmock/gmock.h>
#include <set>

#include "libqorgen_1.0/qorrandom.h"

using namespace vendasklib;
using testing::Each;
using testing::ElementsAre;

namespace {

class ProcessEvent : public testing::Test {
protected:
    ProcessEvent() {
        par.startcol = "PHAS";
        par.negativeph = -50;
        // Lies between the pixel of 30 and the remaining neighbours, which reach 8 at most. The
        // centre and pixel 2 are thus the hits, which gives pattern 0b101 and a pulse height of
        // 100 + 30 = 130.
        par.spthoffset = 10;
        keywords.m_nullCcdid = keywords.m_nullSegment = keywords.m_nullReadnode = 255;
        keywords.m_nullRawx = keywords.m_nullActy = -1;
        keywords.m_nullAdcave = 255;
        keywords.m_nullStartcol = -999;
        keywords.m_maxCcdid = 3;
        keywords.m_maxSegment = keywords.m_maxReadnode = 1;
        keywords.m_maxRawx = 319;
        keywords.m_minActy = 1;
        keywords.m_maxActy = 640;
        // Index 5 serves CCD_ID 2 with SEGMENT 1, as the event below has them. A centre of 19
        // falls short of this 20.
        keywords.m_eventThresholds[5] = 20;
        calibration.grades.m_grade[0b101] = 2;

        row.usable = true;
        row.event.ccdId = 2;
        row.event.segment = 1;
        row.event.acty = 100;
        row.phas = {100, 1, 30, 3, 4, 5, 6, 7, 8};
        row.pha = 77;
        row.grade = 5;
        // Comes with the event from the file, so newFlags() has to leave it out.
        row.status.set(ccdstatus::hotPixel);
    }

    /// The flags that the run added to those of the file.
    std::vector<int> newFlags() const {
        std::vector<int> flags;
        // Flags count from 1 and bits from 0: flag 27 is bits[26].
        for (int flag = 1; flag <= ccdstatus::flagCount; ++flag)
            if (row.status.bits[flag - 1] && flag != ccdstatus::hotPixel) flags.push_back(flag);
        return flags;
    }

    Params par;
    Keywords keywords;
    Calibration calibration;
    EventRow row;
};

}  // namespace

// The order of the checks shows in the reasons. An event below its threshold is dropped before its
// null RAWX is looked at, so it gets flag 26 and not 30. A null CCD_ID has no threshold to compare
// with and is reported as such. Once past the threshold, several faults of one event are counted
// together. A pixel of -51, below the minimum of -50, rejects the event without setting a flag.
TEST_F(ProcessEvent, RejectsWhatCannotBeProcessed) {
    const struct {
        const char* name;
        void (*change)(EventRow&);
        std::vector<int> flags;
        std::vector<Counts::Counter> reasons;
    } cases[] = {
        {"PROC_STATUS", [](EventRow& r) { r.usable = false; }, {}, {Counts::badProcStatus}},
        {"no TIME", [](EventRow& r) { r.timeIsNull = 1; }, {27}, {Counts::nullTime}},
        {"below the event threshold, RAWX unseen",
         [](EventRow& r) { r.phas[0] = 19, r.event.rawx = -1; },
         {26},
         {Counts::belowEventThreshold}},
        {"null centre", [](EventRow& r) { r.phas[0] = -999; }, {26}, {Counts::belowEventThreshold}},
        {"CCD_ID null, no threshold",
         [](EventRow& r) { r.event.ccdId = 255, r.phas[0] = 0; },
         {30},
         {Counts::badCcdId}},
        {"SEGMENT", [](EventRow& r) { r.event.segment = 2; }, {30}, {Counts::badSegment}},
        {"READNODE", [](EventRow& r) { r.event.readNode = -1; }, {30}, {Counts::badReadNode}},
        {"RAWX and ACTY",
         [](EventRow& r) { r.event.rawx = 320, r.event.acty = 0; },
         {30},
         {Counts::badRawx, Counts::badActy}},
        {"ADCAVE", [](EventRow& r) { r.event.adcAve = 255; }, {30}, {Counts::nullAdcAve}},
        {"null pixels and RAWX",
         [](EventRow& r) { r.phas[3] = r.phas[8] = -999, r.event.rawx = -1; },
         {30},
         {Counts::badRawx, Counts::nullStartColumn, Counts::nullStartColumn}},
        {"below the minimum", [](EventRow& r) { r.phas[3] = -51; }, {}, {Counts::belowMinimum}},
        {"masked pixel", [](EventRow& r) { r.phasMask[3] = 1; }, {30}, {Counts::nullFromGrading}},
    };
    // Makes a masked pixel a reason to reject the event, which the last case relies on.
    par.badpixopt = 3;
    const EventRow good = row;
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        row = good;
        test.change(row);
        // A new processor for each case, so that the counters start from zero.
        EventProcessor processor(par, keywords, calibration);
        processor.process(row);
        EXPECT_EQ(row.pha, 4096);
        EXPECT_EQ(row.pi, 4096);
        EXPECT_EQ(row.grade, -1);
        EXPECT_EQ(row.phaSpth, 4096);
        EXPECT_EQ(row.gradeSpth, -1);
        // The copies keep what was read, even though the event itself is filled with nulls.
        EXPECT_EQ(row.phaCopy, 77);
        EXPECT_EQ(row.gradeCopy, 5);
        EXPECT_EQ(newFlags(), test.flags);

        // Lists each counter as often as it was raised, in the order of the enum, so the expected
        // reasons must follow that order too. Two null pixels and a bad RAWX give three entries,
        // while nulls goes up by one for the event.
        std::vector<Counts::Counter> reasons;
        for (int counter = Counts::badProcStatus; counter < Counts::counters; ++counter)
            reasons.insert(reasons.end(), processor.counts()[Counts::Counter(counter)],
                           Counts::Counter(counter));
        EXPECT_EQ(reasons, test.reasons);
        EXPECT_EQ(processor.counts()[Counts::nulls], 1);
        EXPECT_EQ(processor.counts()[Counts::processed], 0);
    }
}

// Each pixel column has another centre, so the sum tells which one was used: 300 + 30 = 330 for
// PHAS_TRAILCORR. From PHA, the pulse height and grade are kept as read, 77 and 5. PI equals PHA
// because the fixture sets up no gain.
TEST_F(ProcessEvent, StartsFromTheColumnAskedFor) {
    const struct {
        const char* column;
        int grade;
        double pha;
    } cases[] = {
        {"PHAS", 2, 130},         {"PHAS_EVENODD", 2, 230}, {"PHAS_TRAILCORR", 2, 330},
        {"PHAS_CTICORR", 2, 430}, {"PHA", 5, 77},
    };
    const EventRow read = row;
    for (const auto& [column, grade, pha] : cases) {
        row = read;
        row.phasEvenOdd = {200, 0, 30};  // a pixel of 0 isn't null
        row.phasTrailCorr = {300, 0, 30};
        row.phasCtiCorr = {400, 0, 30};
        par.startcol = column;
        // NaN doesn't compare equal even to itself, so this null value can't be found with a plain
        // comparison.
        keywords.m_nullStartcol = NAN;
        EventProcessor(par, keywords, calibration).process(row);
        EXPECT_EQ(row.grade, grade) << column;
        EXPECT_EQ(row.pha, pha) << column;
        EXPECT_EQ(row.pi, pha) << column;
        EXPECT_THAT(newFlags(), ElementsAre()) << column;
    }
}

TEST_F(ProcessEvent, RejectsNullsOfTheStartColumn) {
    // The centre is good. One null among the neighbours is enough to reject the event.
    row.phasCtiCorr = {400, NAN, 30};
    par.startcol = "PHAS_CTICORR";
    keywords.m_nullStartcol = NAN;
    EventProcessor(par, keywords, calibration).process(row);
    EXPECT_EQ(row.pha, 4096);

    // The row still carries the results of the first run. For this start column the null value is
    // an ordinary number, 4096, and PHA is set to it.
    row.pha = 4096;
    par.startcol = "PHA";
    keywords.m_nullStartcol = 4096;
    EventProcessor(par, keywords, calibration).process(row);
    EXPECT_EQ(row.pi, 4096);
    EXPECT_THAT(newFlags(), ElementsAre(30));
}

TEST_F(ProcessEvent, RandomizesACopyOfTheRawPulseHeights) {
    par.randomize = true;
    qorgen::seedRandom(5);
    EventProcessor(par, keywords, calibration).process(row);
    std::set<double> added;
    // No correction is set up, so the whole difference to the raw value is the random part. Nine
    // different values mean that each pixel got a draw of its own.
    for (int i = 0; i < 9; ++i) added.insert(row.phasCtiCorr[i] - row.phas[i]);
    EXPECT_THAT(added, testing::SizeIs(9));
    EXPECT_THAT(added, Each(testing::AllOf(testing::Ge(0), testing::Lt(1))));
    EXPECT_EQ(row.phas[0], 100);
}
